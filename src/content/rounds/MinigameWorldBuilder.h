// Makes a map for rounds out of the folder of a saved world: its creatures and dropped items are removed, and the
// traders, distributors and eggs or beds of its records are added. Works on that folder alone. Any thread; throws
// std::runtime_error.
#pragma once

#include <filesystem>

#include "shell/records/WorldData.h"

namespace Qel::Quarvo {

class IServiceLocator;

namespace MinigameWorldBuilder {

inline constexpr int WorldHeight = 55;  // height of the ground in the template

void FillInWorld(const std::filesystem::path& folder, const WorldData& records);

// Makes the template for new maps, islands for four teams: columns and records. The caller writes the world file.
void Create(const std::filesystem::path& folder, WorldData& records);

// Saves the loaded world in its own folder, without its players; with `final` as a finished map. Main thread.
void Save(IServiceLocator& container, bool final, MultiplayerType multiplayerType);

}  // namespace MinigameWorldBuilder
}  // namespace Qel::Quarvo
