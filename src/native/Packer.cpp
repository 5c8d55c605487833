/*
 * Packs cells and plain bytes and restores them. Cells go in groups of 4,096: a uniform group
 * shrinks to one cell, the others are turned into byte planes in a scratch buffer, and the planes
 * that vary are compressed together at the end. CellPacker fills that buffer group by group until
 * Finish(); Unpack retraces its steps backwards, so a change to one needs its mirror in the other.
 * Both use the same buffer of their thread, so one job must end before the next begins there.
 */
#include "native/Packer.h"

#include <zstd.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>
#include <new>

#include "native/RowBits.h"
#include "native/Wide.h"
#include "native/WideBuild.h"

namespace Qel::Native {
namespace {

// How cells are packed. Files hold these numbers.
enum class Scheme : uint8_t { Raw = 0, Zstd = 1, Planes = 2 };

constexpr int ZSTD_LEVEL = 1, GROUP = SECTION_CELLS, PLANES = sizeof(BlockData), STEP = 16;
constexpr int GAP = 320;  // between planes, or their cells would compete for the same places in the cache

// Almost every block that is not air holds these two bytes (full size, no overlay). Taking them out where the id is not
// zero leaves planes of zeros, which cost nothing.
constexpr int SIZE_PLANE = 3, DIRECTION_PLANE = 4;
constexpr uint8_t USUAL_SIZE = 0xFF, USUAL_DIRECTIONS = 0x38;

using Bytes16 = uint8_t __attribute__((vector_size(16)));

// Interleaves the first eight bytes of both, a0 b0 a1 b1 and so on; High takes the last eight.
QEL_INLINE Bytes16 Low(Bytes16 a, Bytes16 b) {
  return __builtin_shufflevector(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
}
QEL_INLINE Bytes16 High(Bytes16 a, Bytes16 b) {
  return __builtin_shufflevector(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31);
}

// Each round moves the highest bit of a byte's place in the eight vectors to the lowest. Seven rounds change nothing,
// four turn sixteen cells into eight planes, the other three turn them back.
template <int ROUNDS>
QEL_INLINE void Turn(Bytes16 (&v)[PLANES]) {
  // A byte's place is seven bits, three for the vector and four for the position, and each round
  // rotates them left by one. Byte 3 of cell 5 starts at 5 * 8 + 3 = 43, or 0101011; four rounds
  // make that 0110101, which is vector 3, position 5.
  if constexpr (ROUNDS > 0) {
    Bytes16 next[PLANES];
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) next[i * 2] = Low(v[i], v[i + 4]), next[i * 2 + 1] = High(v[i], v[i + 4]);
    Turn<ROUNDS - 1>(next);
#pragma GCC unroll 8
    for (int i = 0; i < PLANES; ++i) v[i] = next[i];
  }
}

// Its own inverse, since plane 0 decides and is itself left untouched. Where plane 0 is not zero,
// a size of 0xFF becomes 0 and a size of 0 becomes 0xFF.
QEL_INLINE void SwapUsual(Bytes16 (&planes)[PLANES]) {
  auto solid = Bytes16(planes[0] != 0);
  planes[SIZE_PLANE] ^= solid & USUAL_SIZE;
  planes[DIRECTION_PLANE] ^= solid & USUAL_DIRECTIONS;
}

// Copies sixteen cells, or what is left.
QEL_INLINE void CopyCells(Bytes16 (&to)[PLANES], const BlockData* from, std::size_t left) {
  if (left >= STEP) {
    std::memcpy(to, from, sizeof to);
  } else {
    // The padding needs a fixed value, because it is compared and packed along with the real
    // cells.
    std::memset(to, 0, sizeof to);
    std::memcpy(to, from, left * sizeof(BlockData));
  }
}

struct Workshop {
  Workshop() {
    ZSTD_CCtx_setParameter(Packer.get(), ZSTD_c_compressionLevel, ZSTD_LEVEL);
    ZSTD_CCtx_setParameter(Packer.get(), ZSTD_c_checksumFlag, 1);  // else flipped bits unpack to other blocks
  }
  std::unique_ptr<ZSTD_CCtx, std::size_t (*)(ZSTD_CCtx*)> Packer{ZSTD_createCCtx(), ZSTD_freeCCtx};
  std::unique_ptr<ZSTD_DCtx, std::size_t (*)(ZSTD_DCtx*)> Unpacker{ZSTD_createDCtx(), ZSTD_freeDCtx};
  std::vector<uint8_t> Planes;

  // Growing may move the buffer, so an older pointer holds only until a larger request. CellPacker
  // asks for the same size each time, which keeps its earlier groups in place.
  uint8_t* Room(std::size_t bytes) {
    if (Planes.size() < bytes) Planes.resize(bytes);
    return Planes.data();
  }
};

Workshop& Tools() {
  thread_local Workshop tools;
  return tools;
}

template <class T>
void Put(std::vector<std::byte>& out, const T& value) {
  auto* bytes = reinterpret_cast<const std::byte*>(&value);
  out.insert(out.end(), bytes, bytes + sizeof value);
}

void PutCompressed(std::vector<std::byte>& out, const void* data, std::size_t size) {
  std::size_t start = out.size(), room = ZSTD_compressBound(size);
  out.resize(start + room);
  std::size_t used = ZSTD_compress2(Tools().Packer.get(), out.data() + start, room, data, size);
  if (ZSTD_isError(used)) throw std::bad_alloc();  // the only way to fail with enough room
  out.resize(start + used);
}

bool Decompress(std::span<const std::byte> packed, void* to, std::size_t size) {
  // An error code from zstd is a number near the top of the range of size_t, so this one
  // comparison catches failures as well as wrong lengths.
  return ZSTD_decompressDCtx(Tools().Unpacker.get(), to, size, packed.data(), packed.size()) == size;
}

class Reader {
 public:
  explicit Reader(std::span<const std::byte> bytes) : _left(bytes) {}
  template <class T>
  bool Get(T& value) {
    // On failure neither the value nor the position changes.
    if (_left.size() < sizeof value) return false;
    std::memcpy(&value, _left.data(), sizeof value);
    _left = _left.subspan(sizeof value);
    return true;
  }
  std::span<const std::byte> Left() const { return _left; }

 private:
  std::span<const std::byte> _left;
};

std::size_t PaddedTo16(std::size_t count) { return (count + STEP - 1) / STEP * STEP; }

struct Group {
  const BlockData* Cells;
  std::size_t Count;

  // Gathers the differences of 64 cells before it tests them, so the inner loop needs no exit of
  // its own. There must be at least one cell.
  bool IsUniform() const {
    uint64_t first = Cells[0].Bits(), differs = 0;
    for (std::size_t from = 0; from < Count && !differs; from += STEP * 4)
      for (std::size_t i = from; i < std::min(Count, from + STEP * 4); ++i) differs |= Cells[i].Bits() ^ first;
    return !differs;
  }
};

// Scheme byte; for each group of 4,096 cells whether all its cells are the same; those cells; then the planes of all
// other groups: a bit for each plane that varies, one cell that holds the planes that do not, the others compressed.
class CellPacker {
 public:
  // Leaves one byte for each group, which Add sets through an index, as a pointer would not
  // survive the growth of `out`. Groups must come in order, each full except the last.
  CellPacker(std::size_t cells, std::vector<std::byte>& out)
      : _out(out), _start(out.size()), _kinds(_start + 1), _stride(PaddedTo16(cells) + GAP) {
    Put(out, Scheme::Planes);
    out.resize(out.size() + (cells + GROUP - 1) / GROUP);
  }

  void Add(Group group, bool uniform) {
    _out[_kinds++] = std::byte(uniform);
    if (uniform) {
      Put(_out, group.Cells[0]);
      return;
    }
    uint8_t* planes = Tools().Room(_stride * PLANES) + _filled;
    Bytes16 first[PLANES], differs[PLANES] = {};
    for (std::size_t i = 0; i < group.Count; i += STEP) {
      Bytes16 v[PLANES];
      FetchAhead(group.Cells + i);
      CopyCells(v, group.Cells + i, group.Count - i);
      Turn<4>(v);
      SwapUsual(v);
      // The first cell of the first group that is not uniform is the yardstick for all later ones.
      // A plane is left out only if it holds that value throughout, padding included.
      if (!_filled && !i)
        for (int p = 0; p < PLANES; ++p) _first[p] = v[p][0];
      if (!i)
        for (int p = 0; p < PLANES; ++p) first[p] = Bytes16{} + _first[p];
#pragma GCC unroll 8
      for (int p = 0; p < PLANES; ++p) {
        differs[p] |= v[p] ^ first[p];
        std::memcpy(planes + p * _stride + i, &v[p], STEP);
      }
    }
    for (int p = 0; p < PLANES; ++p) _differs[p] |= differs[p];
    _filled += PaddedTo16(group.Count);
  }

  std::size_t Finish() {
    if (_filled) {
      uint8_t varied = 0;
      std::size_t size = 0;
      uint8_t* planes = Tools().Room(_stride * PLANES);
      // Moves the planes that vary together. With 4,096 places filled and planes 0 and 2 varying,
      // `varied` is 5 and plane 2 moves down to byte 4,096. Source and target may overlap, hence
      // memmove.
      for (int p = 0; p < PLANES; ++p) {
        uint64_t halves[2];
        std::memcpy(halves, &_differs[p], sizeof halves);
        if (!(halves[0] | halves[1])) continue;
        varied |= uint8_t(1 << p);
        std::memmove(planes + size, planes + p * _stride, _filled);
        size += _filled;
      }
      Put(_out, varied);
      Put(_out, _first);
      if (size) PutCompressed(_out, planes, size);
    }
    return _out.size() - _start;
  }

 private:
  std::vector<std::byte>& _out;
  std::size_t _start, _kinds, _stride, _filled = 0;
  uint8_t _first[PLANES] = {};
  Bytes16 _differs[PLANES] = {};
};

// Calls fill(group, cell) for each uniform group and write(group) for the address of every other one.
template <class Fill, class Write>
bool Unpack(std::span<const std::byte> packed, std::size_t cells, Fill fill, Write write) {
  Reader reader(packed);
  Scheme scheme;
  std::size_t groups = (cells + GROUP - 1) / GROUP, filled = 0;
  if (!reader.Get(scheme) || scheme != Scheme::Planes || reader.Left().size() < groups) return false;
  auto kinds = reader.Left().first(groups);
  reader = Reader(reader.Left().subspan(groups));
  auto size = [&](std::size_t group) { return std::min<std::size_t>(GROUP, cells - group * GROUP); };
  for (std::size_t g = 0; g < groups; ++g)
    if (kinds[g] != std::byte(0)) {
      uint64_t cell;
      if (!reader.Get(cell)) return false;
      fill(g, BlockData::FromBits(cell));
    } else {
      filled += PaddedTo16(size(g));
    }
  // For uniform groups alone the packer writes nothing more, so any bytes left over are an error.
  if (!filled) return reader.Left().empty();

  uint8_t varied, first[PLANES];
  if (!reader.Get(varied) || !reader.Get(first)) return false;
  // The header fixes the length: two full groups that are not uniform and three varying planes
  // make 3 * 8,192 = 24,576 bytes. Any other length is refused.
  std::size_t bytes = std::size_t(std::popcount(varied)) * filled;
  uint8_t* planes = Tools().Room(bytes);
  if (bytes ? !Decompress(reader.Left(), planes, bytes) : !reader.Left().empty()) return false;

  const uint8_t* from[PLANES] = {};
  Bytes16 v[PLANES], constant[PLANES];
  for (int p = 0; p < PLANES; ++p) {
    constant[p] = Bytes16{} + first[p];
    if (varied >> p & 1) from[p] = planes, planes += filled;
  }
  // `at` runs on while `g` skips uniform groups, because the planes hold only the others, back to
  // back.
  for (std::size_t g = 0, at = 0; g < groups; ++g) {
    if (kinds[g] != std::byte(0)) continue;
    BlockData* to = write(g);
    for (std::size_t i = 0; i < size(g); i += STEP, at += STEP) {
      for (int p = 0; p < PLANES; ++p)
        if (from[p])
          std::memcpy(&v[p], from[p] + at, STEP);
        else
          v[p] = constant[p];
      // The constants were taken after the swap in Add, so all eight planes must be in place
      // before it is undone. The turn back comes last, as it came first there.
      SwapUsual(v);
      Turn<3>(v);
      std::size_t left = size(g) - i;
      if (left >= STEP)
        std::memcpy(static_cast<void*>(to + i), v, sizeof v);
      else
        std::memcpy(static_cast<void*>(to + i), v, left * sizeof(BlockData));
    }
  }
  return true;
}

}  // namespace

// Every section must hold an array. The flag of a shared uniform array spares the scan; other
// uniform sections are found by comparing cells.
std::size_t PackCells(const std::array<SectionCells, SECTIONS>& cells, std::vector<std::byte>& out) {
  if (const WideBuild* wide = Wide()) return wide->PackCells(cells, out);
  CellPacker packer(COLUMN_CELLS, out);
  for (const SectionCells& section : cells) {
    Group group{section.Data(), SECTION_CELLS};
    packer.Add(group, section.IsUniform() || group.IsUniform());
  }
  return packer.Finish();
}

// 5,000 blocks make groups of 4,096 and 904, the second padded to 912 places. No blocks give the
// scheme byte alone.
std::size_t PackBlocks(std::span<const BlockData> blocks, std::vector<std::byte>& out) {
  CellPacker packer(blocks.size(), out);
  for (std::size_t i = 0; i < blocks.size(); i += GROUP) {
    Group group{blocks.data() + i, std::min<std::size_t>(GROUP, blocks.size() - i)};
    packer.Add(group, group.IsUniform());
  }
  return packer.Finish();
}

// Falls back to Raw when compression does not pay, so at most one byte is added to the input's
// size. `bytes` must not lie in `out`, whose memory may move.
std::size_t PackBytes(std::span<const std::byte> bytes, std::vector<std::byte>& out) {
  std::size_t start = out.size();
  Put(out, Scheme::Zstd);
  PutCompressed(out, bytes.data(), bytes.size());
  if (out.size() - start > bytes.size() + 1) {
    out.resize(start);
    Put(out, Scheme::Raw);
    out.insert(out.end(), bytes.begin(), bytes.end());
  }
  return out.size() - start;
}

bool UnpackCells(std::span<const std::byte> packed, std::array<SectionCells, SECTIONS>& out) {
  if (const WideBuild* wide = Wide()) return wide->UnpackCells(packed, out);
  return Unpack(
      packed, COLUMN_CELLS, [&](std::size_t g, BlockData cell) { out[g] = SectionCells::Uniform(cell); },
      [&](std::size_t g) {
        // A new array has one holder, so Writable() copies nothing, and Unpack then writes every
        // cell of it.
        out[g] = SectionCells::New();
        return out[g].Writable();
      });
}

bool UnpackBlocks(std::span<const std::byte> packed, std::span<BlockData> out) {
  return Unpack(
      packed, out.size(),
      [&](std::size_t g, BlockData cell) {
        auto group = out.subspan(g * GROUP);
        std::fill_n(group.begin(), std::min<std::size_t>(group.size(), GROUP), cell);
      },
      [&](std::size_t g) { return out.data() + g * GROUP; });
}

bool UnpackBytes(std::span<const std::byte> packed, std::span<std::byte> out) {
  Reader reader(packed);
  Scheme scheme;
  if (!reader.Get(scheme)) return false;
  if (scheme == Scheme::Zstd) return Decompress(reader.Left(), out.data(), out.size());
  if (scheme != Scheme::Raw || reader.Left().size() != out.size()) return false;
  std::copy(reader.Left().begin(), reader.Left().end(), out.begin());
  return true;
}

}  // namespace Qel::Native
