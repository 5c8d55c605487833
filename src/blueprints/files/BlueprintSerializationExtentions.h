// The file of a building plan: ".bp2" in a folder of its own, which bears the plan's id. Any thread.
//
// Nothing in a file is trusted. Whoever writes replaces the last good file only when the new one is complete.
#pragma once

#include <filesystem>
#include <span>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "blueprints/model/Blueprint.h"

namespace Qel::Quarvo {

class BlueprintSerializeException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

struct BpSerializationResult {
  bool Success = false;
  std::filesystem::path Path;  // the folder
};

namespace BlueprintSerializationExtentions {

inline constexpr int Version = 3;

std::vector<uint8_t> ToBytes(const Blueprint& plan);
// Gives the version that the file was written in. Throws BlueprintSerializeException; the plan is then no use.
int FromBytes(std::span<const uint8_t> file, Blueprint& plan);

void CheckSize(Vector3i size);  // throws unless a plan can have it
// What no plan may bring into a world becomes air: ghosts, unknown kinds, parts of portals, furniture of another world.
void Clean(std::vector<BlockData>& blocks);

// Into the folder of its id, or into another one. `caching`: among those that were downloaded.
BpSerializationResult Serialize(const Blueprint& plan, bool caching);
BpSerializationResult Serialize(const Blueprint& plan, std::string_view name, bool caching);
bool Delete(const Blueprint& plan, bool caching);  // with its pictures

}  // namespace BlueprintSerializationExtentions
}  // namespace Qel::Quarvo
