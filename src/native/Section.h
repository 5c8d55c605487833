// A column of the world is eight sections of 16 x 16 x 16 cells. Each section has two counted arrays, its cells and its
// light; whoever holds a reference reads them without a lock on any thread for as long as he likes. Only the owner of a
// column writes, and only into an array that nobody else holds (Writable() copies it first).
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "native/BlockData.h"

namespace Qel::Native {

inline constexpr int SECTION_SIZE = 16, SECTION_CELLS = 4096, SECTIONS = 8;
inline constexpr int COLUMN_WIDTH = 16, COLUMN_HEIGHT = 128, COLUMN_AREA = 256, COLUMN_CELLS = 32768;

constexpr int CellIndex(int x, int y, int z) { return y << 8 | x << 4 | z; }  // of a column; >> 12 is the section
constexpr int PlaneIndex(int x, int z) { return x << 4 | z; }
constexpr bool InColumn(int x, int y, int z) { return ((x | z) & ~15) == 0 && (y & ~127) == 0; }

namespace Detail {
struct ArrayHead {
  std::atomic<int32_t> Count;
  bool Uniform;  // every cell holds the same value; shared by all sections that do, never written
  std::atomic<ArrayHead*> Digest = nullptr;  // LightShade of these cells; dropped when they change
};
inline constexpr std::size_t HEAD_BYTES = 64, DIGEST_BYTES = 5 * 1024;
ArrayHead* TakeArray(std::size_t bytes);  // from a pool that keeps its memory; contents are left as they were
void ReturnArray(ArrayHead* array, std::size_t bytes) noexcept;
ArrayHead* UniformArray(uint64_t value, std::size_t valueBytes);  // adds a reference
void DropDigest(ArrayHead* array) noexcept;
}  // namespace Detail

template <class T>
class SectionArray {
 public:
  static constexpr std::size_t BYTES = sizeof(T) * SECTION_CELLS;

  SectionArray() = default;
  SectionArray(const SectionArray& other) : _head(other._head) {
    if (_head) _head->Count.fetch_add(1, std::memory_order_relaxed);
  }
  SectionArray(SectionArray&& other) noexcept : _head(std::exchange(other._head, nullptr)) {}
  SectionArray& operator=(SectionArray other) noexcept {
    std::swap(_head, other._head);
    return *this;
  }
  ~SectionArray() { Reset(); }

  static SectionArray New() { return SectionArray(Detail::TakeArray(BYTES)); }  // contents undefined
  static SectionArray Uniform(T value) {
    uint64_t bits = 0;
    __builtin_memcpy(&bits, &value, sizeof value);
    return SectionArray(Detail::UniformArray(bits, sizeof value));
  }

  explicit operator bool() const { return _head; }
  bool IsUniform() const { return _head->Uniform; }
  bool Same(const SectionArray& other) const { return _head == other._head; }  // the very same memory
  const T* Data() const {
    return reinterpret_cast<const T*>(reinterpret_cast<const std::byte*>(_head) + Detail::HEAD_BYTES);
  }
  const T& operator[](int cell) const { return Data()[cell]; }

  // The array to write into; copied first when it is shared. Pointers from Data() are void afterwards.
  T* Writable() {
    if (_head->Uniform || _head->Count.load(std::memory_order_acquire) != 1) {
      SectionArray copy = New();
      __builtin_memcpy(copy.Raw(), Data(), BYTES);
      *this = std::move(copy);
    } else if (_head->Digest.load(std::memory_order_relaxed)) {
      Detail::DropDigest(_head);
    }
    return Raw();
  }

  void Reset() {
    if (!_head) return;
    if (_head->Count.fetch_sub(1, std::memory_order_acq_rel) == 1) Detail::ReturnArray(_head, BYTES);
    _head = nullptr;
  }

  Detail::ArrayHead* Head() const { return _head; }

 private:
  explicit SectionArray(Detail::ArrayHead* head) : _head(head) {}
  T* Raw() { return const_cast<T*>(Data()); }

  Detail::ArrayHead* _head = nullptr;
};

using SectionCells = SectionArray<BlockData>;
using SectionLight = SectionArray<LightData>;

// A snapshot of one column: sixteen counted pointers. Copying it costs no more than that.
struct ColumnSections {
  std::array<SectionCells, SECTIONS> Cells;
  std::array<SectionLight, SECTIONS> Light;

  bool HasCells() const { return bool(Cells[0]); }
  bool HasLight() const { return bool(Light[0]); }
  BlockData Cell(int index) const { return Cells[index >> 12][index & 4095]; }
  LightData LightAt(int index) const { return Light[index >> 12][index & 4095]; }
};

// A column among its eight neighbours: At(dx, dz) with -1..1. Missing columns are null.
struct ColumnNeighbourhood {
  std::array<const ColumnSections*, 9> Columns{};
  const ColumnSections* At(int dx, int dz) const { return Columns[(dz + 1) * 3 + dx + 1]; }
  const ColumnSections*& At(int dx, int dz) { return Columns[(dz + 1) * 3 + dx + 1]; }
  const ColumnSections& Centre() const { return *Columns[4]; }
};

}  // namespace Qel::Native
