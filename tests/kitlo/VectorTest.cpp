/*
 * Pins down the arithmetic that positions rest on: rounding, flooring and modulo of negative
 * numbers, wrapping at the ends of the int range, hash codes and texts, and how dimensions and
 * directions combine. Each case stands alone and compares with fixed values.
 */
#include <gtest/gtest.h>

#include <stdexcept>
#include <unordered_set>

#include "kitlo/math/Directions.h"
#include "kitlo/math/Vector3f.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::KitloCore {

TEST(MathHelper, RoundsHalvesToEvenAndFloorsDown) {
  struct Case {
    float Value;
    int Rounded, Floored;
  };
  // 8388609 is 2^23 + 1, where floats have no fractions left: adding 0.5 and flooring would give
  // 8388610. -0.5 rounds to the even 0 but floors to -1.
  for (auto [value, rounded, floored] : {Case{0.5f, 0, 0},
                                         {1.5f, 2, 1},
                                         {2.5f, 2, 2},
                                         {-0.5f, 0, -1},
                                         {-1.5f, -2, -2},
                                         {-2.5f, -2, -3},
                                         {-3.0f, -3, -3},
                                         {-3.25f, -3, -4},
                                         {8388609.0f, 8388609, 8388609},
                                         {-2147483648.0f, INT32_MIN, INT32_MIN}}) {
    EXPECT_EQ(MathHelper::RoundToInt(value), rounded) << value;
    EXPECT_EQ(MathHelper::Floor(value), floored) << value;
    EXPECT_EQ(MathHelper::Floor(double{value}), floored) << value;
  }
  // The result takes the divisor's sign, as -17 = -2 * 16 + 15 shows, where the % operator would
  // give -1.
  EXPECT_EQ(MathHelper::Mod(-17, 16), 15);
  EXPECT_EQ(MathHelper::Mod(-16, 16), 0);
  EXPECT_FLOAT_EQ(MathHelper::Mod(-0.5f, 16), 15.5f);
  EXPECT_THROW(MathHelper::Clamp(5, 3, 1), std::invalid_argument);
}

TEST(Vectors, FloatsAreRoundedInSpaceAndCutInThePlane) {
  EXPECT_EQ(Vector3i(2.5f, -2.5f, 3.5f), Vector3i(2, -2, 4));
  EXPECT_EQ(Vector2i(2.9f, -2.9f), Vector2i(2, -2));
  // Scaling rounds each part, with halves to even: 1.5, 2 and 2.5 all become 2.
  EXPECT_EQ(Vector3i(3, 4, 5) * 0.5f, Vector3i(2, 2, 2));
  EXPECT_EQ(Vector3i(3, 4, 5) / 2.0f, Vector3i(2, 2, 2));
}

TEST(Vectors, ArithmeticWrapsInsteadOfOverflowing) {
  EXPECT_EQ(Vector3i::Undefined + Vector3i::One, Vector3i(INT32_MIN, INT32_MIN, INT32_MIN));
  EXPECT_EQ(-Vector2i(INT32_MIN, 1), Vector2i(INT32_MIN, -1));
  EXPECT_EQ(Vector3i(INT32_MIN, 0, 0).manhattan(), INT32_MIN);
}

TEST(Vectors, HashCodesAndTextsAreFixed) {
  EXPECT_EQ(Vector3i(1, 2, 3).GetHashCode(), 158400);
  EXPECT_EQ(Vector2i(1, 1).GetHashCode(), 5);
  EXPECT_EQ(Chunk2i(1, 2, DimensionType::Nether).GetHashCode(), 7);
  EXPECT_EQ(Vector3i(3, 64, -7).ToString(), "[3,64,-7]");
  EXPECT_EQ(Chunk2i(4, -9, DimensionType::Nether).ToString(), "[4,0,-9,1]");
  EXPECT_EQ(Vector3iD(3, 64, -7, DimensionType::Upper).ToString(), "[[3,64,-7],0]");
  EXPECT_EQ(Vector3f(1.5f, 0, -2).ToString(), "(1.5, 0.0, -2.0)");
}

TEST(Vectors, TablesHashWithoutClusters) {
  std::unordered_set<size_t> low;
  for (int x = -64; x < 64; ++x) {
    // 128 * 128 columns make 16384 hashes, each cut to 20 bits, so 1048576 places. Evenly spread
    // they would collide about 128 times, so 16000 leaves some room.
    for (int z = -64; z < 64; ++z) low.insert(std::hash<Vector3i>()({x * 16, 64, z * 16}) & 0xFFFFF);
  }
  EXPECT_GT(low.size(), 16000u) << "16384 columns in a million places";
}

TEST(Vectors, DimensionsMustAgree) {
  Vector3iD upper(1, 1, 1, DimensionType::Upper), nether(1, 1, 1, DimensionType::Nether), none(Vector3i::One);
  EXPECT_THROW(upper + nether, std::logic_error);
  EXPECT_THROW(upper - none, std::logic_error) << "a negated position counts as set";
  EXPECT_EQ((none + nether).Dim, DimensionType::Nether);
  // Adding a plain vector sets DimIsSet while Dim stays NO_DIMENSION, yet the sum equals a
  // position built without a dimension, so equality passes over the flag.
  Vector3iD sum = none + Vector3i::One;
  EXPECT_EQ(sum.Pos, Vector3i(2, 2, 2));
  EXPECT_EQ(sum.Dim, Vector3iD::NO_DIMENSION);
  EXPECT_TRUE(sum.DimIsSet);
  EXPECT_EQ(sum, Vector3iD(Vector3i(2, 2, 2)));
}

TEST(Directions, OnlyStraightStepsHaveOne) {
  struct Case {
    Vector3i Step;
    Direction Expected;
  };
  // Only the axis and the sign count, not the length: 7 up is Up. Diagonals and a zero step fall
  // back to South, so South alone doesn't prove a southward step.
  for (auto [step, expected] : {Case{{0, 0, -5}, Direction::South},
                                {{0, 7, 0}, Direction::Up},
                                {{0, -1, 0}, Direction::Down},
                                {{0, 0, 2}, Direction::North},
                                {{3, 0, 0}, Direction::East},
                                {{-1, 0, 0}, Direction::West},
                                {{1, 0, 1}, Direction::South},
                                {{1, 1, 0}, Direction::South},
                                {{0, 0, 0}, Direction::South}}) {
    EXPECT_EQ(ToDirrection(step), expected) << step;
  }
  EXPECT_EQ(ToOpposite(Direction::North), Direction::South);
  EXPECT_EQ(ToOpposite(Direction::None), Direction::South);
}

}  // namespace Qel::KitloCore
