/*
 * Opens a store in the caller's buffer and unpacks one section of it per call. OpenStore fills the
 * buffer, or takes what lies there, and walks the sections once to see that they can be read to
 * the end. DecodeData starts again from the first section each time, and the counters in
 * DoNotTouch tell it how many records of a row are behind it. So OpenStore comes first, and the
 * buffer must stay unchanged until CloseStore.
 */
#include "persistence/legacy/Store.h"

#include <algorithm>
#include <cstring>

#include "engine/platform/Files.h"
#include "kitlo/bytes/ByteReader.h"
#include "native/Packer.h"

namespace Qel::Quarvo {

namespace {

constexpr int FAILURE = -1;
constexpr int32_t MARK = 0x51524353;  // "QRCS"
constexpr uint8_t VERSION = 1;
// Type, unpacked size and packed length, 4 bytes each: the least that a section takes.
constexpr size_t SECTION_HEAD = 12;  // bytes

struct Section {
  int32_t Type, Size;  // bytes, unpacked
  std::span<const uint8_t> Packed;
};

class Sections {
 public:
  explicit Sections(const StoreXCfg& store) {
    if (store.StoreSize < 0 || size_t(store.StoreSize) > store.StorePtr.size()) throw RecordError("there is no store");
    _in = ByteReader(store.StorePtr.first(size_t(store.StoreSize)));
    if (_in.Read<int32_t>() != MARK || _in.Read<uint8_t>() != VERSION) throw RecordError("this is no store");
    _left = _in.ReadCount(SECTION_HEAD);
  }

  bool Next(Section& section) {
    if (_left == 0) return false;
    --_left;
    _in(section.Type, section.Size);
    if (section.Size < 0) throw RecordError("a section has no size");
    section.Packed = _in.ReadBytes(_in.ReadCount(1));
    return true;
  }

 private:
  ByteReader _in;
  size_t _left;
};

bool IsRow(int32_t type) { return type >= SECTION_ITEMS && type <= SECTION_TILES; }

bool Unpack(const Section& section, std::span<uint8_t> destination) {
  return Native::UnpackBytes(std::as_bytes(section.Packed),
                             std::as_writable_bytes(destination.first(size_t(section.Size))));
}

}  // namespace

int OpenStore(StoreXCfg& store, const std::filesystem::path* file) {
  store.DoNotTouch.fill(0);
  if (file) {
    const std::optional<Engine::Bytes> bytes = Engine::Files::Read(*file);
    if (!bytes || bytes->size() > store.StorePtr.size()) return FAILURE;
    if (!bytes->empty()) std::memcpy(store.StorePtr.data(), bytes->data(), bytes->size());
    store.StoreSize = int32_t(bytes->size());
  }
  try {
    Section section;
    for (Sections all(store); all.Next(section);) {
    }
    return 0;
  } catch (const RecordError&) {
    // With a size of 0, a later DecodeData finds no mark and fails too.
    store.StoreSize = 0;
    return FAILURE;
  }
}

int DecodeData(StoreXCfg& store, std::span<uint8_t> destination, int32_t type) {
  try {
    int32_t nothing = 0;
    // Sections outside the rows count in a local variable, so they can be decoded again and again.
    int32_t& given = IsRow(type) ? store.DoNotTouch[size_t(type - SECTION_ITEMS)] : nothing;  // records decoded so far
    int32_t number = 0;
    int result = FAILURE;
    Section section;
    for (Sections all(store); all.Next(section);) {
      // With three records and given = 1, the first is passed over, the second is unpacked, and
      // meeting the third returns 1. The next call unpacks the third, meets no other and returns
      // 0.
      if (section.Type != type || number++ < given) continue;
      if (result >= 0) return 1;
      // Counted before the attempt, so that a record that does not fit is not tried again.
      given = number;
      if (size_t(section.Size) > destination.size() || !Unpack(section, destination)) continue;
      if (!IsRow(type)) return section.Size;
      result = 0;
    }
    return result;
  } catch (const RecordError&) {
    return FAILURE;
  }
}

void CloseStore(StoreXCfg& store) {
  store.StoreSize = 0;
  store.DoNotTouch.fill(0);
}

void FormatBlockData2(std::span<uint8_t> blocks) {
  constexpr size_t OLD = 6, NOW = 8;
  // From the last block down, because the array is its own source: block 3 moves from byte 18 to
  // 24, while block 2 still waits at 12 to 17. Going up would overwrite blocks not yet moved.
  for (size_t i = blocks.size() / NOW; i-- > 0;) {
    std::memmove(&blocks[i * NOW], &blocks[i * OLD], OLD);
    std::memset(&blocks[i * NOW + OLD], 0, NOW - OLD);
  }
}

void CopyBuf(std::span<uint8_t> destination, std::span<const uint8_t> source) {
  std::ranges::copy(source.first(std::min(source.size(), destination.size())), destination.begin());
}

}  // namespace Qel::Quarvo
