/*
 * Gives each thread its own generator, made by Own at the first draw or put in place by SetSeed.
 * All functions draw from it, directly or through Next, NextInt and NextFloat, so the draws of one
 * thread form a single sequence. Adding, dropping or reordering a draw therefore shifts everything
 * that follows it. A lock is taken only while a new thread gets its seed.
 */
#include "core/RandomManager.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <mutex>
#include <optional>
#include <stdexcept>

#include "engine/base/Maths.h"
#include "engine/base/Random.h"
#include "engine/frame/Time.h"

namespace Qel::Core::RandomManager {

namespace {

constexpr int32_t LARGEST = 2147483647;
constexpr double FULL_TURN = 6.283185307179586;

thread_local std::optional<Engine::Random> random;

int NextSeed() {
  if (Engine::Time::IsVirtual()) return 1;  // a fixed seed repeats runs; jobs get seeds of their own
  // Threads share the generator of seeds and each draw changes its state, hence the lock. The
  // language makes sure that it is constructed only once.
  static std::mutex lock;
  static Engine::Random seeds(static_cast<uint64_t>(std::chrono::steady_clock::now().time_since_epoch().count()));
  std::lock_guard guard(lock);
  return seeds.Next(LARGEST);
}

Engine::Random& Own() {
  if (!random) random.emplace(static_cast<uint64_t>(NextSeed()));
  return *random;
}

void CheckRadii(float maxRadius, float minRadius) {
  if (maxRadius < 0 || minRadius < 0) throw std::invalid_argument("Cant be negative");
}

}  // namespace

// Going through uint32_t keeps a negative seed within 32 bits: -1 becomes 4294967295 instead of
// being sign-extended to 64 bits.
void SetSeed(int32_t seed) { random.emplace(static_cast<uint32_t>(seed)); }

int Next(int max) { return Own().Next(max); }
int Next(int min, int max) { return Own().Next(min, max); }
int NextInt() { return Own().Next(LARGEST); }
float NextFloat() { return Own().NextFloat(); }
// For 2 and 6 a draw of 0.25 gives 3. The sum is rounded, so do not count on max being left out.
float NextFloat(float min, float max) { return min + (max - min) * NextFloat(); }

void NextBytes(std::span<std::byte> buffer) {
  Engine::Random& own = Own();
  uint32_t bits = 0;
  for (size_t i = 0; i < buffer.size(); i++, bits >>= 8) {
    // One draw serves four bytes, lowest first. Six bytes take two draws, and the upper half of
    // the second is dropped.
    if (i % 4 == 0) bits = own.NextBits();
    buffer[i] = static_cast<std::byte>(bits);
  }
}

// The upper bound is excluded, so the draw is -1 or 0, and 0 stands for the positive sign.
int RandomSign() { return Next(-1, 1) < 0 ? -1 : 1; }

// Draws until the value is not in the list, searching all of it each time; meant for lists that
// are short compared with the range.
int GetRandomIntWithException(std::span<const int> except) {
  for (;;)
    if (int value = NextInt(); std::ranges::find(except, value) == except.end()) return value;
}

Engine::Vec3 NextVector3(bool noY) {
  Engine::Vec3 v(0);
  // A float cannot hold every int of this size, so large values are rounded, the largest up to
  // 2^31. With noY the draw for y is skipped too, so the sequence moves on by two instead of
  // three.
  v.x = static_cast<float>(NextInt());
  if (!noY) v.y = static_cast<float>(NextInt());
  v.z = static_cast<float>(NextInt());
  return v;
}

Engine::Vec3 NextVector3Normalized(bool noY) { return Engine::Normalize(NextVector3(noY)); }

Engine::Vec2 NextVector2() {
  // Drawn in a statement of its own because the order in which function arguments are evaluated is
  // not fixed; x must get the first number.
  auto x = static_cast<float>(NextInt());
  return Engine::Normalize(Engine::Vec2(x, static_cast<float>(NextInt())));
}

KitloCore::Vector2i NextVector2i(int maxX, int maxZ) {
  int x = Next(maxX);
  return {x, Next(maxZ)};
}

KitloCore::Vector3i NextVector3i(int maxX, int maxY, int maxZ) {
  int x = Next(maxX), y = Next(maxY);
  return {x, y, Next(maxZ)};
}

Engine::Vec2 RandomPointInsideCircle(float maxRadius, float minRadius) {
  // Returns before any draw, so the sequence does not move.
  if (maxRadius == 0) return Engine::Vec2(0);
  CheckRadii(maxRadius, minRadius);
  double angle = Own().NextDouble() * FULL_TURN;
  // Area grows with the square of the radius. With minRadius 0 a draw of 0.25 gives half of
  // maxRadius, the circle that holds a quarter of the area; without the root, points would crowd
  // around the centre.
  double radius = minRadius + std::sqrt(Own().NextDouble()) * (maxRadius - minRadius);
  return Engine::Vec2(std::cos(angle) * radius, std::sin(angle) * radius);
}

Engine::Vec3 RandomPointInsideSphere(float maxRadius, float minRadius) {
  CheckRadii(maxRadius, minRadius);
  double a = Own().NextDouble() * FULL_TURN, b = Own().NextDouble() * FULL_TURN;
  // Volume grows with the cube, hence the cube root: with minRadius 0 a draw of 0.125 gives half
  // of maxRadius. b is the angle from the z axis, a the one around it.
  double radius = minRadius + std::cbrt(Own().NextDouble()) * (maxRadius - minRadius);
  return Engine::Vec3(std::sin(b) * std::cos(a) * radius, std::sin(b) * std::sin(a) * radius, std::cos(b) * radius);
}

}  // namespace Qel::Core::RandomManager
