// Makes new land as a column for the world.
#pragma once

#include <memory>
#include <vector>

#include "kitlo/math/Chunk2i.h"

namespace Qel::Native {
struct GeneratedColumn;
struct SpawnCollectorElem;
class Terrain;
}  // namespace Qel::Native

namespace Qel::Quarvo {

class IColumnRecords;
struct NewColumn;

NewColumn MakeNewLand(const Native::Terrain& land, const Chunk2i& corner);  // any thread

// The contents of new land: chests with their loot, dispensers with ammunition, witches at their huts. It is made when
// the column is installed, and saved with it like anything that a player has left there.
std::unique_ptr<IColumnRecords> MakePopulation(const Native::GeneratedColumn& land);

}  // namespace Qel::Quarvo
