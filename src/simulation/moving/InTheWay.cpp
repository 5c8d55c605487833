/*
 * Finds bodies by the overlap of their boxes with the cell, not by the cell of their position, so
 * a tall body is met at its head as well. Candidates are the entities of the cell's column and the
 * local player, who is added separately. The pointers are borrowed.
 */
#include "simulation/moving/InTheWay.h"

#include "entities/Entity.h"
#include "entities/movement/MovementController.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "shell/IServiceLocator.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

std::vector<Entity*> GetInTheWay(const IServiceLocator& container, DimensionType dimension, Vector3i cell) {
  using Engine::Vec3;
  const Engine::Bounds box = Engine::Bounds::Around(ToV3(cell), Vec3(1));
  std::vector<Entity*> met;
  const auto add = [&](Entity* body) {
    const Vec3 size = body->BoundBox().Size();
    // Half the height, converted by ToCentred, lifts Position to the middle that Around expects.
    const Vec3 middle = body->Position() + Vec3(0, ToCentred(size.y / 2), 0);
    if (Engine::Bounds::Around(middle, size).Overlaps(box)) met.push_back(body);
  };
  if (const Chunk* chunk = container.World()->GetChunk(dimension, cell))
    for (Entity* entity : chunk->Entities) add(entity);
  if (PlayerMob* player = LocalBody(container); player && dimension == container.World()->CurrentDimension())
    add(player);
  return met;
}

}  // namespace Qel::Quarvo
