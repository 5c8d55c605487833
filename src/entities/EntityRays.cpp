/*
 * Finds the nearest entity along a ray, or inside a cone around it, in one pass over the
 * candidates. The public functions only choose between two templates, NearestBox and
 * NearestInView, which walk an enumerator or a span through Visit and keep the best hit so far.
 * Nothing is stored between calls.
 */
#include "entities/EntityRays.h"

#include "engine/base/Maths.h"
#include "entities/EntityEnumerator.h"
#include "entities/LivingCreature.h"

namespace Qel::Quarvo::EntityRays {

namespace {

void Visit(EntityEnumerator& entities, const auto& look) {
  while (entities.MoveNext()) look(*entities.Current());
}
template <class T>
void Visit(std::span<T* const> entities, const auto& look) {
  for (T* entity : entities)
    if (entity) look(*entity);
}

// The reach is the first distance to beat, so one comparison handles both the limit and the
// nearest: with a reach of 5, boxes at 4, 6 and 3 leave the one at 3.
Hit NearestBox(const Engine::Ray& ray, float reach, auto&& entities, bool onlyHead) {
  Hit nearest{.Distance = reach};
  Visit(entities, [&](Entity& entity) {
    const std::optional<float> distance = onlyHead ? entity.RealBoundBoxHead().Hit(ray) : entity.MeetLook(ray);
    if (distance && *distance <= nearest.Distance) nearest = {&entity, *distance, ray.At(*distance)};
  });
  return nearest;
}

Hit NearestInView(const Engine::Ray& ray, float reach, float angle, float aspect, auto&& entities) {
  Hit nearest{.Distance = reach};
  // At an angle of 60 and an aspect of 2 this gives 66 degrees, a tenth more than half of 120.
  const float widest = 0.55f * angle * aspect;  // degrees to each side
  Visit(entities, [&](Entity& entity) {
    const Engine::Vec3 way = entity.Position() - ray.Origin;
    const float distance = Engine::Length(way);
    if (distance <= nearest.Distance && Engine::AngleBetween(way, ray.Direction) <= widest)
      nearest = {&entity, distance, entity.Position()};
  });
  return nearest;
}

}  // namespace

Hit AabbEntityRaycast(const Engine::Ray& ray, float reach, EntityEnumerator& entities, bool onlyHead) {
  return NearestBox(ray, reach, entities, onlyHead);
}
Hit AabbEntityRaycast(const Engine::Ray& ray, float reach, std::span<Entity* const> entities, bool onlyHead) {
  return NearestBox(ray, reach, entities, onlyHead);
}
LivingCreature* AabbEntityRaycast(const Engine::Ray& ray, float reach, std::span<LivingCreature* const> creatures) {
  // The span holds only living creatures, so the cast back is right; a miss stays null.
  return static_cast<LivingCreature*>(NearestBox(ray, reach, creatures, false).Entity);
}

Hit AabbEntityRaycastWithAngle(const Engine::Ray& ray, float reach, float angle, float aspect,
                               EntityEnumerator& entities) {
  return NearestInView(ray, reach, angle, aspect, entities);
}
Hit AabbEntityRaycastWithAngle(const Engine::Ray& ray, float reach, float angle, float aspect,
                               std::span<Entity* const> entities) {
  return NearestInView(ray, reach, angle, aspect, entities);
}

}  // namespace Qel::Quarvo::EntityRays
