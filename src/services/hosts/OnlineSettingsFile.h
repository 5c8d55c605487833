// Reads "online.json". A damaged file gives one error line and counts as empty. Main thread.
#pragma once

#include <filesystem>

#include "shell/records/OnlineSettings.h"

namespace Qel::Quarvo {

OnlineSettings ReadOnlineSettings(const std::filesystem::path& file);

}  // namespace Qel::Quarvo
