#include "entities/EntityRays.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Maths.h"
#include "entities/Entity.h"
#include "entities/EntityEnumerator.h"

namespace Qel::Quarvo::EntityRays {

namespace {

void Test(const Engine::Ray& ray, Entity& entity, bool onlyHead, Hit& nearest) {
  const Engine::Bounds box = onlyHead ? entity.RealBoundBoxHead() : entity.RealBoundBox();
  const std::optional<float> distance = box.Hit(ray);
  if (!distance || *distance > nearest.Distance) return;
  nearest = {&entity, *distance, ray.Origin + ray.Direction * *distance};
}

}  // namespace

Hit AabbEntityRaycast(const Engine::Ray& ray, float reach, EntityEnumerator& entities, bool onlyHead) {
  Hit nearest{.Distance = reach};
  while (entities.MoveNext()) Test(ray, *entities.Current(), onlyHead, nearest);
  return nearest;
}

Hit AabbEntityRaycast(const Engine::Ray& ray, float reach, std::span<Entity* const> entities, bool onlyHead) {
  Hit nearest{.Distance = reach};
  for (Entity* entity : entities)
    if (entity) Test(ray, *entity, onlyHead, nearest);
  return nearest;
}

Hit AabbEntityRaycastWithAngle(const Engine::Ray& ray, float reach, float angle, float aspect,
                               EntityEnumerator& entities) {
  Hit nearest{.Distance = reach};
  const float widest = 0.55f * angle * aspect;  // degrees to each side
  while (entities.MoveNext()) {
    const Engine::Vec3 way = entities.Current()->Position() - ray.Origin;
    const float distance = Engine::Length(way);
    if (distance > nearest.Distance) continue;
    const float cosine = distance > 0 ? glm::dot(way, ray.Direction) / distance : 1;
    if (std::acos(std::clamp(cosine, -1.0f, 1.0f)) * Engine::RADIANS_TO_DEGREES > widest) continue;
    nearest = {entities.Current(), distance, entities.Current()->Position()};
  }
  return nearest;
}

}  // namespace Qel::Quarvo::EntityRays
