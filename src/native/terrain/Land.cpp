#include "native/terrain/Land.h"

#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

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

// Noise is bell-shaped; here every value between -1 and 1 comes about equally often.
QEL_INLINE F8 Even(F8 noise) {
  F8 t = Clamp(noise * (1 / 0.875f), -1, 1);
  return t * (2 - Abs(t));
}

QEL_WIDE void Sample(uint32_t seed, int cornerX, int cornerZ, Land& out) {
  Field field(seed, cornerX, cornerZ);
  constexpr float SEA = SEA_LEVEL + 1;
  for (int i = 0; i < Land::POINTS; i += 8) {
    F8 x = Load(PLACES.X + i), z = Load(PLACES.Z + i);
    F8 inland = Even(field.At<6>(1, 1400, x, z));
    F8 relief = Even(field.At<3>(2, 900, x, z));
    F8 warmth = Even(field.At<4>(3, 1500, x, z, 0.4f));
    F8 moisture = Even(field.At<4>(4, 1100, x, z, 0.4f));
    F8 oddness = Even(field.At<3>(5, 700, x, z));
    F8 river = Abs(field.At<4>(6, 1000, x, z, 0.4f)) * 3;
    F8 ridge = field.At<4>(7, 380, x, z);
    F8 hills = field.At<3>(8, 170, x, z);

    F8 height = 30 + 18 * Smooth(inland, -0.8f, -0.35f) + 10 * Smooth(inland, -0.35f, -0.17f) +
                3 * Smooth(inland, -0.15f, 0.15f) + 5 * Smooth(inland, 0.1f, 0.8f);
    F8 land = Smooth(inland, -0.2f, -0.08f);
    F8 mountains = Smooth(relief, 0.15f, 0.65f) * Smooth(inland, -0.15f, 0.1f);
    F8 crest = 1 - Min(Abs(ridge) * 1.7f, All(1));
    height += land * hills * (4 + 10 * Smooth(relief, -0.4f, 0.3f));
    height += mountains * (6 + 46 * crest * crest);

    F8 valley = land * (1 - 0.85f * mountains);
    height = Mix(height, Mix(All(SEA + 1.5f), height, Smooth(river, 0.08f, 0.6f)), valley);
    height = Mix(height, Mix(All(SEA - 4), height, Smooth(river, 0.03f, 0.1f)), valley);

    F8 high = Max(height - 98, All(0));
    height -= high - high / (1 + high * 0.05f);

    Store(out.Height + i, height);
    Store(out.Uneven + i, 2 + 4 * land * Smooth(relief, -0.2f, 0.4f) + mountains * (8 + 14 * Smooth(oddness, 0, 0.5f)));
    Store(out.Heat + i, 55 + 60 * warmth - 0.9f * Max(height - 76, All(0)));
    Store(out.Moisture + i, moisture);
    Store(out.Oddness + i, oddness);
    Store(out.Inland + i, inland);
    Store(out.Mountains + i, mountains);
    Store(out.River + i, 1 - valley * (1 - Min(river, All(1))));
  }
}

}  // namespace

Land::Land(uint32_t seed, int x, int z) { Sample(seed, x, z, *this); }

}  // namespace Qel::Native
