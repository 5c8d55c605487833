// Notes what the generator and the liquids have made, and compares a later world with the notes: so developers see what
// a change of the rules has changed. The notes are XML files in the given folder, else in "Tests" in the data folder,
// and differences go to the log. The dimension is the player's. Main thread. std::runtime_error: nothing was noted, or
// there are no notes.
#pragma once

#include <filesystem>

#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class IWorld;
using KitloCore::Vector2i;

namespace GeneratorTester {  // for one column, given by its corner

void SaveChunk(IWorld& world, Vector2i chunkPos, const std::filesystem::path& folder = {});
// True: all blocks are alike.
bool CheckChunk(IWorld& world, Vector2i chunkPos, const std::filesystem::path& folder = {});

}  // namespace GeneratorTester

namespace LiquidChecker {  // for the four columns around the origin

void SaveWaterBlocks(IWorld& world, const std::filesystem::path& folder = {});
void SaveLavaBlocks(IWorld& world, const std::filesystem::path& folder = {});
bool CheckWater(IWorld& world, const std::filesystem::path& folder = {});  // true: all blocks are as recorded
bool CheckLava(IWorld& world, const std::filesystem::path& folder = {});

}  // namespace LiquidChecker
}  // namespace Qel::Quarvo
