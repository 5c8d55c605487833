// Which block a position means, boxes and discs of places. Pure, but for one; any thread.
#pragma once

#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;

Vector3i WorldToMapPos(Engine::Vec3 position);           // the block whose centre is nearest
Vector3i GetPlayerWorldPosition(Engine::Vec3 position);  // height rounds down
constexpr Chunk2i Add(Chunk2i chunkPos, Vector2i val) { return {chunkPos.Pos + val, chunkPos.Dimension}; }

// All blocks of a box: x outermost, z innermost. Sizes whose half rounds up (3, 7) reach one block further to the
// negative side.
std::vector<Vector3i> GetBox(Vector3i center, Vector3i size);
std::vector<Vector2i> CirclePointsEnumerator(int diameter);  // offsets in blocks of the columns in a disc

// Whether a block that is `top` high would touch a player who stands there, and reaches `radius` to each side. Cells
// beside him are free even if he does not stand in the middle of his own.
bool IsBuildingOnPlayer(Engine::Vec3 playerPosition, Vector3i buildPosition, float top = 1, float radius = 0.3f);
// Whether a block that is `top` high would touch any player but that one. False in all games but those shared from
// device to device. Main thread.
bool IsBuildingOnPlayer(const IServiceLocator& container, Vector3i buildPosition, float top = 1,
                        const INetworkPlayer* but = nullptr);

}  // namespace Qel::Quarvo
