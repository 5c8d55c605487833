// Pictures in the format TGA: not compressed, 24 or 32 bits a pixel, rows from the bottom. Any thread.
#pragma once

#include <cstddef>
#include <filesystem>
#include <span>

#include "engine/assets/Bitmap.h"

namespace Qel::Quarvo::TGALoader {

// Throws std::runtime_error when the picture has another depth or ends early, or the file can't be read.
Engine::Bitmap LoadTGA(std::span<const std::byte> file);
Engine::Bitmap LoadTGA(const std::filesystem::path& file);

}  // namespace Qel::Quarvo::TGALoader
