// The stores in which older builds kept their columns: files of numbered sections, some of them once, others as a row
// of records. They are only read. Any thread, each with a handle of its own.
//
//   std::vector<uint8_t> buffer(STORE_BUFFER);
//   StoreXCfg store{.StorePtr = buffer};
//   if (OpenStore(store, &path) < 0) return;
//   while ((more = DecodeData(store, record, SECTION_ENTITIES)) >= 0) { ...; if (more == 0) break; }
//   CloseStore(store);
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <span>

namespace Qel::Quarvo {

inline constexpr size_t STORE_BUFFER = 131072;  // bytes; no store is larger

struct StoreXCfg {
  std::span<uint8_t> StorePtr;  // the caller's; holds the store while it is open
  int32_t StoreSize = 0;        // bytes of a store that lies there already; 0: it comes from a file
  std::array<int32_t, 31> DoNotTouch{};
};

// The sections with the records of a column. All other sections are there once.
inline constexpr int32_t SECTION_ITEMS = 5, SECTION_ENTITIES = 6, SECTION_TILES = 7;

// Results below 0 are failures: there is no such store, or it is damaged.
int OpenStore(StoreXCfg& store, const std::filesystem::path* file);
// Unpacks a section. One that is there once: returns the number of bytes written. Records: each call gives the next
// one, 1 when more follow, 0 for the last. Below 0 nothing was written. Records that do not fit into `destination` are
// passed over.
int DecodeData(StoreXCfg& store, std::span<uint8_t> destination, int32_t type);
void CloseStore(StoreXCfg& store);

// Blocks once had six bytes. Makes room for the last two of each, in an array that has it behind them.
void FormatBlockData2(std::span<uint8_t> blocks);
void CopyBuf(std::span<uint8_t> destination, std::span<const uint8_t> source);  // as much as fits

}  // namespace Qel::Quarvo
