// What holds how much of the game's memory, as a text: each row counts what lives of one kind, and adds its bytes as
// far as sizes of classes and capacities tell them. Two reports, one before and one after, show what has grown.
// Main thread; takes some milliseconds.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace Qel::Quarvo {

class IServiceLocator;

namespace VantorHeapDump {

inline constexpr int64_t TYPETOTAL_MIN_SIZE_TO_PRINT = 1024;  // bytes; smaller ones are in the sum alone
inline constexpr int64_t TYPE_MIN_SIZE_TO_PRINT = 32000;      // likewise, in the report by services
inline constexpr int64_t CHILD_MIN_SIZE = 8192;               // likewise, below their owner

struct TypeStats {
  std::string Type, Owner;  // Owner: the service that keeps them
  int64_t Count = 0, TotalSize = 0;
};
std::vector<TypeStats> CountTypes(IServiceLocator& container);  // the largest first

std::string Report(IServiceLocator& container, bool includeHierarchies);  // and what the allocator has given out beyond

// Into the folder "_dumps" of the data folder, each under a new number; the file, or nothing when it failed. With
// `useHttpTransfer` the report goes to the receiver that online.json names instead.
std::filesystem::path Dump(IServiceLocator& container, bool includeHierarchies, bool useHttpTransfer);
std::filesystem::path CreateHierarchies(IServiceLocator& container);  // by service

}  // namespace VantorHeapDump
}  // namespace Qel::Quarvo
