// Where the file of a column lies. Any thread.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo::ChunkPathExtensions {

inline constexpr const char* EXTENSION = ".scs";

std::string GetFileName(const Chunk2i& place, const char* extension = EXTENSION);  // "cn.-16.32.scs"; std::invalid_argument
std::optional<Chunk2i> GetPlace(const std::string& fileName, const char* extension = EXTENSION);
std::filesystem::path GetChunkPath(const Chunk2i& place);  // in the world being played

}  // namespace Qel::Quarvo::ChunkPathExtensions
