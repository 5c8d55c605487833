// Rays against the boxes of entities. Directions have length 1. Main thread.
#pragma once

#include <span>

#include "engine/base/Geometry.h"

namespace Qel::Quarvo {

class Entity;
class EntityEnumerator;
class LivingCreature;

namespace EntityRays {

struct Hit {
  Quarvo::Entity* Entity = nullptr;  // null: nothing within reach
  float Distance = 0;                // the whole reach when nothing was hit
  Engine::Vec3 Point{0};
};

// Of several entities at the same distance the last one is hit.
Hit AabbEntityRaycast(const Engine::Ray& ray, float reach, EntityEnumerator& entities, bool onlyHead = false);
Hit AabbEntityRaycast(const Engine::Ray& ray, float reach, std::span<Entity* const> entities, bool onlyHead = false);
LivingCreature* AabbEntityRaycast(const Engine::Ray& ray, float reach, std::span<LivingCreature* const> creatures);
// The nearest one inside a cone; `angle`: the height of the view in degrees, `aspect`: its width by its height.
Hit AabbEntityRaycastWithAngle(const Engine::Ray& ray, float reach, float angle, float aspect,
                               EntityEnumerator& entities);
Hit AabbEntityRaycastWithAngle(const Engine::Ray& ray, float reach, float angle, float aspect,
                               std::span<Entity* const> entities);

}  // namespace EntityRays
}  // namespace Qel::Quarvo
