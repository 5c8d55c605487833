/*
 * Both paths are built from macros, so they are fixed at compile time.
 */
#include "tests/support/Folders.h"

namespace Qel::Testing {

std::filesystem::path TestsFolder() { return std::filesystem::path(QUARVO_SOURCE_DIR) / "tests"; }
std::filesystem::path AssetsFolder() { return QUARVO_ASSET_DIR; }

}  // namespace Qel::Testing
