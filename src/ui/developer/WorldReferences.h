// Notes what the generator and the liquids have made, and compares a later world with the notes: so developers see what
// a change of the rules has changed. The notes are XML files in the folder "Tests" of the data folder, and differences
// go to the log. The dimension is the player's. Main thread. std::runtime_error: nothing was noted, or there are no
// notes.
#pragma once

#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class IWorld;
using KitloCore::Vector2i;

namespace GeneratorTester {  // for one column, given by its corner

void SaveChunk(IWorld& world, Vector2i chunkPos);
bool CheckChunk(IWorld& world, Vector2i chunkPos);  // true: all blocks are alike

}  // namespace GeneratorTester

namespace LiquidChecker {  // for the four columns around the origin

void SaveWaterBlocks(IWorld& world);
void SaveLavaBlocks(IWorld& world);
bool CheckWater(IWorld& world);  // true: every noted block is alike
bool CheckLava(IWorld& world);

}  // namespace LiquidChecker
}  // namespace Qel::Quarvo
