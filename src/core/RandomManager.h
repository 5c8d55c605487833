// The game's one source of random numbers. Every thread draws from a generator of its own, without locks. What
// sequence it gives is free: nothing stored may depend on it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Core::RandomManager {

void SetSeed(int32_t seed);  // for the calling thread only

int Next(int max);           // 0 <= result < max, and 0 for max 0; std::out_of_range below 0
int Next(int min, int max);  // min <= result < max, and min when they are equal; std::out_of_range when min > max
int NextInt();               // 0 <= result < 2147483647
float NextFloat();           // 0 <= result < 1
float NextFloat(float min, float max);
void NextBytes(std::span<std::byte> buffer);
int RandomSign();                                            // -1 or 1
int GetRandomIntWithException(std::span<const int> except);  // NextInt() that is none of these

Engine::Vec3 NextVector3Normalized(bool noY = false);  // no component is negative
Engine::Vec3 NextVector3(bool noY = false);            // components from 0 up to 2^31
Engine::Vec2 NextVector2();                            // length 1, no component is negative
KitloCore::Vector2i NextVector2i(int maxX, int maxZ);
KitloCore::Vector3i NextVector3i(int maxX, int maxY, int maxZ);

// Between the two radii. std::invalid_argument when one is negative.
Engine::Vec2 RandomPointInsideCircle(float maxRadius = 1, float minRadius = 0);
Engine::Vec3 RandomPointInsideSphere(float maxRadius = 1, float minRadius = 0);

}  // namespace Qel::Core::RandomManager
