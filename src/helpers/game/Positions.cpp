/*
 * Rounds positions to blocks, lists the places in boxes and discs, and tests whether a new block
 * would touch a player. The test over a world's players applies the one for a single position to
 * each of them.
 */
#include "helpers/game/Positions.h"

#include <algorithm>
#include <cmath>

#include "core/DebugQel.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

// Halves go up, also below zero: 2.5 gives 3 and -0.5 gives 0.
Vector3i WorldToMapPos(Engine::Vec3 position) {
  return {Engine::FloorToInt(position.x + 0.5f), Engine::FloorToInt(position.y + 0.5f),
          Engine::FloorToInt(position.z + 0.5f)};
}

Vector3i GetPlayerWorldPosition(Engine::Vec3 position) {
  return {Engine::RoundToInt(position.x), Engine::FloorToInt(position.y), Engine::RoundToInt(position.z)};
}

std::vector<Vector3i> GetBox(Vector3i center, Vector3i size) {
  std::vector<Vector3i> places;
  Vector3i corner = center - size * 0.5f;
  for (int x = 0; x < size.x; x++)
    for (int y = 0; y < size.y; y++)
      for (int z = 0; z < size.z; z++) places.push_back(corner + Vector3i(x, y, z));
  return places;
}

// Comparing four times the square keeps odd diameters exact in integers: for 3 the corner counts
// as 8 <= 9 and is in, for 2 it is 8 > 4 and out.
std::vector<Vector2i> CirclePointsEnumerator(int diameter) {
  std::vector<Vector2i> places;
  int radius = diameter / 2;
  for (int x = -radius; x <= radius; x++)
    for (int z = -radius; z <= radius; z++)
      if (4 * (x * x + z * z) <= diameter * diameter) places.emplace_back(16 * x, 16 * z);
  return places;
}

// Two cells are tested at a whole height and three between: at 5.5 these are 5, 6 and 7. The last
// condition frees a low block under the feet: in cell 5 with top 0.5 it ends at 5.5, which is not
// above them.
bool IsBuildingOnPlayer(Engine::Vec3 p, Vector3i b, float top, float radius) {
  const auto touches = [radius](float at, int cell) { return std::abs(at - float(cell)) < 0.5f + radius; };
  const int feet = Engine::FloorToInt(p.y), above = Engine::CeilToInt(p.y);
  return touches(p.x, b.x) && touches(p.z, b.z) && (b.y == feet || b.y == above || b.y == above + 1) &&
         float(b.y) + top > p.y;
}

bool IsBuildingOnPlayer(const IServiceLocator& container, Vector3i build, float top, const INetworkPlayer* but) {
  if (!RulesOf(container).PlayersStandInTheWay || !container.Network()) return false;
  return std::ranges::any_of(container.Network()->PlayerManager().GetPlayers(), [&](const INetworkPlayer* player) {
    if (!player) Core::DebugQel::LogError("Network player null");
    return player && player != but && IsBuildingOnPlayer(player->TrPosition(), build, top);
  });
}

}  // namespace Qel::Quarvo
