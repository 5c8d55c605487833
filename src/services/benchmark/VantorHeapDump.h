// A text report of the game's memory: each row counts the objects of one kind and adds their bytes, as far as sizes of
// classes and capacities tell them. Comparing two reports shows what has grown. Main thread; takes some milliseconds.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace Qel::Quarvo {

class IServiceLocator;

namespace VantorHeapDump {

inline constexpr int64_t TYPETOTAL_MIN_SIZE_TO_PRINT = 1024;  // bytes; smaller types only count in the sum
inline constexpr int64_t TYPE_MIN_SIZE_TO_PRINT = 32000;      // bytes; the report by services leaves out smaller types
inline constexpr int64_t ROOT_MIN_SIZE = 30128;               // of a service that gets a file of its own
inline constexpr int64_t CHILD_MIN_SIZE = 8192;               // bytes; smaller types are left out below their service

struct TypeStats {
  std::string Type, Owner;  // Owner: the service that keeps the objects
  int64_t Count = 0, TotalSize = 0;
};
std::vector<TypeStats> CountTypes(IServiceLocator& container);  // the largest first

std::string Report(IServiceLocator& container, bool includeHierarchies);  // ends with what else the allocator gave out

// Writes the report into a new file of the folder "_dumps" in the data folder, and returns its path; empty: it failed.
// With `useHttpTransfer` the report goes to the receiver that online.json names instead.
std::filesystem::path Dump(IServiceLocator& container, bool includeHierarchies, bool useHttpTransfer);
// Writes a report that is ordered by services, and a folder beside it with a file for each large one.
std::filesystem::path CreateHierarchies(IServiceLocator& container);

}  // namespace VantorHeapDump
}  // namespace Qel::Quarvo
