// Which block lies under a point of the screen, as the player's own hand would reach it. Main thread.
//
// Screen points are pixels. In third person his eyes must see what the camera sees.
#pragma once

#include <array>
#include <optional>

#include "engine/base/Geometry.h"
#include "engine/base/Vec.h"
#include "entities/EntityRays.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class BaseBuildController {
 public:
  enum class AabbRaycastResultGetterType {
    Nearest,
    NearestCollider,
    NearestNonLiquid,
    NearestSourceLiquid,
    NearestDecor  // no collider, and no portal
  };

  // What the player aims at with one ray of one frame. Each part is found when somebody first asks for it.
  class Aim {
   public:
    Engine::Ray Ray;                          // from the camera
    float Distance = 0;                       // to which he reaches, from there
    std::optional<EntityRays::Hit> Creature;  // PlayerActions finds it

   private:
    friend BaseBuildController;
    uint64_t _frame = 0;
    uint32_t _version = 0;  // of the world
    std::array<std::optional<AABBRaycastResult>, 10> _blocks;
  };

  BaseBuildController(IClientPlayerController& player, IServiceLocator& container)
      : Player(player), _container(container) {}
  BaseBuildController(const BaseBuildController&) = delete;
  virtual ~BaseBuildController() = default;

  // The same record for all who ask with this ray in this frame, until a block changes.
  Aim& AimAt(Engine::Vec2 screen) const;

  // `checkBackTap`: nothing that lies behind him, in third person.
  AABBRaycastResult GetNearest(Engine::Vec2 screen, AabbRaycastResultGetterType mode, bool checkBackTap) const;
  AABBRaycastResult GetNearest(Engine::Vec2 screen, bool checkBackTap) const {
    return GetNearest(screen, AabbRaycastResultGetterType::Nearest, checkBackTap);
  }
  AABBRaycastResult GetNearestCollider(Engine::Vec2 screen, bool checkBackTap) const {
    return GetNearest(screen, AabbRaycastResultGetterType::NearestCollider, checkBackTap);
  }
  AABBRaycastResult GetNearestNonLiquid(Engine::Vec2 screen, bool checkBackTap) const {
    return GetNearest(screen, AabbRaycastResultGetterType::NearestNonLiquid, checkBackTap);
  }
  AABBRaycastResult GetNearestSourceLiquid(Engine::Vec2 screen, bool checkBackTap) const {
    return GetNearest(screen, AabbRaycastResultGetterType::NearestSourceLiquid, checkBackTap);
  }
  AABBRaycastResult GetNearestDecor(Engine::Vec2 screen, bool checkBackTap) const {
    return GetNearest(screen, AabbRaycastResultGetterType::NearestDecor, checkBackTap);
  }
  AABBRaycastResult GetNearest(const Engine::Ray& ray, float distance, AabbRaycastResultGetterType mode) const;

  Engine::Ray GetCameraRay(Engine::Vec2 screen) const;
  float GetDigDistance() const;  // from the camera, blocks
  static bool CanDig(Engine::Vec3 point, IClientPlayerController& player, bool checkDistance);
  bool IsBack(const AABBRaycastResult& hit) const;

 protected:
  IClientPlayerController& Player;
  IServiceLocator& _container;

 private:
  bool IsFirstPerson() const;
  AABBRaycastResult GetNearestBlock(const Engine::Ray& ray, float distance, AabbRaycastResultGetterType mode) const;
  AABBRaycastResult Find(const Aim& aim, AabbRaycastResultGetterType mode, bool checkBackTap) const;

  mutable Aim _aim;
};

}  // namespace Qel::Quarvo
