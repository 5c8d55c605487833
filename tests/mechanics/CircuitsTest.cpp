// Circuits on a board without a world: plans drawn as text, with their course tick by tick, and random ones that must
// agree with a plain computation.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <random>
#include <set>
#include <stdexcept>
#include <tuple>

#include "blocks/Is.h"
#include "mechanics/circuits/RedstoneEngine.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "tests/support/CircuitBoard.h"
#include "tests/support/CircuitPlan.h"
#include "tests/support/ExpectedLog.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// --- Plans

constexpr Vector3i ORIGIN{20, 10, 20};

// The stone below each cell goes straight into the map of blocks, while the cell itself goes
// through Board::Set.
void Build(Board& board, const CircuitPlan& plan) {
  ForEachCell(plan, ORIGIN, [&](Vector3i place, BlockData block) {
    board.Blocks[place + Vector3i::Down] = BlockData(ItemId::Stone, 0);
    board.Set(place, block);
  });
}

struct Case {
  const char* Name;
  CircuitPlan Plan;
  // Between the ticks named here nothing is sent. {3, 15}, {6, 0} means on at tick 3 and off at
  // tick 6.
  std::map<int, int> Switches;  // by tick: the power that every L, B and P gets
  // Rows count downwards in the text, which is towards negative z on the board.
  std::pair<int, int> Watched;  // column and row
  // Its length also sets how many ticks the case runs.
  const char* Course;           // power of the watched cell from tick 1 on, as hex digits; of a lamp or door: is it on
};

// In the first case the lever is on from tick 3 to 5, so the lamp reads 00111000. In the second,
// wires in columns 1 to 4 carry 15, 14, 13 and 12, so the watched one reads C from tick 2 on. The
// dropper at the end gets pulses of one tick at 2 and 6 and answers at 4 and 8, for two ticks
// each.
const std::vector<Case> CASES = {
    {"a lever lights a lamp in the same tick", {"L - - * "}, {{3, 15}, {6, 0}}, {3, 0}, "00111000"},
    {"wire loses one level a step", {"L - - - - "}, {{2, 15}}, {4, 0}, "0CCC"},
    {"the sixteenth wire has none", {"R - - - - - - - - - - - - - - - - "}, {}, {16, 0}, "000"},
    {"the fifteenth has one", {"R - - - - - - - - - - - - - - - - "}, {}, {15, 0}, "111"},
    {"a torch inverts one tick later", {"L - # t<- "}, {{4, 15}, {8, 0}}, {4, 0}, "FFFF0000FFFF"},
    {"a stone button lasts ten ticks", {"B - "}, {{2, 15}}, {1, 0}, "0FFFFFFFFFF000"},
    {"a plate holds ten ticks after the press", {"P - "}, {{2, 15}, {3, 0}}, {1, 0}, "0FFFFFFFFF000"},
    {"and four after a long one", {"P - "}, {{2, 15}, {15, 0}}, {1, 0}, "0FFFFFFFFFFFFFFFFF000"},
    {"a repeater of one tick", {"L >1- "}, {{3, 15}, {6, 0}}, {2, 0}, "000FFF000"},
    {"a repeater samples at its own beat", {"L >4- "}, {{3, 15}, {7, 0}}, {2, 0}, "00000000FFFF000"},
    {"a pulse between two samples is lost", {"L >4- "}, {{2, 15}, {4, 0}}, {2, 0}, "0000000000000"},
    {"a repeater in line loses nothing", {"L - - >1- - * "}, {{2, 15}}, {5, 0}, "00EEE"},
    {"a powered repeater locks the one beside it", {"  R   ", "  v1  ", "L >1- "}, {{4, 15}}, {2, 2}, "00000000"},
    {"a clock of torch and repeater", {"# t<- ", "^2  - ", "- - - "}, {}, {2, 0}, "FFF0000FFFF0000FFFF"},
    {"two torches remember a button",
     {"b># t<- - ", "  -     - ", "  - - u># "},
     {{5, 15}},
     {3, 0},
     "FFFFF0000000000000000"},
    {"a weakly powered block lights a lamp", {"L - # * "}, {{2, 15}}, {3, 0}, "0111"},
    {"but feeds no wire", {"L - # - "}, {{2, 15}}, {3, 0}, "0000"},
    {"a repeater powers a block strongly", {"L >1# - "}, {{2, 15}}, {3, 0}, "00FF"},
    {"a comparator passes what is not below its side",
     {"R - - C>- ", "      - ", "L - - - "},
     {{5, 15}},
     {4, 0},
     "0EEEEEE"},
    {"and nothing else", {"R - - C>- ", "      - ", "      L "}, {{5, 15}}, {4, 0}, "0EEEE00"},
    {"a comparator subtracts", {"R - - S>- ", "      - ", "L - - - "}, {{5, 15}}, {4, 0}, "0EEEE22"},
    {"and goes no lower than zero", {"R - - S>- ", "      - ", "      L "}, {{5, 15}}, {4, 0}, "0EEEE00"},
    {"an observer sends one tick", {"O>- "}, {{4, 15}}, {1, 0}, "000F00"},
    {"rails lose one level each", {"L = = = "}, {{2, 15}}, {3, 0}, "0DDD"},
    {"a wire's last step leaves the first rail out", {"R - - - - - - - - - - - - - - - = = "}, {}, {16, 0}, "000"},
    {"and reaches the second", {"R - - - - - - - - - - - - - - - = = "}, {}, {17, 0}, "EEE"},
    {"a door opens and shuts", {"L - d "}, {{2, 15}, {5, 0}}, {2, 0}, "0111000"},
    {"one built where power is waits for the next signal", {"R d "}, {}, {1, 0}, "0000"},
    {"a piston obeys", {"L p> "}, {{2, 15}, {4, 0}}, {1, 0}, "01100"},
    {"but no switch at its head", {"L p< "}, {{2, 15}}, {1, 0}, "0000"},
    {"a dropper obeys two ticks later, and misses no pulse",
     {"L D "},
     {{2, 15}, {3, 0}, {6, 15}, {7, 0}},
     {1, 0},
     "0001100110000"},
};

TEST(Circuits, TakeTheirCourse) {
  for (const Case& test : CASES) {
    Board board;
    Build(board, test.Plan);
    std::string course;
    // Turns column and row into a place, with the same layout that the plan is built in.
    const Vector3i watched = ORIGIN + Vector3i(test.Watched.first, 0, -test.Watched.second);
    for (int tick = 1; tick <= int(strlen(test.Course)); ++tick) {
      // Switches are queued before the tick, so a change due at tick 3 already shows in the third
      // digit. Every lever, button, plate and observer on the board gets the same power; torches
      // and blocks of redstone are sources of their own and get nothing.
      if (const auto power = test.Switches.find(tick); power != test.Switches.end())
        for (const auto& [place, block] : board.Blocks)
          if (Is::OneOf<ItemId::Lever, ItemId::Stone_Button, ItemId::Wooden_Pressure_Plate, ItemId::Observer>(
                  block.ItemId()))
            board.Switched.emplace_back(place, uint8_t(power->second));
      board.Tick();
      const RedstoneComponent* part = board.Circuits.Find(DimensionType::Upper, watched);
      // Relies on the order of RedstoneKind: from Lamp on, a part is read as on or off and not by
      // its power.
      const bool acts = part && part->Kind >= RedstoneKind::Lamp;
      // The index is 0 to 15 for a power and 0 or 1 for a part that acts; a place without a part
      // also reads 0.
      course += "0123456789ABCDEF"[!part ? 0 : acts ? part->IsActive() : part->PowerLevel()];
      // The block in the world must show the same power as the part in the engine, except for
      // opaque blocks, which are not compared.
      if (part && part->Kind != RedstoneKind::Opaque) {
        EXPECT_EQ(board.Blocks[watched].RedstonePower(), part->PowerLevel()) << test.Name;
      }
    }
    EXPECT_EQ(course, test.Course) << test.Name;
  }
}

// A repeater that is not locked takes a sample, shows it after its delay, and takes the next one in the same tick.
TEST(Circuits, RepeatersKeepTheirBeatWhileTheyAreLockedAndSet) {
  // The rows of the plan lie at z 0, -1 and -2: a lever feeds the locking repeater, which points
  // at the side of the repeater under test. A second lever feeds that one from behind.
  const Vector3i lockSwitch = ORIGIN + Vector3i(1, 0, 0), lock = ORIGIN + Vector3i(1, 0, -1);
  const Vector3i input = ORIGIN + Vector3i(0, 0, -2), repeater = ORIGIN + Vector3i(1, 0, -2);
  for (int seed = 1; seed <= 300; ++seed) {
    std::mt19937 dice{uint32_t(seed)};
    Board board;
    Build(board, {"  L   ", "  v1  ", "L >1- "});
    // A small model of the repeater: `sample` is the input it took last, `due` the tick at which
    // that sample shows, and `isOn` what it shows now. With `due` at 0 the first sample is taken
    // in tick 1.
    bool isLockOn = false, isInputOn = false, sample = false, isOn = false;
    int delay = 1, due = 0;
    for (int tick = 1; tick <= 80; ++tick) {
      // The assignment inside the condition flips the model's flag, and its new value picks the
      // power, so board and model change together.
      if (dice() % 5 == 0) board.Switched.emplace_back(lockSwitch, uint8_t((isLockOn = !isLockOn) ? 15 : 0));
      if (dice() % 4 == 0) board.Switched.emplace_back(input, uint8_t((isInputOn = !isInputOn) ? 15 : 0));
      if (dice() % 9 == 0) {
        // The delay is 1 to 4 ticks and is stored as 0 to 3. In the model a new delay counts only
        // from the next sample, because `due` is already fixed: a sample of tick 5 with delay 3
        // still shows at tick 8.
        delay = 1 + int(dice() % 4);
        board.Set(repeater, board.Blocks[repeater].WithAdditional(uint8_t(delay - 1)));
      }
      board.Tick();
      // The old sample must be shown before a new one is taken. The other way round, `due` would
      // already have moved on and the old sample would never show.
      if (due == tick) isOn = sample;
      // While the lock has power no sample is taken and `due` falls behind, so `isOn` stays as it
      // is. The comparison with <= then lets the repeater sample in the first tick without a lock.
      if (due <= tick && board.Blocks[lock].RedstonePower() == 0) {
        sample = isInputOn;
        due = tick + delay;
      }
      ASSERT_EQ(board.Blocks[repeater].RedstonePower() != 0, isOn) << "seed " << seed << " tick " << tick;
    }
  }
}

TEST(Circuits, GoOnWhenSomebodyWhoHearsOfThemFails) {
  struct Faulty : Board {
    // The edits are written first and the exception comes after them, as from a listener that is
    // told of a finished change. Only the column at x 0 fails.
    void SetBlocks(const Chunk2i& corner, std::span<const Edit> edits) override {
      Board::SetBlocks(corner, edits);
      if (corner.Pos.x == 0) throw std::runtime_error("a listener");
    }
  } board;
  // The block that is set and removed at x 15 touches both lamps, one in the failing column and
  // one in the next.
  const Vector3i west{14, 6, 0}, east{16, 6, 0};  // two lamps in different columns
  for (const Vector3i lamp : {west, east}) board.Set(lamp, CreateBlockData(ItemId::Inactive_Redstone_Lamp));
  const Testing::ExpectedLog failure("a listener");
  // First the lamps must light and then go out again, so the engine has to work on after a failure
  // in both directions.
  for (const ItemId id : {ItemId::Block_of_Redstone, ItemId::Air}) {
    board.Set({15, 6, 0}, CreateBlockData(id));
    for (int i = 0; i < 6; ++i) board.Tick();
    for (const Vector3i lamp : {west, east})
      EXPECT_EQ(board.Blocks[lamp].ItemId() == ItemId::Active_Redstone_Lamp, id == ItemId::Block_of_Redstone);
  }
}

// --- Random circuits. What the engine has settled bit by bit must be what follows from the sources alone.

struct Plain {
  const Board& Of;
  // These point to the board's own parts, so a Plain holds only until the board changes again; the
  // test builds a new one after each tick.
  std::map<std::tuple<int, int, int>, const RedstoneComponent*> Parts;
  std::map<const RedstoneComponent*, int> Wires;   // power of each wire
  // Bit `1 << side` for the four level sides: 5 stands for sides 0 and 2, 10 for sides 1 and 3.
  std::map<const RedstoneComponent*, int> Points;  // bits of the sides that a wire points to
  std::set<const RedstoneComponent*> Strong, Weak;

  const RedstoneComponent* At(Vector3i p) const {
    const auto found = Parts.find({p.x, p.y, p.z});
    return found == Parts.end() ? nullptr : found->second;
  }
  BlockData Block(Vector3i p) const { return Of.GetBlockData(DimensionType::Upper, p); }
  // Tells whether two wires one step apart in height are joined. For an upper wire at (0, 1, 0)
  // and a lower one at (1, 0, 0), the block at (0, 0, 0) must let the signal down and the one at
  // (1, 1, 0) must not cut it off.
  bool AreJoined(Vector3i upper, Vector3i lower, Vector3i step) const {  // `step` leads from the upper one to the side
    return RedstoneSet::CouldSpreadSignalDown(Block(upper + Vector3i::Down)) &&
           !RedstoneSet::IsBlockerForSpreadingSignalDown(Block(upper + step)) && lower.y < upper.y;
  }

  // Works in stages, each needing the one before: strongly powered blocks, then the links, shape
  // and direct feed of each wire, then the spreading along wires, then weakly powered blocks. The
  // power of parts other than wires is taken from the board as given.
  explicit Plain(const Board& board) : Of(board) {
    for (const RedstoneComponent* part : board.Circuits.Parts().GetAllRedstoneComponents())
      Parts[{part->WorldPos.x, part->WorldPos.y, part->WorldPos.z}] = part;
    using namespace RedstoneSides;
    // Adds the shape of a wire to RedstoneSet::Gives: solid blocks and mechanisms get its power
    // only where it points or from above. It may be called only once Points is filled, since `at`
    // throws for a wire without an entry.
    auto gives = [&](const RedstoneComponent& from, int side, const RedstoneComponent& to) {
      if (!RedstoneSet::Gives(from, side, to)) return false;
      if (from.Kind != RedstoneKind::Wire || side == DOWN) return true;
      return Points.at(&from) >> side & 1 || !(RedstoneSet::IsSolid(to.Kind) || RedstoneSet::IsMechanism(to.Kind));
    };
    for (const auto& [place, part] : Parts) {
      if (!RedstoneSet::IsSolid(part->Kind)) continue;
      bool isStrong = false;
      // The neighbour on `side` sends its power back through the opposite side. Wires are left
      // out, because they can power a block only weakly.
      for (int side = 0; side < 6; ++side)
        if (const RedstoneComponent* from = At(part->WorldPos + STEPS[side]); from && from->Kind != RedstoneKind::Wire)
          isStrong |= from->Power && RedstoneSet::Gives(*from, OPPOSITE[side], *part) &&
                      RedstoneSet::GivesStrongly(*from, OPPOSITE[side]);
      // For a dropper with Due set the engine's own flag is taken over, so that the wires beside
      // it are judged by the state it is held in. The test does not compare such a dropper.
      if (part->Kind == RedstoneKind::Dropper && part->Due) isStrong = part->IsStrong;
      if (isStrong) Strong.insert(part);
    }
    std::map<const RedstoneComponent*, std::vector<const RedstoneComponent*>> links;
    for (const auto& [place, part] : Parts) {
      if (part->Kind != RedstoneKind::Wire) continue;
      const Vector3i here = part->WorldPos;
      // `linked` collects the sides with something a wire connects to, `others` those with a mere
      // block or mechanism, and `feed` the strongest power from anything but wires.
      int linked = 0, others = 0, feed = 0;
      for (int side = 0; side < 6; ++side) {
        const RedstoneComponent* from = At(here + STEPS[side]);
        // A solid block feeds 15 when strongly powered and otherwise 0, so one that another wire
        // powers weakly passes nothing on.
        if (from && from->Kind != RedstoneKind::Wire && RedstoneSet::Gives(*from, OPPOSITE[side], *part))
          feed = std::max<int>(feed, RedstoneSet::IsSolid(from->Kind) ? 15 * int(Strong.contains(from)) : from->Power);
      }
      for (int side = 0; side < 4; ++side)
        for (int height = -1; height <= 1; ++height) {
          const RedstoneComponent* other = At(here + STEPS[side] + Vector3i(0, height, 0));
          if (!other) continue;
          const RedstoneKind kind = other->Kind;
          // Wires at the same height are always joined. For a lower neighbour this wire is the
          // upper one; for a higher one the roles and the step are turned round, so both wires
          // judge by the same two blocks.
          const bool isJoined = kind == RedstoneKind::Wire &&
                                (height == 0 || (height < 0 ? AreJoined(here, other->WorldPos, STEPS[side])
                                                            : AreJoined(other->WorldPos, here, -STEPS[side])));
          if (isJoined) links[part].push_back(other);
          // A repeater connects only along its own line: with Back 1 it counts for sides 1 and 3,
          // not for 0 and 2.
          const bool faces = kind == RedstoneKind::Repeater && side % 2 == other->Back % 2;
          // Rails count at all three heights, but sources, comparators, repeaters and strongly
          // powered blocks only at the height of the wire.
          if (isJoined || kind == RedstoneKind::Rail ||
              (height == 0 && (RedstoneSet::IsPower(kind) || kind == RedstoneKind::Block || faces ||
                               kind == RedstoneKind::Comparator || Strong.contains(other))))
            linked |= 1 << side;
          else if (height == 0 && (RedstoneSet::IsSolid(kind) || RedstoneSet::IsPureMechanism(kind)))
            others |= 1 << side;
        }
      // Plain blocks and mechanisms attract a wire only when it has no real connection. With
      // neither, it points nowhere.
      if (!linked) linked = others;
      // A single direction becomes a straight line, so 1 or 4 turns into 5 and, below, 2 or 8 into
      // 10. A corner such as 3 stays as it is.
      if (linked == 1 || linked == 4) linked = 5;
      if (linked == 2 || linked == 8) linked = 10;
      Points[part] = linked;
      Wires[part] = feed;
    }
    // Raises each wire to one less than its strongest neighbour until nothing changes: feeds of
    // 15, 0, 0 in a row end as 15, 14, 13. Powers only grow and cannot pass the strongest feed, so
    // the loop ends.
    for (bool isSettled = false; !isSettled;) {
      isSettled = true;
      for (auto& [wire, power] : Wires)
        for (const RedstoneComponent* other : links[wire])
          if (Wires[other] - 1 > power) {
            power = Wires[other] - 1;
            isSettled = false;
          }
    }
    // Comes last because it needs the final power of the wires as well as their shape.
    for (const auto& [place, part] : Parts)
      for (int side = 0; side < 6 && RedstoneSet::IsSolid(part->Kind); ++side)
        if (const RedstoneComponent* from = At(part->WorldPos + STEPS[side]);
            from && from->Kind == RedstoneKind::Wire && Wires[from] && gives(*from, OPPOSITE[side], *part))
          Weak.insert(part);
  }
};

TEST(Circuits, AreWhatFollowsFromTheirSources) {
  using enum KitloCore::ItemId;
  // The second text holds the variants of a sign, of which one is drawn. Entries that appear
  // several times are drawn more often, as the wire with four. The field below takes the wire from
  // index 5, so that entry must stay a wire.
  const std::pair<char, const char*> cells[] = {
      {'L', " "}, {'B', " "},    {'T', " "},  {'t', "<>^v"}, {'R', " "},  {'-', " "},    {'-', " "},    {'-', " "},
      {'-', " "}, {'>', "1234"}, {'<', "12"}, {'^', "13"},   {'v', "12"}, {'C', "<>^v"}, {'S', "<>^v"}, {'*', " "},
      {'#', " "}, {'#', " "},    {'D', " "},  {'O', "<>^v"}, {' ', " "},  {' ', " "},    {'d', " "},    {'=', " "}};
  for (int seed = 1; seed <= 1500; ++seed) {
    std::mt19937 dice{uint32_t(seed)};
    // The argument must not be 0, because the dice are taken modulo it.
    auto roll = [&](size_t sides) { return size_t(dice() % sides); };
    Board board;
    const Vector3i origin(int(roll(40)), 10, int(roll(40)));  // also across borders of columns
    const bool isField = seed % 4 == 0;                       // a field that consists mostly of wires
    // A field is a single layer of 11 by 11; other boards are 3 to 7 wide and 1 to 3 high, so that
    // their parts crowd together.
    const int width = isField ? 11 : 3 + int(roll(5)), height = isField ? 1 : 1 + int(roll(3));
    auto somewhere = [&] {
      return origin + Vector3i(int(roll(size_t(width))), int(roll(size_t(height))), int(roll(size_t(width))));
    };
    auto change = [&](Vector3i place) {
      const auto& [sign, how] = cells[isField && roll(4) ? 5 : roll(std::size(cells))];
      BlockData block = CircuitBlock(sign, how[roll(std::strlen(how))]);
      // About one block in sixty is made of random bits, and the next line may still replace it
      // with glass or glowstone.
      if (roll(60) == 0) block = BlockData::FromBits(uint64_t(dice()) << 32 | dice());  // senseless
      if (roll(20) == 0) block = BlockData(roll(2) ? Glass : Glowstone, 0);
      board.Set(place, block);
    };
    // There are as many draws as cells, but places repeat, so some cells are overwritten and
    // others stay empty.
    for (int i = 0; i < width * width * height; ++i) change(somewhere());
    for (int tick = 0; tick < 40; ++tick) {
      // Blocks change while signals are still on their way: up to two blocks and up to three
      // switch events before each tick, the latter also at places without a switch.
      for (size_t i = roll(3); i > 0; --i) change(somewhere());
      for (size_t i = roll(4); i > 0; --i) board.Switched.emplace_back(somewhere(), uint8_t(roll(2) * 15));
      board.Tick();
      // Computed from scratch after each tick, so an error of the engine shows in the tick in
      // which it arises.
      const Plain plain(board);
      for (const auto& [wire, power] : plain.Wires)
        ASSERT_EQ(wire->PowerLevel(), power) << "seed " << seed << " tick " << tick << " " << wire->WorldPos;
      for (const auto& [place, part] : plain.Parts) {
        if (!RedstoneSet::IsSolid(part->Kind) || (part->Kind == RedstoneKind::Dropper && part->Due)) continue;
        ASSERT_EQ(part->IsStrong, plain.Strong.contains(part)) << "seed " << seed << " tick " << tick;
        ASSERT_EQ(part->IsWeak, plain.Weak.contains(part))
            << "seed " << seed << " tick " << tick << " " << part->WorldPos;
        if (part->Kind == RedstoneKind::Lamp) {
          // A lamp has no delay, so after each tick it must be lit exactly when it is powered.
          ASSERT_EQ(part->IsActive(), board.Circuits.IsPowered(*part)) << "seed " << seed << " tick " << tick;
        }
      }
    }
  }
}

// The signal of a lever that is off again is still on its way in the repeater; repeater clocks live by that.
TEST(Circuits, KeepASignalInsideARepeaterWhileTheirColumnIsAway) {
  // The column goes away once in each run, at every tick from 1 to 12: before the lever is thrown
  // at 3, while it is on, and after it is off at 7.
  for (int leaving = 1; leaving <= 12; ++leaving) {
    Board board;
    Build(board, {"L >4- d "});
    const Vector3i door = ORIGIN + Vector3i(3, 0, 0);
    bool hasArrived = false, hasOpened = false;
    for (int tick = 1; tick <= 24; ++tick) {
      if (tick == 3 || tick == 7) board.Switched.emplace_back(ORIGIN, uint8_t(tick == 3 ? 15 : 0));
      board.Tick();
      hasArrived |= board.Blocks[ORIGIN + Vector3i(2, 0, 0)].RedstonePower() > 0;
      hasOpened |= board.Blocks[door].RedstoneActive();
      if (tick != leaving) continue;
      // Leaving and returning happen between two ticks, so no time passes for the circuit while it
      // is away.
      board.Leave(16, 16);
      board.Return(16, 16);
    }
    // The signal must have come through to the wire and the door, and both must be off again at
    // the end: it may be neither lost nor stuck.
    EXPECT_TRUE(hasArrived) << leaving;
    EXPECT_TRUE(hasOpened) << leaving;
    EXPECT_FALSE(board.Blocks[door].RedstoneActive()) << leaving;
    EXPECT_EQ(board.Blocks[ORIGIN + Vector3i(2, 0, 0)].RedstonePower(), 0) << leaving;
  }
}

TEST(Circuits, AnObserverBesideLandThatIsAwaySendsItsPulseLater) {
  Board board;
  // Both lie in the column that starts at x 16, close to the border at x 32.
  const Vector3i observer(30, 10, 20), wire(29, 10, 20);
  board.Set(observer, CircuitBlock('O', '<'));
  board.Set(wire, CircuitBlock('-', ' '));
  board.Tick();
  board.Leave(32, 16);
  board.Switched.emplace_back(observer, uint8_t(15));
  // The pulse has been asked for but must be held back while the neighbouring column is missing.
  for (int i = 0; i < 3; ++i) board.Tick();
  EXPECT_EQ(board.Blocks[wire].RedstonePower(), 0);
  // The observer's own column now leaves as well, so the waiting pulse has to survive that. The
  // neighbour returns first.
  board.Leave(16, 16);
  board.Return(32, 16);
  board.Return(16, 16);
  // The wire has its power as soon as both columns are back, before another tick; three ticks
  // later the pulse must be over.
  EXPECT_EQ(board.Blocks[wire].RedstonePower(), 15);
  for (int i = 0; i < 3; ++i) board.Tick();
  EXPECT_EQ(board.Blocks[wire].RedstonePower(), 0);
}

// A clock lies at each place between two borders, and the columns around it leave one after the other.
TEST(Circuits, ClocksTickOnAfterALongWalk) {
  const std::pair<const char*, CircuitPlan> clocks[] = {
      {"repeaters", {"- >2- ", "^2  v2", "- <2- "}},
      {"different repeaters", {"- - >4- - ", "^1      v2", "- - <3- - "}},
      {"a comparator", {"- >2- ", "^2  Cv", "- <2- "}},
      {"a torch", {"# t<- ", "^2  - ", "- - - "}},
      {"a long one", {"- - - - >4- - - - - - - - - ", "^4                        v4", "- - - - - - - - - <4- - - - "}}};
  for (const auto& [name, plan] : clocks)
    for (const bool goesEast : {true, false})
      for (int place = 0; place < 16; ++place) {
        Board board;
        // The first corner moves over x 16 to 31, so the borders cut each clock at a different
        // part every time.
        const Vector3i corner(16 + place, 10, 20);
        ForEachCell(plan, corner, [&](Vector3i at, BlockData block) { board.Set(at, block); });
        const BlockData first = board.Blocks[corner];
        board.Set(corner, BlockData(ItemId::Block_of_Redstone, 0));  // gives a clock of repeaters its signal
        for (int i = 0; i < 3; ++i) board.Tick();
        // The first block goes back after three ticks, so from here on the signal must run round
        // by itself.
        board.Set(corner, first);
        // The extra ticks also shift the moment within the clock's round at which the first column
        // leaves.
        for (int i = 0; i < 30 + place; ++i) board.Tick();

        // The plans start at x 16 to 31 and the widest has 14 cells, so these four columns hold
        // every clock entirely.
        std::vector<int> columns{0, 16, 32, 48};
        if (!goesEast) std::ranges::reverse(columns);
        for (const int x : columns) {
          // The 25 ticks after each step let what is left of the clock run on with a part of it
          // missing.
          board.Leave(x, 16);
          for (int i = 0; i < 25; ++i) board.Tick();
        }
        // The column that left last returns first, as when somebody walks back the way he came.
        std::ranges::reverse(columns);
        for (const int x : columns) {
          board.Return(x, 16);
          for (int i = 0; i < 25; ++i) board.Tick();
        }
        // Any news within 40 ticks shows that the clock still runs; a signal lost on the way would
        // leave it silent.
        int changes = 0;
        for (int i = 0; i < 40; ++i) {
          board.Tick();
          changes += int(board.News.size());
        }
        EXPECT_GT(changes, 0) << name << " at " << place << (goesEast ? " after a walk east" : " after a walk west");
      }
}

// It would never tick for somebody who lives beside it.
TEST(Circuits, AClockTicksWhileALineThatItFeedsEndsInLandThatIsAway) {
  Board board;
  ForEachCell({"# t<- ", "^2  - - - >1- - - - ", "- - - "}, {18, 10, 20},
              [&](Vector3i at, BlockData block) { board.Set(at, block); });
  board.Tick();
  board.Leave(32, 16);
  for (int i = 0; i < 30; ++i) board.Tick();
  int changes = 0;
  for (int i = 0; i < 40; ++i) {
    board.Tick();
    changes += int(board.News.size());
  }
  // More than one change per tick on average is asked for, so a last flicker is not enough to
  // pass.
  EXPECT_GT(changes, 40);
}

// One of its lines leads into that land, and another one comes from there, so that it could be part of a clock.
TEST(Circuits, AMemoryObeysWhileItsLinesEndInLandThatIsAway) {
  Board board;
  Build(board, {"b># t<- - >1- - - - - - - ", "  -     - ", "  - - u># ", "  ^1", "  - - - - - - - - - - - - - "});
  // This torch shows what the memory holds: lit before the button is pressed, dark afterwards.
  const Vector3i torch = ORIGIN + Vector3i(2, 0, 0);
  for (int i = 0; i < 10; ++i) board.Tick();
  // Makes sure that the line really reaches x 32; otherwise the column that leaves next would take
  // nothing of it.
  ASSERT_TRUE(board.Circuits.Find(DimensionType::Upper, ORIGIN + Vector3i(12, 0, 0)));
  board.Leave(32, 16);
  // The memory's own column leaves and returns while the one at x 32 stays away, so it is loaded
  // beside missing land.
  board.Leave(16, 16);
  board.Return(16, 16);
  for (int i = 0; i < 10; ++i) board.Tick();
  ASSERT_EQ(board.Blocks[torch].ItemId(), ItemId::Redstone_Torch_active);
  board.Switched.emplace_back(ORIGIN, uint8_t(15));
  // Thirty ticks outlast the ten of the button, so the torch is dark only if the memory has kept
  // the signal.
  for (int i = 0; i < 30; ++i) board.Tick();
  EXPECT_EQ(board.Blocks[torch].ItemId(), ItemId::Redstone_Torch_inactive);
}

// When a column goes and comes, parts of a circuit on the other side of its border must not notice.
TEST(Circuits, SleepWhileAColumnIsAway) {
  const std::pair<char, const char*> cells[] = {
      {'L', " "},    {'T', " "},  {'t', "<>^v"}, {'R', " "},  {'-', " "},    {'-', " "},    {'-', " "}, {'-', " "},
      {'>', "1234"}, {'<', "12"}, {'^', "13"},   {'v', "12"}, {'C', "<>^v"}, {'S', "<>^v"}, {'*', " "}, {'#', " "},
      {'#', " "},    {'D', " "},  {'d', " "},    {'g', " "},  {'=', " "},    {' ', " "},    {' ', " "}};
  int count = 0;
  for (int seed = 1; seed <= 2000; ++seed) {
    std::mt19937 dice{uint32_t(seed)};
    auto roll = [&](size_t sides) { return size_t(dice() % sides); };
    Board board;
    for (int i = 0; i < 60; ++i) {
      // Places run from x 12 to 20 on two layers, so the border at x 16 goes through the middle of
      // each board.
      const Vector3i place(12 + int(roll(9)), 10 + int(roll(2)), 4 + int(roll(7)));
      const auto& [sign, how] = cells[roll(std::size(cells))];
      board.Set(place, CircuitBlock(sign, how[roll(std::strlen(how))]));
      if (roll(6) == 0) board.Switched.emplace_back(place, uint8_t(15));
      if (roll(4) == 0) board.Tick();
    }
    // Sixty ticks let the signals of the building time die down; the thirty counted below tell a
    // resting board from a clock.
    for (int i = 0; i < 60; ++i) board.Tick();
    int changes = 0;
    for (int i = 0; i < 30; ++i) {
      board.Tick();
      changes += int(board.News.size());
    }
    if (changes > 0) continue;  // it contains a clock
    ++count;
    board.Pivots = {{INT32_MIN, -5, 7}, {3, 500, 3}, {16, 0, 4}};  // places that make no sense, too
    std::vector<RedstoneEngine::Action> actions;
    // Takes out what was gathered during the building, so that any action found later comes from a
    // column that went or came.
    board.Circuits.TakeActions(actions);
    const auto before = board.Blocks;
    // Compares every block of the copy byte by byte before each of twelve ticks, also those in the
    // column that is away. An ASSERT leaves only this lambda, which is why the loops below ask
    // HasFailure before they go on.
    auto expectSame = [&](const char* when) {
      for (int i = 0; i < 12; ++i) {
        for (const auto& [place, block] : before)
          ASSERT_TRUE(block.SameBytes(board.Blocks[place]))
              << when << ", seed " << seed << " tick " << i << " " << place << std::hex << " " << block.Bits()
              << " became " << board.Blocks[place].Bits();
        board.Tick();
      }
      board.Circuits.TakeActions(actions);
      ASSERT_TRUE(actions.empty()) << when << ", seed " << seed << " " << actions[0].WorldPos;
    };
    // Each part is made to look at its inputs again. If the engine had overlooked something
    // earlier, it would show here and not be blamed on a column.
    for (const auto& [place, block] : before)  // no part has missed a change of its inputs
      if (RedstoneComponent* part = board.Circuits.Find(DimensionType::Upper, place)) board.Circuits.Touch(*part);
    expectSame("looked at anew");
    for (const int x : {0, 16}) {
      board.Leave(x, 0);
      expectSame("away");
      board.Return(x, 0);
      expectSame("back");
      if (HasFailure()) return;
    }
    // With both columns gone the engine must hold no part at all. They then return in the opposite
    // order, so the first one is loaded without its neighbour.
    for (const int x : {0, 16}) board.Leave(x, 0);
    ASSERT_EQ(board.Circuits.Parts().Count(), 0);
    for (const int x : {16, 0}) {
      board.Return(x, 0);
      expectSame("loaded");
      if (HasFailure()) return;
    }
  }
  // Boards with a clock are skipped, so this guards against a test that passes because hardly any
  // board was examined.
  EXPECT_GT(count, 100);
}

}  // namespace
}  // namespace Qel::Quarvo
