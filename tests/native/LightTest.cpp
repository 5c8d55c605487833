/*
 * Checks the light from FirstLight and LightFlood against a slow reference that recomputes the
 * whole land. LitLand owns the columns and plays the world: LightAll lights them from scratch,
 * Flood passes on edits and collects the sections reported. ExpectRight then compares the stored
 * light cell by cell with PlainLight, which reads the same blocks and the same Rules. An edit must
 * be written to the land before Flood runs, and its LightChange carries the block that was there
 * before.
 */
#include "native/Light.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

// What a test block does to light. With Clear unset and both losses zero, a block such as stone
// lets nothing through, whatever it shines itself.
struct LightKind {
  ItemId Id;
  bool Clear;
  int SkyLoss, BlockLoss, Shines;
};
// Air and stone must stay the first two: the flood test draws half its edits from these alone, so
// each of them makes up 1/4 + 1/2 * 1/10 = 30 % of the edits on average.
constexpr LightKind KINDS[] = {
    {ItemId::Air, true, 0, 0, 0},
    {ItemId::Stone, false, 0, 0, 0},
    {ItemId::Glass, true, 0, 0, 0},
    {ItemId::Leaves, false, 1, 1, 0},
    {ItemId::Flowing_Water, false, 2, 2, 0},
    {ItemId::Torch, true, 0, 0, 14},
    {ItemId::Flowing_Lava, false, 0, 0, 15},
    {ItemId::Redstone_Ore, false, 0, 0, 9},
    {ItemId::Hopper, true, 2, 3, 0},
    {ItemId::Active_Redstone_Lamp, true, 0, 1, 7},
};

// Built once and kept for the whole run, because TRAITS is a view of its rows.
const std::vector<BlockTraits>& Table() {
  static const std::vector<BlockTraits> table = [] {
    std::vector<BlockTraits> rows(BlockTraitsView::ROWS);
    for (const LightKind& kind : KINDS) {
      for (int decor = 0; decor < 256; ++decor) {
        BlockTraits& row = rows[std::size_t(BlockTraitsView::Row(int(kind.Id), decor))];
        bool clear = kind.Clear && !(kind.Id == ItemId::Glass && decor == 7);  // this variant lets no light through
        // Glass with decor 7 ends up with neither flag, since it has no losses either. Leaves are
        // not clear but lose 1, so they get PassesLight alone.
        row.Flags = uint16_t((clear ? BlockTraits::LightTransparent : 0) |
                             (clear || kind.SkyLoss || kind.BlockLoss ? BlockTraits::PassesLight : 0));
        row.LightLevel = uint8_t(kind.Shines);
        row.SkyLightReduction = uint8_t(kind.SkyLoss);
        row.BlockLightReduction = uint8_t(kind.BlockLoss);
      }
    }
    return rows;
  }();
  return table;
}
const BlockTraitsView TRAITS{Table().data()};

// A square of columns with nothing around it.
struct LitLand final : ILightColumns {
  int Size;
  std::map<std::pair<int, int>, ColumnSections> Columns;
  std::set<std::array<int, 3>> Reported;
  LightRules Rules;
  int Origin = -2;  // so that cells lie on both sides of zero

  explicit LitLand(int size) : Size(size) {
    for (int x = 0; x < size; ++x) {
      for (int z = 0; z < size; ++z) {
        Columns[{x + Origin, z + Origin}].Cells.fill(SectionCells::Uniform(BlockData()));
      }
    }
  }

  // Gives null off the land, which is how the light code learns that a neighbour is missing. The
  // pointers stay valid because map nodes do not move.
  ColumnSections* Find(int x, int z) override {
    auto found = Columns.find({x, z});
    return found == Columns.end() ? nullptr : &found->second;
  }
  void Changed(int x, int z, int section) override {
    EXPECT_TRUE(Reported.insert({x, z, section}).second) << "reported twice";
  }

  int First() const { return Origin * 16; }
  int End() const { return (Origin + Size) * 16; }
  // The shift rounds down and the mask stays positive: x = -8 is cell 8 of column -1. The place
  // must lie on the land, as Find gives null elsewhere.
  BlockData Get(int x, int y, int z) { return Find(x >> 4, z >> 4)->Cell(CellIndex(x & 15, y, z & 15)); }
  void Set(int x, int y, int z, BlockData block) {
    Find(x >> 4, z >> 4)->Cells[std::size_t(y >> 4)].Writable()[CellIndex(x & 15, y & 15, z & 15)] = block;
  }
  void Set(int x, int y, int z, ItemId id) { Set(x, y, z, BlockData(id, 0)); }
  LightData Light(int x, int y, int z) { return Find(x >> 4, z >> 4)->LightAt(CellIndex(x & 15, y, z & 15)); }

  void LightAll() {
    for (auto& [place, column] : Columns) {
      ColumnNeighbourhood around;
      for (int dz = -1; dz <= 1; ++dz) {
        for (int dx = -1; dx <= 1; ++dx) around.At(dx, dz) = Find(place.first + dx, place.second + dz);
      }
      std::array<SectionLight, SECTIONS> light;
      FirstLight(around, TRAITS, Rules, light);
      column.Light = light;
    }
  }

  void Flood(LightFlood& flood, std::vector<LightChange> changes) {
    Reported.clear();
    flood.Run(changes, *this, TRAITS, Rules);
  }
};

// Computes the light cell by cell, brightest first, over the whole land: slow, and plainly what the rule says.
std::vector<LightData> PlainLight(LitLand& land) {
  // Cells are numbered y * layer + x * across + z, so neighbours are 1, across and layer apart.
  // Three columns make across 48 and layer 2304.
  const int across = land.End() - land.First(), layer = across * across;
  std::vector<const BlockTraits*> traits(std::size_t(layer * COLUMN_HEIGHT));
  for (int i = 0; i < int(traits.size()); ++i) {
    traits[std::size_t(i)] =
        &TRAITS[land.Get(i / across % across + land.First(), i / layer, i % across + land.First())];
  }
  std::vector<LightData> result(traits.size());
  for (bool sky : {true, false}) {
    std::vector<uint8_t> lit(traits.size());
    std::vector<int> queues[16];
    auto raise = [&](int cell, int level) {
      // A level of zero or less also ends here, so it never reaches the queues.
      if (level <= lit[std::size_t(cell)]) return;
      lit[std::size_t(cell)] = uint8_t(level);
      queues[level].push_back(cell);
    };
    auto loss = [&](int cell) {
      const BlockTraits& row = *traits[std::size_t(cell)];
      if (!row.Has(BlockTraits::PassesLight)) return 99;
      return int(sky ? row.SkyLightReduction : row.BlockLightReduction);
    };
    if (sky && land.Rules.HasSky) {
      for (int plane = 0; plane < layer; ++plane) {
        int level = 15;
        // Straight down, the sky loses only what the cells take, not the step: in two layers of
        // leaves 15 becomes 14, then 13.
        for (int y = COLUMN_HEIGHT - 1; y >= 0 && level > 0; --y) {
          level -= loss(y * layer + plane);
          raise(y * layer + plane, level);
        }
      }
    }
    if (!sky) {
      for (int i = 0; i < int(traits.size()); ++i) raise(i, traits[std::size_t(i)]->LightLevel);
    }
    const int step = sky ? land.Rules.SkyStep : land.Rules.BlockStep;
    // Each spread loses at least one step, so it only fills queues of lower levels, and a level is
    // complete once its turn comes.
    for (int level = 15; level > 0; --level) {
      for (std::size_t i = 0; i < queues[level].size(); ++i) {
        int cell = queues[level][i], z = cell % across, x = cell / across % across, y = cell / layer;
        // The cell was raised again after it had been queued at this level, and the brighter entry
        // has done the work.
        if (lit[std::size_t(cell)] != level) continue;
        auto spread = [&](bool inside, int next) {
          // The check comes first because loss would read beyond the land. With a step of 4, sky
          // light goes 15, 11, 7, 3 through air.
          if (inside) raise(next, level - step - loss(next));
        };
        spread(z > 0, cell - 1), spread(z < across - 1, cell + 1);
        spread(x > 0, cell - across), spread(x < across - 1, cell + across);
        spread(y > 0, cell - layer), spread(y < COLUMN_HEIGHT - 1, cell + layer);
      }
    }
    for (std::size_t i = 0; i < lit.size(); ++i) {
      sky ? result[i].SetSkyLight(lit[i]) : result[i].SetBlockLight(lit[i]);
    }
  }
  return result;
}

// Shows at most five wrong cells, then fails fatally, so that callers can stop on HasFatalFailure.
void ExpectRight(LitLand& land, const char* what) {
  std::vector<LightData> plain = PlainLight(land);
  const int across = land.End() - land.First(), layer = across * across;
  int wrong = 0;
  for (int i = 0; i < int(plain.size()); ++i) {
    int x = i / across % across + land.First(), y = i / layer, z = i % across + land.First();
    if (land.Light(x, y, z) == plain[std::size_t(i)]) continue;
    if (++wrong > 5) break;
    ADD_FAILURE() << what << ": " << x << " " << y << " " << z << " is " << int(land.Light(x, y, z).AllLight())
                  << ", should be " << int(plain[std::size_t(i)].AllLight());
  }
  ASSERT_EQ(wrong, 0);
}

// Hills with caves, lakes, trees, lava and a few lamps.
void MakeGround(LitLand& land, std::mt19937& random) {
  auto chance = [&](int oneIn) { return int(random() % uint32_t(oneIn)) == 0; };
  for (int x = land.First(); x < land.End(); ++x) {
    for (int z = land.First(); z < land.End(); ++z) {
      // The remainder takes the sign of its left side, so heights lie between 24 and 56, always
      // below the leaves at 58: at x = 0, z = -32 it is 40 - 3 = 37.
      int height = 40 + (x * x / 30 + z * 7) % 17;
      for (int y = 0; y < height; ++y) {
        bool cave = (x / 5 + y / 4 + z / 6) % 3 == 0 && y > 3;
        if (!cave) land.Set(x, y, z, chance(300) ? ItemId::Redstone_Ore : ItemId::Stone);
        if (cave && chance(150)) land.Set(x, y, z, chance(3) ? ItemId::Torch : ItemId::Flowing_Lava);
      }
      for (int y = height; y < 48; ++y) land.Set(x, y, z, ItemId::Flowing_Water);
      if (chance(9)) {
        for (int y = 58; y < 63; ++y) land.Set(x, y, z, ItemId::Leaves);
      }
    }
  }
}

TEST(FirstLight, FollowsTheRule) {
  struct Case {
    const char* Name;
    LightRules Rules;
  };
  constexpr Case CASES[] = {{"fine steps", {.SkyStep = 2, .BlockStep = 1}},
                            {"coarse steps", {.SkyStep = 4, .BlockStep = 2}},
                            {"single steps", {.SkyStep = 1, .BlockStep = 1}},
                            {"no sky", {.HasSky = false}}};
  std::mt19937 random(5);
  LitLand land(3);
  MakeGround(land, random);
  for (const Case& test : CASES) {
    land.Rules = test.Rules;
    land.LightAll();
    ExpectRight(land, test.Name);
  }
}

TEST(FirstLight, BlueprintsCastNoShadowAndMissingColumnsGiveNoLight) {
  LitLand land(1);
  BlockData blueprint(ItemId::Stone, 0);
  blueprint.SetIsBlueprint(true);
  for (int x = land.First(); x < land.End(); ++x) {
    for (int z = land.First(); z < land.End(); ++z) {
      land.Set(x, 100, z, blueprint);
      land.Set(x, 20, z, ItemId::Stone);
    }
  }
  land.LightAll();
  EXPECT_EQ(land.Light(-20, 21, -20).SkyLight(), 15);
  EXPECT_EQ(land.Light(-20, 19, -20).SkyLight(), 0);
  EXPECT_TRUE(land.Find(-2, -2)->Light[7].IsUniform());
}

TEST(LightFlood, LeavesExactlyTheLightOfAFullRelight) {
  std::mt19937 random(7);
  for (LightRules rules : {LightRules{.SkyStep = 2, .BlockStep = 1}, LightRules{.SkyStep = 4, .BlockStep = 2}}) {
    LitLand land(3);
    land.Rules = rules;
    MakeGround(land, random);
    land.LightAll();
    // One flood serves all rounds, so anything left over from an earlier run would show as wrong
    // light.
    LightFlood flood;
    auto between = [&](int low, int high) { return low + int(random() % uint32_t(high - low)); };
    for (int round = 0; round < 24; ++round) {
      // A few places that lie close together, so that their lights meet, some cells written twice.
      std::vector<LightChange> changes;
      int middle[] = {between(land.First(), land.End()), between(2, 70), between(land.First(), land.End())};
      for (int i = between(1, 120); i > 0; --i) {
        int x = std::clamp(middle[0] + between(-4, 5), land.First(), land.End() - 1);
        int z = std::clamp(middle[2] + between(-4, 5), land.First(), land.End() - 1);
        int y = std::clamp(middle[1] + between(-9, 10), 0, COLUMN_HEIGHT - 1);
        const LightKind& kind = KINDS[random() % 2 ? random() % std::size(KINDS) : random() % 2];
        // The old block is noted before it is overwritten; a cell written twice gives two changes,
        // the second with the block of the first.
        changes.push_back({x, y, z, land.Get(x, y, z)});
        land.Set(x, y, z, BlockData(kind.Id, uint8_t(random() % 8)));
      }
      // Runs all changes at once, or in two runs that part the cells by columns.
      auto second = changes.end();
      if (round % 2) {
        // Changes of one cell share their X, so they stay in one run, and the stable partition
        // keeps their order. The first run already meets the new blocks of the second.
        second = std::stable_partition(changes.begin(), changes.end(), [](auto& change) { return change.X & 1; });
      }
      land.Flood(flood, {changes.begin(), second});
      land.Flood(flood, {second, changes.end()});
      ExpectRight(land, "after edits");
      if (HasFatalFailure()) return;
    }
  }
}

TEST(LightFlood, ReportsEverySectionThatLooksDifferent) {
  LitLand land(3);
  for (int x = land.First(); x < land.End(); ++x) {
    for (int z = land.First(); z < land.End(); ++z) land.Set(x, 64, z, ItemId::Stone);
  }
  land.LightAll();
  LightFlood flood;
  SectionLight dark = land.Find(-1, -1)->Light[0];

  land.Set(-8, 47, -8, ItemId::Redstone_Ore);  // shines 8 cells far: up to -16, which touches the next column, and 0
  land.Flood(flood, {{-8, 47, -8, BlockData()}});
  std::set<std::array<int, 3>> cross;
  // Light 9 at y = 47 reaches from 39 to 55, which is sections 2 and 3. It fades with steps along
  // the axes, so it never gets to the diagonal columns.
  for (int section : {2, 3}) {
    for (auto [x, z] : {std::pair(-1, -1), {-2, -1}, {-1, -2}, {0, -1}, {-1, 0}}) cross.insert({x, z, section});
  }
  EXPECT_EQ(land.Reported, cross);
  land.Set(-8, 47, -8, BlockData());
  land.Flood(flood, {{-8, 47, -8, BlockData(ItemId::Redstone_Ore, 0)}});
  EXPECT_TRUE(land.Find(-1, -1)->Light[0].Same(dark));

  land.Set(0, 47, 0, ItemId::Torch);
  land.Set(0, 47, 0, BlockData());
  // Each change leaves nothing to do: the first cell is air as before, 300 lies above the world,
  // and x = 500 is off the land.
  land.Flood(flood, {{0, 47, 0, BlockData()}, {0, 300, 0, BlockData()}, {500, 47, 0, BlockData()}});
  EXPECT_TRUE(land.Reported.empty());
}

}  // namespace
}  // namespace Qel::Native
