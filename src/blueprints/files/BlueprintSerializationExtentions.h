// Reads and writes the file of a building plan: ".bp2" in a folder whose name is the plan's id. Any thread.
//
// Damaged or hostile files are refused. A new file replaces the old one only when it is complete.
#pragma once

#include <filesystem>
#include <span>
#include <stdexcept>
#include <string>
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

  static const BpSerializationResult Failed;
  std::string ToString() const;  // for logs
};
inline const BpSerializationResult BpSerializationResult::Failed{};

struct BpDeserializationResult {
  bool Success = false;
  bool Legacy = false;         // the file has an older format: it should be written anew
  std::filesystem::path Path;  // the folder

  static const BpDeserializationResult Failed;
  std::string ToString() const;  // for logs
};
inline const BpDeserializationResult BpDeserializationResult::Failed{};

struct RawSerializationData {
  std::vector<uint8_t> ByteArray;  // the file of a plan
};

namespace BlueprintSerializationExtentions {

inline constexpr int Version = 3;

std::vector<uint8_t> ToBytes(const Blueprint& plan);
// Reads a file and returns its version. Throws BlueprintSerializeException; the plan cannot be used then.
int FromBytes(std::span<const uint8_t> file, Blueprint& plan);

void CheckSize(Vector3i size);  // throws if no plan can have this size
// Replaces blocks that no plan may bring into a world with air: ghosts, unknown kinds, parts of portals, furniture of
// another world.
void Clean(std::vector<BlockData>& blocks);

// Writes a plan into the folder of its id, or into the folder `name`. `caching`: among the downloaded plans.
BpSerializationResult Serialize(const Blueprint& plan, bool caching);
BpSerializationResult Serialize(const Blueprint& plan, std::string_view name, bool caching);
BpSerializationResult SerializeInternal(const Blueprint& plan, const std::filesystem::path& file);
// Reads a plan from a file or from its folder; with `useName` from the folder of that name. A damaged file throws
// BlueprintSerializeException, and the plan cannot be used then.
BpDeserializationResult Deserialize(Blueprint& plan, const std::filesystem::path& pathOrName, bool useName,
                                    bool caching);
Blueprint Clone(const Blueprint& plan);            // by way of its file, but in memory
bool Delete(const Blueprint& plan, bool caching);  // the whole folder, with its pictures

}  // namespace BlueprintSerializationExtentions
}  // namespace Qel::Quarvo
