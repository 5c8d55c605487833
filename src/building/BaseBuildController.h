// Finds the block under a point of the screen that is within the player's reach. Base class of BuildManager and
// SpecialBuildManager. Main thread.
//
// Points of the screen are in pixels. In third person the player only reaches what no wall hides from his own eyes.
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
    NearestDecor,  // no collider, and no portal
    NearestDrawn,  // a collider; of open doors only the leaf, since the box at which one aims is twice as thick
    NearestLeaf,   // the same without open gates and trapdoors
    NearestWall,   // a collider that stops bodies: no open door, gate or trapdoor
    NearestCover,  // a wall that hides an animal: not a wooden fence, since one sees it between the rails
    Count
  };

  // What the player aims at with one ray in one frame. Each part is found when it is first needed.
  class Aim {
   public:
    Engine::Ray Ray;                          // from the camera
    float Distance = 0;                       // from the camera to the end of the player's reach
    std::optional<EntityRays::Hit> Creature;  // filled by PlayerActions

   private:
    friend BaseBuildController;
    uint64_t _frame = 0;
    uint32_t _version = 0;  // of the world's blocks
    float _passed = 0;      // the first part of the ray, where nothing is hit
    // Of each type, with and without those behind the player.
    std::array<std::optional<AABBRaycastResult>, 2 * size_t(AabbRaycastResultGetterType::Count)> _blocks;
  };

  BaseBuildController(IClientPlayerController& player, IServiceLocator& container)
      : Player(player), _container(container) {}
  BaseBuildController(const BaseBuildController&) = delete;
  virtual ~BaseBuildController() = default;

  // Returns the same record for every call with this ray in this frame, until a block changes.
  Aim& AimAt(Engine::Vec2 screen) const;

  // `checkBackTap`: in third person, finds no blocks behind the player.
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
  AABBRaycastResult GetNearestDrawn(Engine::Vec2 screen, bool checkBackTap) const {
    return GetNearest(screen, AabbRaycastResultGetterType::NearestDrawn, checkBackTap);
  }
  AABBRaycastResult GetNearest(const Engine::Ray& ray, float distance, AabbRaycastResultGetterType mode) const;

  Engine::Ray GetCameraRay(Engine::Vec2 screen) const;
  float GetDigDistance() const;  // blocks that the player reaches, from the camera
  static Engine::Vec3 GetLookDirection(IClientPlayerController& player);  // so that placed blocks face the player
  static bool CanDig(Engine::Vec3 point, IClientPlayerController& player, bool checkDistance);
  bool IsBack(const AABBRaycastResult& hit) const;

 protected:
  IClientPlayerController& Player;
  IServiceLocator& _container;

 private:
  bool IsFirstPerson() const;
  AABBRaycastResult GetNearestBlock(const Engine::Ray& ray, float distance, AabbRaycastResultGetterType mode) const;
  AABBRaycastResult Find(const Aim& aim, AabbRaycastResultGetterType mode, bool checkBackTap) const;
  bool HasWall(const Engine::Ray& ray, float length, const Vector3i* end = nullptr) const;

  mutable Aim _aim;
};

}  // namespace Qel::Quarvo
