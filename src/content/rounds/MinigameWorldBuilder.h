// Makes a map for rounds out of the folder of a saved world: its creatures and lying things go, and what the records
// name comes. Works on that folder alone. Any thread; throws std::runtime_error.
#pragma once

#include <filesystem>

#include "shell/records/WorldData.h"

namespace Qel::Quarvo {

class IServiceLocator;

namespace MinigameWorldBuilder {

inline constexpr int WorldHeight = 55;  // on which everything stands in the template

void FillInWorld(const std::filesystem::path& folder, const WorldData& records);

// Islands for four teams, to begin a new map with: columns and records. The world file is up to the caller.
void Create(const std::filesystem::path& folder, WorldData& records);

// The loaded world as such a map, where it stands. Main thread.
void Save(IServiceLocator& container, bool final, MultiplayerType multiplayerType);

}  // namespace MinigameWorldBuilder
}  // namespace Qel::Quarvo
