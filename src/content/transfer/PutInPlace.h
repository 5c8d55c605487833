// The last step of whatever is put together below "tmp". Any thread.
#pragma once

#include <filesystem>

#include "kitlo/Namespace.h"

namespace Qel::Quarvo {

// Moves a finished folder to where it belongs. What stood there changes places with it in one moment, so that no sudden
// end of the program loses both. Whatever is left in `folder` is rubbish. Throws FailedOperationException.
void PutInPlace(const std::filesystem::path& folder, const std::filesystem::path& target);

}  // namespace Qel::Quarvo
