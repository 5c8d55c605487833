#include "native/mesh/Connectivity.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

#include "native/Mesher.h"
#include "native/WideBuild.h"

namespace Qel::Native {
namespace {

// All cells of a row that can be reached from `from` along the row.
uint16_t Along(uint16_t from, uint16_t open) {
  for (uint32_t last = 0, now = from; now != last;) {
    last = now;
    now = (now | now << 1 | now >> 1) & open;
    from = uint16_t(now);
  }
  return from;
}

uint32_t PairsOf(int faces) {
  uint32_t pairs = 0;
  for (int i = 0; i < 6; ++i) {
    for (int j = i; j < 6; ++j) {
      if (faces >> i & faces >> j & 1) pairs |= 1u << VisibilityBit(i, j);
    }
  }
  return pairs;
}

// A bit for each face that sees `face`.
uint32_t FacesSeenFrom(int face, uint32_t pairs) {
  struct Bits {
    uint8_t Of[6][6];
    constexpr Bits() : Of{} {
      for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) Of[i][j] = uint8_t(VisibilityBit(i < j ? i : j, i < j ? j : i));
    }
  };
  static constexpr Bits BITS;
  if (pairs == ALL_VISIBLE) return 63;
  uint32_t faces = 0;
#pragma GCC unroll 6
  for (int other = 0; other < 6; ++other) faces |= (pairs >> BITS.Of[face][other] & 1) << other;
  return faces;
}

}  // namespace

uint32_t Connectivity(const uint16_t (&open)[256]) {
  uint32_t some = 0, all = 0xFFFF;
  for (uint16_t row : open) some |= row, all &= row;
  if (!some) return 0;
  if (all == 0xFFFF) return ALL_VISIBLE;

  uint16_t left[256], found[256];  // cells not reached yet; cells of the row whose neighbours are not asked yet
  for (int i = 0; i < 256; ++i) left[i] = open[i], found[i] = 0;
  uint8_t stack[256];
  uint32_t pairs = 0;
  for (int start = 0; start < 256 && pairs != ALL_VISIBLE; ++start) {
    while (left[start]) {
      int faces = 0, count = 0;
      found[start] = uint16_t(left[start] & -left[start]);
      stack[count++] = uint8_t(start);
      while (count) {
        const int row = stack[--count], x = row & 15, y = row >> 4;
        const uint16_t cells = Along(found[row], left[row]);
        found[row] = 0;
        left[row] = uint16_t(left[row] & ~cells);
        faces |= (cells & 1) | (cells >> 15) << 1 | (x == 0) << 2 | (x == 15) << 3 | (y == 0) << 4 | (y == 15) << 5;
        auto pass = [&](bool inside, int next) {
          const uint16_t more = inside ? uint16_t(cells & left[next]) : uint16_t(0);
          if (!more) return;
          if (!found[next]) stack[count++] = uint8_t(next);  // each row waits once at most
          found[next] = uint16_t(found[next] | more);
        };
        pass(x > 0, row - 1);
        pass(x < 15, row + 1);
        pass(y > 0, row - 16);
        pass(y < 15, row + 16);
      }
      pairs |= PairsOf(faces);
    }
  }
  return pairs;
}

namespace {

// How steeply a line of sight falls or rises, in sections up for each one ahead. Along a line that does not change, so
// one that leads through an opening high up cannot go on deep below it.
struct Slopes {
  float Low, High;

  // The slopes from anywhere in the camera's section to a place that far away: `up` above its lower end, `high` tall.
  static Slopes To(float up, float high, float nearest, float farthest) {
    const float low = up - 1, top = up + high;
    return {low / (low < 0 ? nearest : farthest), top / (top > 0 ? nearest : farthest)};
  }
  Slopes Both(Slopes other) const { return {std::max(Low, other.Low), std::min(High, other.High)}; }
  Slopes Any(Slopes other) const { return {std::min(Low, other.Low), std::max(High, other.High)}; }
  bool IsEmpty() const { return Low > High + 0.001f; }
};
constexpr Slopes ALL_SLOPES{-1e9f, 1e9f};

}  // namespace

void FilterVisible(CullingAlgorithms algorithm, std::span<uint32_t> masks, int size, int startSection) {
  if (const WideBuild* wide = Wide()) return wide->FilterVisible(algorithm, masks, size, startSection);
  constexpr uint32_t SEEN = 1u << 31, WAVE = 24, ALL_WAYS = 63;
  if (size <= 0 || masks.size() < size_t(size) * size_t(size) * 8) return;
  // Slopes count for a camera inside the world. From above one sees into it past the sections beside the camera's.
  const bool hasSlopes =
      algorithm == CullingAlgorithms::SphericalWaveAndFiltering && startSection >= 0 && startSection < 8;
  startSection = std::clamp(startSection, 0, 7);

  // The grid has a border all around that the wave seems to have passed already: it needs no test for the edges.
  constexpr int HEIGHT = 10;
  const int width = size + 2, middle = size / 2;
  static thread_local std::vector<uint32_t> grid;
  grid.assign(size_t(width * width * HEIGHT), ALL_WAYS << WAVE);
  auto rowOf = [&](int x, int z) { return &grid[size_t(((x + 1) * width + z + 1) * HEIGHT + 1)]; };
  struct Reach {
    float Nearest, Farthest;  // distances from the camera's column, in sections
  };
  static thread_local std::vector<Reach> reaches;
  reaches.assign(size_t(width * width), {});
  for (int x = 0; x < size; ++x) {
    for (int z = 0; z < size; ++z) {
      const float dx = float(std::abs(x - middle)), dz = float(std::abs(z - middle));
      const float nearX = std::max(dx - 1, 0.0f), nearZ = std::max(dz - 1, 0.0f);
      reaches[size_t((x + 1) * width + z + 1)] = {std::max(std::sqrt(nearX * nearX + nearZ * nearZ), 1e-6f),
                                                  std::sqrt((dx + 1) * (dx + 1) + (dz + 1) * (dz + 1))};
      for (int y = 0; y < 8; ++y) rowOf(x, z)[y] = masks[size_t((x * size + z) * 8 + y)] & ALL_VISIBLE;
    }
  }

  struct Place {
    int32_t Index;
    uint8_t From, Taken;  // the face it was entered by, and the directions taken on the way
  };
  static thread_local std::vector<Place> queue;
  queue.resize(grid.size() * 6 + 1);               // each section is queued at most once for each face
  static thread_local std::vector<Slopes> slopes;  // of the sight lines through each face, by section and face
  slopes.resize(grid.size() * 6);
  const int steps[] = {-HEIGHT, HEIGHT, -width * HEIGHT, width * HEIGHT, -1, 1};
  uint32_t* start = rowOf(middle, middle) + startSection;
  *start |= SEEN | ALL_WAYS << WAVE;
  queue[0] = {int32_t(start - grid.data()), 6, 0};
  for (size_t i = 0, end = 1; i < end; ++i) {
    const Place place = queue[i];
    uint32_t ways = place.From < 6 ? FacesSeenFrom(place.From, grid[size_t(place.Index)] & ALL_VISIBLE) : ALL_WAYS;
    ways &= ~((place.Taken & 0b010101u) << 1 | (place.Taken & 0b101010u) >> 1);  // never back the way it came
    if (!ways) continue;
    const Slopes before = place.From < 6 ? slopes[size_t(place.Index) * 6 + place.From] : ALL_SLOPES;
    const float up = float(place.Index % HEIGHT - 1 - startSection);
    const Reach here = reaches[size_t(place.Index / HEIGHT)];
    for (; ways; ways &= ways - 1) {
      const int face = std::countr_zero(ways), entered = face ^ 1, index = place.Index + steps[face];
      uint32_t& next = grid[size_t(index)];
      const bool isKnown = next >> (WAVE + uint32_t(entered)) & 1;
      if (isKnown && !(next >> 31)) continue;  // the border of the grid
      Slopes through = ALL_SLOPES;
      if (hasSlopes) {
        const Reach there = reaches[size_t(index / HEIGHT)];
        const float nearest = std::max(here.Nearest, there.Nearest), farthest = std::min(here.Farthest, there.Farthest);
        through = before.Both(Slopes::To(face == 5 ? up + 1 : up, face < 4 ? 1 : 0, nearest, farthest));
        if (through.IsEmpty()) continue;
      }
      Slopes& known = slopes[size_t(index) * 6 + size_t(entered)];
      if (isKnown) {  // reached before on a way as long as this one, and not left yet
        known = known.Any(through);
        continue;
      }
      known = through;
      next |= SEEN | 1u << (WAVE + uint32_t(entered));
      queue[end++] = {index, uint8_t(entered), uint8_t(place.Taken | 1 << face)};
    }
  }
  for (int x = 0; x < size; ++x)
    for (int z = 0; z < size; ++z)
      for (int y = 0; y < 8; ++y) masks[size_t((x * size + z) * 8 + y)] = rowOf(x, z)[y];
}

}  // namespace Qel::Native
