#include "native/mesh/Connectivity.h"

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

void FilterVisible(std::span<uint32_t> masks, int size, int startSection) {
  if (const WideBuild* wide = Wide()) return wide->FilterVisible(masks, size, startSection);
  constexpr uint32_t SEEN = 1u << 31, WAVE = 24;
  if (size <= 0 || masks.size() < size_t(size) * size_t(size) * 8) return;
  startSection = startSection < 0 ? 0 : startSection > 7 ? 7 : startSection;
  for (uint32_t& mask : masks) mask &= ALL_VISIBLE;

  struct Step {
    int X, Y, Z;
  };
  constexpr Step STEPS[] = {{0, 0, -1}, {0, 0, 1}, {-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}};
  struct Place {
    int16_t X, Z;
    uint8_t Y, From, Taken;  // the face it was entered by, and the directions taken on the way
  };
  static thread_local std::vector<Place> queue;
  queue.clear();
  auto maskOf = [&](int x, int y, int z) -> uint32_t& {
    return masks[(size_t(x) * size_t(size) + size_t(z)) * 8 + size_t(y)];
  };
  const int middle = size / 2;
  maskOf(middle, startSection, middle) |= SEEN | 63u << WAVE;
  queue.push_back({int16_t(middle), int16_t(middle), uint8_t(startSection), 6, 0});
  for (size_t i = 0; i < queue.size(); ++i) {
    const Place place = queue[i];
    const uint32_t mask = maskOf(place.X, place.Y, place.Z);
    for (int face = 0; face < 6; ++face) {
      if (place.Taken >> (face ^ 1) & 1) continue;  // never back
      if (place.From < 6) {
        const int low = face < place.From ? face : place.From, high = face < place.From ? place.From : face;
        if (!(mask >> VisibilityBit(low, high) & 1)) continue;
      }
      const int x = place.X + STEPS[face].X, y = place.Y + STEPS[face].Y, z = place.Z + STEPS[face].Z;
      if (x < 0 || z < 0 || x >= size || z >= size || y < 0 || y > 7) continue;
      uint32_t& next = maskOf(x, y, z);
      const uint32_t through = 1u << (WAVE + (face ^ 1));
      if (next & through) continue;  // came this way before
      next |= SEEN | through;
      queue.push_back({int16_t(x), int16_t(z), uint8_t(y), uint8_t(face ^ 1), uint8_t(place.Taken | 1 << face)});
    }
  }
}

}  // namespace Qel::Native
