// Which block lies under a point of the screen, as the player's own hand would reach it. Main thread.
//
// Screen points are pixels. In third person his eyes must see what the camera sees.
#pragma once

#include "engine/base/Geometry.h"
#include "engine/base/Vec.h"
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

  BaseBuildController(IClientPlayerController& player, IServiceLocator& container)
      : Player(player), _container(container) {}
  BaseBuildController(const BaseBuildController&) = delete;
  virtual ~BaseBuildController() = default;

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
};

}  // namespace Qel::Quarvo
