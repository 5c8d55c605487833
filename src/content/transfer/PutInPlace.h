// Moves folders that were put together below "tmp" to their place. Any thread.
#pragma once

#include <filesystem>

#include "kitlo/Namespace.h"

namespace Qel::Quarvo {

// Moves a finished folder to `target`. An older folder there is exchanged with it in one step, so that no sudden end of
// the program loses both. Whatever is left in `folder` can be deleted. Throws FailedOperationException.
void PutInPlace(const std::filesystem::path& folder, const std::filesystem::path& target);

// Whether this device has so little room left that a transfer which has failed lacked it.
bool IsDiskFull();

}  // namespace Qel::Quarvo
