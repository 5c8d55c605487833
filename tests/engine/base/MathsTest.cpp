/*
 * Pins down the conventions of the maths, geometry, color, random and number helpers with small
 * tables of known results. Rotations are judged by where they take NORTH and UP, compared with a
 * small tolerance, because different angles can describe the same turn. Other cases fix what
 * happens at borders: shared edges, parallel rays, empty ranges and text that is not quite a
 * number.
 */
#include "engine/base/Maths.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/base/Numbers.h"
#include "engine/base/Random.h"

namespace Qel::Engine {
namespace {

void ExpectSame(Vec3 a, Vec3 b, const char* name) {
  EXPECT_LT(Distance(a, b), 1e-4f) << name << ": (" << a.x << " " << a.y << " " << a.z << ") instead of (" << b.x << " "
                                   << b.y << " " << b.z << ")";
}

TEST(Maths, HalvesRoundToTheEvenNeighbour) {
  const std::pair<float, int> CASES[] = {{0.5f, 0}, {1.5f, 2}, {2.5f, 2}, {-0.5f, 0}, {-1.5f, -2}, {2.51f, 3}};
  for (auto [value, expected] : CASES) EXPECT_EQ(RoundToInt(value), expected) << value;
}

TEST(Maths, EulerAnglesTurnAboutZThenXThenY) {
  struct Case {
    const char* Name;
    Vec3 Angles, Forward, Up;
  };
  const Case CASES[] = {{"north", {0, 0, 0}, NORTH, UP},
                        {"yaw 90 is east", {0, 90, 0}, EAST, UP},
                        {"positive pitch looks down", {90, 0, 0}, -UP, NORTH},
                        {"roll", {0, 0, 90}, NORTH, -EAST},
                        {"pitch before yaw", {90, 90, 0}, -UP, EAST},
                        {"roll before pitch", {90, 0, 90}, -UP, -EAST}};
  for (const Case& c : CASES) {
    Quat q = FromEuler(c.Angles);
    ExpectSame(q * NORTH, c.Forward, c.Name);
    ExpectSame(q * UP, c.Up, c.Name);
    // Compared as rotations, not as angles: at a pitch of 90 yaw and roll turn about the same
    // line, so the angles are not unique.
    Quat again = FromEuler(ToEuler(q));
    EXPECT_LT(AngleBetween(q, again), 0.1f) << c.Name;
  }
  ExpectSame(ToEuler(FromEuler({-30, -90, 10})), {330, 270, 10}, "reported in 0..360");
}

TEST(Maths, LookRotationFacesTheWay) {
  for (Vec3 way : {Vec3(1, 2, 3), Vec3(-1, 0, 0), Vec3(0, 0, -1), Vec3(0, 1, 0), Vec3(0, -1, 0)}) {
    Quat q = LookRotation(way);
    ExpectSame(q * NORTH, Normalize(way), "forward");
    // The result must not be upside down. Looking straight up or down leaves UP level, hence the
    // tiny tolerance around 0.
    EXPECT_GE((q * UP).y, -1e-5f);
  }
  // Opposite directions have no single axis between them, so one must be chosen.
  ExpectSame(FromTo(NORTH, -NORTH) * NORTH, -NORTH, "half a turn");
  // A vector too short to have a reliable direction becomes zero.
  EXPECT_EQ(Normalize(Vec3(1e-6f, 0, 0)), Vec3(0));
}

TEST(Maths, SmoothDampArrivesWithoutOvershooting) {
  float value = 0, velocity = 0;
  for (int i = 0; i < 200; ++i) {
    // The velocity is carried from call to call. 200 steps of 0.02 s make 4 s, many times the
    // smoothing time of 0.3 s.
    float next = SmoothDamp(value, 10, velocity, 0.3f, 0.02f);
    EXPECT_GE(next, value);
    EXPECT_LE(next, 10);
    value = next;
  }
  EXPECT_NEAR(value, 10, 1e-3);
}

TEST(Maths, AnglesGoTheShortWay) {
  // From 350 to 10 the short way leads through 0 and is 20, not -340.
  EXPECT_FLOAT_EQ(DeltaAngle(350, 10), 20);
  EXPECT_FLOAT_EQ(DeltaAngle(10, 350), -20);
  EXPECT_FLOAT_EQ(MoveTowardsAngle(350, 10, 5), 355);
  EXPECT_LT(AngleBetween(RotateTowards(NO_ROTATION, FromEuler({0, 90, 0}), 30), FromEuler({0, 30, 0})), 0.01f);
}

TEST(Geometry, RaysMeetBoxesAndPlanes) {
  // The box has edges of 2, so it reaches from 4 to 6 along z and from -1 to 1 across. The ray
  // along x = 1, y = 1 still hits, the one at 1.01 does not.
  Bounds box = Bounds::Around({0, 0, 5}, Vec3(2));
  struct Case {
    const char* Name;
    Ray From;
    std::optional<float> Distance;
  };
  const Case CASES[] = {{"in front", {{0, 0, 0}, NORTH}, 4},
                        {"from inside", {{0, 0, 5}, NORTH}, 0},
                        {"behind", {{0, 0, 9}, NORTH}, {}},
                        {"along a face", {{1, 1, 0}, NORTH}, 4},
                        {"beside", {{1.01f, 0, 0}, NORTH}, {}}};
  for (const Case& c : CASES) EXPECT_EQ(box.Hit(c.From), c.Distance) << c.Name;
  // The normal has length 5, yet the distance from height 5 down to 2 must be 3, so its length may
  // not enter the result.
  Plane ground = Plane::Through({0, 2, 0}, {0, 5, 0});
  EXPECT_EQ(ground.Hit({{0, 5, 0}, -UP}), 3);
  EXPECT_EQ(ground.Hit({{0, 5, 0}, UP}), std::nullopt);
  EXPECT_EQ(ground.Hit({{0, 5, 0}, EAST}), std::nullopt);
}

TEST(Geometry, NeighbouringRectsShareNoPoint) {
  // The right and upper edges do not belong to a rect, so x = 10 is in the right one alone.
  Rect left{0, 0, 10, 10}, right{10, 0, 10, 10};
  EXPECT_FALSE(left.Contains({10, 5}));
  EXPECT_TRUE(right.Contains({10, 5}));
  EXPECT_FALSE(left.Overlaps(right));
}

TEST(Color, SurvivesTheWayThroughBytes) {
  for (int i = 0; i < 256; ++i) {
    Rgba8 bytes{static_cast<uint8_t>(i), 0, 255, 128};
    EXPECT_EQ(Color(bytes).ToRgba8(), bytes);
  }
  // Values outside 0 to 1 are clamped, and 0.5 * 255 = 127.5 becomes 128.
  EXPECT_EQ(Color(-1, 2, 0.5f).ToRgba8(), (Rgba8{0, 255, 128, 255}));
}

TEST(Random, IsTheSameEverywhereAndStaysInItsBounds) {
  Random random(1);
  // The first number for a fixed seed is part of the contract: another algorithm would change all
  // seeded results.
  EXPECT_EQ(random.NextBits(), 1581361928u);
  int counts[6] = {};
  // The upper bound is excluded, so -3 to 2 map to the six counters 0 to 5, each with about 60000
  // / 6 hits.
  for (int i = 0; i < 60000; ++i) ++counts[random.Next(-3, 3) + 3];
  for (int count : counts) EXPECT_NEAR(count, 10000, 500);
  // An empty range gives its lower bound, whereas a negative limit throws.
  EXPECT_EQ(random.Next(0), 0);
  EXPECT_EQ(random.Next(5, 5), 5);
  EXPECT_THROW(random.Next(-1), std::out_of_range);
  // The width of this range does not fit in an int; the call must cope with it.
  random.Next(INT32_MIN, INT32_MAX);
  for (int i = 0; i < 1000; ++i) EXPECT_LT(random.NextFloat(), 1);
}

TEST(Numbers, AreNothingElse) {
  EXPECT_EQ(ReadNumber<float>("-1.5"), -1.5f);
  // The whole text must be one finite number, and 1e99 is beyond the range of float.
  for (const char* text : {"", "1.5x", "nan", "inf", "1e99"}) EXPECT_FALSE(ReadNumber<float>(text)) << text;
}

}  // namespace
}  // namespace Qel::Engine
