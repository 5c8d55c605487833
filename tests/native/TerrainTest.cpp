#include "native/Terrain.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <thread>

namespace Qel::Native {
namespace {

using KitloCore::DimensionType;

uint64_t Digest(const GeneratedColumn& column) {
  uint64_t digest = uint64_t(column.Biome);
  auto add = [&](uint64_t value) { digest = (digest ^ value) * 0x9E3779B97F4A7C15u, digest ^= digest >> 29; };
  for (const SectionCells& section : column.Cells)
    for (int i = 0; i < SECTION_CELLS; ++i) add(section[i].Bits());
  for (uint8_t biome : column.Biomes) add(biome);
  return digest;
}

std::vector<uint64_t> Digests(const Terrain& terrain, int threads, uint32_t order) {
  constexpr int ACROSS = 12;
  std::vector<int> places(ACROSS * ACROSS);
  for (std::size_t i = 0; i < places.size(); ++i) places[i] = int(i);
  std::shuffle(places.begin(), places.end(), std::mt19937(order));
  std::vector<uint64_t> digests(places.size());
  std::vector<std::thread> workers;
  for (int t = 0; t < threads; ++t) {
    workers.emplace_back([&, t] {
      for (std::size_t i = std::size_t(t); i < places.size(); i += std::size_t(threads)) {
        int place = places[i];
        digests[std::size_t(place)] =
            Digest(terrain.Provide(DimensionType::Upper, place / ACROSS * 16 - 96, place % ACROSS * 16 - 96));
      }
    });
  }
  for (std::thread& worker : workers) worker.join();
  return digests;
}

TEST(Terrain, IsTheSameInAnyOrderOnAnyNumberOfThreads) {
  Terrain first({.Seed = 5}), second({.Seed = 5});
  EXPECT_EQ(Digests(first, 1, 1), Digests(second, 8, 2));
}

}  // namespace
}  // namespace Qel::Native
