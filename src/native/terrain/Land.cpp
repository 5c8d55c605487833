/*
 * Computes the land's fields from the seed, eight places at a time. Look gives the bare land
 * without lakes, both to Sample, for a column's points, and to Ring, for a place and its
 * surroundings. Lakes are proposed by region and accepted by surveying that bare land, so the
 * answer for a lake doesn't depend on the column that asks. A Land first collects its lakes, then
 * Sample presses them into the fields.
 */
#include "native/terrain/Land.h"

#include <algorithm>
#include <cmath>

#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

constexpr float SHORE = SEA_LEVEL + 1;  // ground that ends here is level with the sea

// Has to agree with Land::Index: point 8 is row 1, column 1, which gives 0, 0, the column's
// corner. The rows run from -4 to 20, and the padding fills the last group of eight.
struct Places {
  alignas(32) float X[Land::POINTS], Z[Land::POINTS];
  constexpr Places() : X(), Z() {
    for (int i = 0; i < Land::POINTS; ++i) {
      X[i] = float(i / Land::ACROSS * Land::STEP - Land::STEP);
      Z[i] = float(i % Land::ACROSS * Land::STEP - Land::STEP);
    }
  }
};
constexpr Places PLACES;

// Spreads bell-shaped noise, so that every value between -1 and 1 comes about equally often.
QEL_INLINE F8 Even(F8 noise) {
  // Steep around 0 and flat at the ends: noise of 0.4375 becomes t = 0.5 and then 0.75.
  F8 t = Clamp(noise * (1 / 0.875f), -1, 1);
  return t * (2 - Abs(t));
}

struct Fields {
  F8 Height, Uneven, Heat, Moisture, Oddness, Inland, Mountains, Swamp, Mesa;
};

// Takes blocks from the field's corner. The first argument of each At is a salt; a new field needs
// an unused one, or it would rise and fall along with another.
QEL_INLINE Fields Look(const Field& field, F8 x, F8 z) {
  Fields f;
  // Places are bent a little, so that nothing follows the lattices of the noise.
  F8 bentX = x + 60 * field.At<3>(14, 260, x, z), bentZ = z + 60 * field.At<3>(15, 260, x, z);
  // Both shifts are taken from the unbent place, so x may not be overwritten before bentZ is
  // known.
  x = bentX, z = bentZ;
  f.Inland = Even(field.At<6>(1, 1500, x, z, 0.55f));
  F8 relief = Even(field.At<3>(2, 900, x, z));
  F8 warmth = Even(field.At<5>(3, 1600, x, z, 0.42f));
  f.Moisture = Even(field.At<5>(4, 1100, x, z, 0.45f));
  f.Oddness = Even(field.At<4>(5, 640, x, z, 0.45f));
  // The noise crosses 0 along winding lines; its absolute value makes those the middles of rivers,
  // growing to both sides.
  F8 river = Abs(field.At<4>(6, 900, x, z, 0.4f)) * 3;
  F8 ridge = field.At<4>(7, 400, x, z);
  F8 hills = field.At<4>(8, 180, x, z);
  hills = Choose(hills < 0, hills * 0.5f, hills);  // halves the depth of valleys
  F8 shelves = field.At<3>(9, 260, x, z);
  F8 heat = 55 + 60 * warmth + 5 * field.At<2>(13, 44, x, z);

  F8 land = Smooth(f.Inland, -0.2f, -0.08f), dry = 1 - Smooth(f.Moisture, -0.1f, 0.1f);
  F8 hot = Smooth(heat, 82, 94);
  // Comes before dunes and mountains, which both give way to it.
  f.Mesa = hot * dry * Smooth(f.Oddness, 0.05f, 0.2f) * land;
  F8 dunes = hot * dry * (1 - f.Mesa) * land;
  f.Swamp = Smooth(heat, 40, 48) * (1 - Smooth(heat, 88, 96)) * Smooth(f.Moisture, 0.45f, 0.6f) *
            (1 - Smooth(relief, -0.25f, 0.05f)) * land;
  f.Mountains = Smooth(relief, 0.1f, 0.55f) * Smooth(f.Inland, -0.14f, 0.12f) * (1 - f.Mesa);

  // Runs from 34 in the open sea to 66 far inland. At -0.18 the first three terms make 58, just
  // above SHORE, which puts the coast near -0.2.
  F8 height = 34 + 15 * Smooth(f.Inland, -0.85f, -0.35f) + 9 * Smooth(f.Inland, -0.34f, -0.18f) +
              3 * Smooth(f.Inland, -0.15f, 0.15f) + 5 * Smooth(f.Inland, 0.1f, 0.8f);
  F8 far = 1 - Smooth(f.Inland, -0.42f, -0.28f);  // islands rise where the sea is open
  F8 island = far * (ridge + 0.7f * hills);
  height = Mix(height, All(SHORE + 1), Smooth(island, 0.2f, 0.55f)) + 18 * Smooth(island, 0.5f, 1.15f);
  // Is 1 at the shore's height and 0 from nine blocks above or below it, so the next line only
  // shifts land near the sea.
  F8 coast = 1 - Min(Abs(height - SHORE) * (1 / 9.f), All(1));  // bays, spits and lagoons
  height += 4 * coast * field.At<3>(16, 90, x, z);
  height += Smooth(height, SHORE, SHORE + 3) * hills * (5 + 24 * Smooth(relief, -0.6f, 0.3f));
  F8 crest = 1 - Min(Abs(ridge) * 1.7f, All(1));
  F8 spurs = 1 - Min(Abs(field.At<3>(17, 110, x, z)) * 2, All(1));  // ridges on mountainsides, gullies between them
  height += f.Mountains * (4 + 44 * crest * crest + 12 * hills + 16 * spurs);
  // The ramps are narrow and the gaps between them wide, which makes flat terraces with steep
  // walls: shelves between -0.08 and 0.1 stay at 14 blocks, and the top is at 35.
  height += f.Mesa * (14 * Smooth(shelves, -0.16f, -0.08f) + 12 * Smooth(shelves, 0.1f, 0.17f) +
                      9 * Smooth(shelves, 0.34f, 0.4f));
  // Where wind and rain have worked longest, towers are left.
  height += f.Mesa * 24 * Smooth(f.Oddness, 0.5f, 0.62f) * Smooth(field.At<1>(18, 32, x, z), 0.1f, 0.6f);
  height += dunes * 5 * (1 - Min(Abs(field.At<2>(10, 64, x, z)) * 2.2f, All(1)));
  // Hovers around 56.1, close enough to the sea's surface for pools and humps to alternate.
  height = Mix(height, SHORE - 0.9f + 2.6f * field.At<2>(11, 34, x, z), f.Swamp);

  F8 valley = 1 - 0.9f * f.Mountains;
  height = Mix(height, Mix(All(SHORE + 1.4f), height, Smooth(river, 0.07f, 0.55f)), valley * land);
  // A river springs shallow and narrow in the hills, and runs on until the sea is as deep as its bed.
  F8 rise = Smooth(relief, -0.1f, 0.4f);
  F8 width = (1 - far) * (1 + 0.35f * hills) * (1 - 0.6f * rise) * 0.085f;
  F8 bed = SHORE - 5 + 8 * rise;
  // Min only ever lowers the ground to the bed. The small addend keeps the division finite in the
  // open sea, where far makes the width 0.
  height = Mix(height, Min(height, bed),
               Smooth(1 - river / (width + 0.0001f), 0, 0.75f) * (1 - Smooth(relief, 0.25f, 0.5f)));

  // Squeezes what is above 100, so that peaks level off below 117: 150 has 50 too much, which
  // becomes 50 / 4, giving 112.5.
  F8 high = Max(height - 100, All(0));
  f.Height = height - high + high / (1 + high * 0.06f);
  F8 cliffs = Smooth(f.Oddness, 0.1f, 0.5f);
  f.Uneven = 1.2f + 3 * Smooth(height, SHORE, SHORE + 8) * Smooth(relief, -0.4f, 0.4f) +
             f.Mountains * (8 + 19 * cliffs) + 2 * f.Mesa;
  // Cools by the squeezed height, 36 at a height of 94. Mesa, swamp and dunes were chosen above
  // from the heat before this.
  f.Heat = heat - 1.8f * Max(f.Height - 74, All(0));
  return f;
}

// ---- Lakes --------------------------------------------------------------------------------------

constexpr int LAKE_REGION = 112;
constexpr float BANK = 8, SLOPE = 26;  // blocks from a shore to the end of its bank, and of the slope beyond

float Part(uint32_t hash, int shift) { return float(hash >> shift & 255) * (1 / 255.f); }

// Rounds down, also below zero: block -1 is in region -1, not in 0 with block 1.
int LakeRegion(int block) { return block / LAKE_REGION - (block % LAKE_REGION < 0); }

struct LakeSpot {
  int X, Z;
  float Radius;
  bool Lava;
};

// Where a region would have its lake; whether the land suits it is another question.
std::optional<LakeSpot> ProposeLake(uint32_t seed, LakeOptions options, int rx, int rz) {
  uint32_t hash = HashOf(seed + 201, uint32_t(rx), uint32_t(rz));
  bool lava = (hash & 15) == 1;
  // Of sixteen values, 1 means lava, 0 and 2 to 5 mean water, and the rest leave the region
  // without a lake.
  if ((hash & 15) > 5 || !(lava ? options.Lava : options.Water)) return {};
  int x = rx * LAKE_REGION + int(hash >> 4) % LAKE_REGION, z = rz * LAKE_REGION + int(hash >> 12) % LAKE_REGION;
  return LakeSpot{x, z, lava ? 4 + 3 * Part(hash, 20) : 5 + 11 * Part(hash, 20), lava};
}

// Gives the highest cell of the liquid, or nothing where the ground is too uneven, too low or too
// swampy. A lowest ground of 59.5 gives 58, still above the sea.
std::optional<int> LevelOf(uint32_t seed, const LakeSpot& lake) {
  Outlook site = Survey(seed, lake.X, lake.Z, lake.Radius + BANK);
  if (site.Highest - site.Lowest > 7 || site.Lowest < SHORE + 2.5f || site.Middle.Swamp > 0.2f) return {};
  if (lake.Lava && (site.Middle.Heat < 40 || site.Middle.Moisture > -0.2f)) return {};  // it sets woods on fire
  return int(site.Lowest) - 1;
}

void FindLakes(uint32_t seed, LakeOptions options, int cornerX, int cornerZ, Land& out) {
  constexpr int REACH = 48;
  for (int rx = LakeRegion(cornerX - REACH); rx <= LakeRegion(cornerX + 16 + REACH); ++rx)
    for (int rz = LakeRegion(cornerZ - REACH); rz <= LakeRegion(cornerZ + 16 + REACH); ++rz) {
      auto lake = ProposeLake(seed, options, rx, rz);
      if (!lake) continue;
      // Measured from the column's middle: 8 reaches its edge and 4 the points beyond. This cheap
      // test spares most far lakes the survey in LevelOf.
      int away = std::max(std::abs(lake->X - cornerX - 8), std::abs(lake->Z - cornerZ - 8));
      if (away > 8 + 4 + int(lake->Radius + BANK + SLOPE)) continue;
      auto level = LevelOf(seed, *lake);
      if (!level) continue;
      if (out.LakeCount == int(out.Lakes.size())) return;
      out.Lakes[std::size_t(out.LakeCount++)] = {float(lake->X - cornerX), float(lake->Z - cornerZ), lake->Radius,
                                                 *level, lake->Lava};
    }
}

QEL_INLINE F8 Root(F8 v) {
  for (int i = 0; i < 8; ++i) v[i] = __builtin_sqrtf(v[i]);
  return v;
}

// Negative inside the lake. Noise moves the shore: where it is 0.5, a radius of 10 counts as 14.
QEL_INLINE F8 Distance(const Lake& lake, const Field& field, F8 x, F8 z) {
  F8 dx = x - lake.X, dz = z - lake.Z;
  return Root(dx * dx + dz * dz) - lake.Radius * (1 + 0.8f * field.At<2>(12, 24, x, z));
}

// Expects the lakes to be in `out` already. Where several overlap, each works on the ground the
// one before has left.
void Sample(uint32_t seed, int cornerX, int cornerZ, Land& out) {
  Field field(seed, cornerX, cornerZ);
  for (int i = 0; i < Land::POINTS; i += 8) {
    F8 x = Load(PLACES.X + i), z = Load(PLACES.Z + i), away = All(1);
    Fields f = Look(field, x, z);
    for (int l = 0; l < out.LakeCount; ++l) {
      const Lake& lake = out.Lakes[std::size_t(l)];
      F8 distance = Distance(lake, field, x, z);
      float rim = float(lake.Level) + 1.3f, depth = 1.5f + lake.Radius * 0.35f;
      // With level 60 and radius 10, the bowl begins at 60.3 on the shore and falls to 55.3 about
      // eight blocks in.
      F8 bowl = rim - 1 + Max(distance * 0.6f, All(-depth));
      // Lifts ground below the rim, so that the lake is held in, and fades back to the bare land
      // 26 blocks out.
      F8 bank = Mix(Max(f.Height, All(rim)), f.Height, Smooth(distance, BANK, SLOPE));
      f.Height = Choose(distance < 0, Min(f.Height, bowl), bank);
      F8 off = Smooth(distance, BANK, SLOPE);
      // Unevenness is taken away near the lake, as it could otherwise break the rim.
      f.Uneven *= off, away = Min(away, off);
    }
    Store(out.Height + i, f.Height), Store(out.Uneven + i, f.Uneven), Store(out.Heat + i, f.Heat);
    Store(out.Moisture + i, f.Moisture), Store(out.Oddness + i, f.Oddness), Store(out.Inland + i, f.Inland);
    Store(out.Mountains + i, f.Mountains), Store(out.Swamp + i, f.Swamp);
    Store(out.Mesa + i, f.Mesa), Store(out.Dry + i, away);
  }
}

// Lane 0 is the place itself and the other seven lie roughly on a circle around it, so the
// extremes are those of eight samples, and a narrow peak between them goes unseen.
void Ring(uint32_t seed, int x, int z, float reach, Outlook& out) {
  constexpr F8 DX = {0, 1, 0.6f, -0.2f, -0.9f, -0.9f, -0.2f, 0.6f}, DZ = {0, 0, 0.8f, 1, 0.4f, -0.4f, -1, -0.8f};
  Fields f = Look(Field(seed, x, z), DX * reach, DZ * reach);
  out.Middle = {f.Height[0], f.Heat[0],      f.Moisture[0], f.Oddness[0],
                f.Inland[0], f.Mountains[0], f.Swamp[0],    f.Mesa[0]};
  out.Lowest = out.Highest = f.Height[0];
  for (int i = 1; i < 8; ++i) {
    out.Lowest = std::min(out.Lowest, f.Height[i]);
    out.Highest = std::max(out.Highest, f.Height[i]);
  }
}

}  // namespace

Land::Land(uint32_t seed, LakeOptions options, int x, int z) {
  // Has to come first, since Sample reads Lakes and LakeCount.
  FindLakes(seed, options, x, z, *this);
  Sample(seed, x, z, *this);
}

bool HasLake(uint32_t seed, LakeOptions options, int x, int z, int reach) {
  constexpr int WIDEST = 28;  // a shore winds
  for (int rx = LakeRegion(x - reach - WIDEST); rx <= LakeRegion(x + reach + WIDEST); ++rx)
    for (int rz = LakeRegion(z - reach - WIDEST); rz <= LakeRegion(z + reach + WIDEST); ++rz) {
      auto lake = ProposeLake(seed, options, rx, rz);
      if (!lake) continue;
      // A shore can wind out to 1.8 radii where its noise is 1; for the largest radius, 16, that
      // is the 28 of WIDEST.
      int room = reach + int(lake->Radius * 1.8f) + 1;
      if (std::abs(lake->X - x) < room && std::abs(lake->Z - z) < room && LevelOf(seed, *lake)) return true;
    }
  return false;
}

// Leaves lakes out of necessity too: LevelOf calls it to decide whether a lake exists.
Outlook Survey(uint32_t seed, int x, int z, float reach) {
  Outlook site;
  Ring(seed, x, z, reach, site);
  return site;
}

}  // namespace Qel::Native
