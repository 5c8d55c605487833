// Brings shared worlds onto this device and enters them: from the catalogue, or as a copy of one that is here already.
// A failure is told to the player, leaves him in the menu and takes away only what was made. Main thread.
#pragma once

#include <optional>

#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {

class IServiceLocator;

namespace WorldDownloads {

// Downloads and enters a world. `outdated`: the older copy of a map, which is deleted when the new one is there.
void DownloadData(IServiceLocator& container, const GameData& shown, GameMode mode, std::optional<int> outdated = {});
// Enters a copy of the saved world `local`, to play alone. When that fails, `shown` is downloaded.
void CopySingleplayerWorld(IServiceLocator& container, const GameData& local, const GameData& shown);

}  // namespace WorldDownloads
}  // namespace Qel::Quarvo
