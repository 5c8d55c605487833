// Flies a camera smoothly along marked places, once or in a loop. Its owner moves the camera to the pose of this object
// in every frame. Several ways can be kept, each under an id; the usual one has the empty id. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "engine/scene/Transform.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/markers/WaypointsData.h"
#include "player/IdlePlayer.h"

namespace Qel::Quarvo {

namespace Interpolate {

// A smooth curve through all points, with `slices` more points between each two. A closed curve ends where it begins.
std::vector<Engine::Vec3> NewCatmullRom(const std::vector<Engine::Vec3>& points, int slices, bool loop);

}  // namespace Interpolate

class WaypointController final : public Engine::Component, public IdlePlayer {
 public:
  float MaxMoveSpeed = 5;       // blocks a second
  float MaxRotationSpeed = 15;  // degrees a second
  int SliceNumber = 5;
  float RotationInertia = 0.8f;    // share of the last rotation that each frame keeps
  bool FollowPathRotation = true;  // true: looks along the way; false: as each place was marked
  const KitloCore::Guid DefaultWaypointsTemplateId;

  void Init();
  WaypointsData& GetWaypointsData(const KitloCore::Guid& id = {});

  struct Flight {
    bool ReverseTargetCheck = true;  // targets to look at count where they stand now, not where they were marked
    bool Loop = false;
    std::optional<float> CustomSpeed;
    bool SlowMotion = false;  // slows down in the second half of each lap, more with every lap
  };
  bool StartMove(const Flight& flight, const KitloCore::Guid& id = {});  // false: fewer than two marked places
  void StopMove();
  bool IsRunning() const { return _running; }
  Engine::Event<> LapFinished;  // unless a listener stops the flight, the next lap begins a second later

  void AddWaypoint(Engine::Vec3 position, const Engine::Quat& rotation, std::optional<Engine::Vec3> target = {},
                   const KitloCore::Guid& id = {});
  void DeleteWaypoint(const KitloCore::Guid& id = {});  // the last marked place
  void DeleteAllWaypoints(const KitloCore::Guid& id = {});
  void UpdatePosition();
  const std::vector<WaypointData>& Path() const { return _slicedWaypoints; }

  // --- The player for whom this object passes, so that a camera can follow it
  const std::string& PlayerId() const override { return _name; }
  const std::string& Nickname() const override { return _name; }
  void SetNickname(const std::string& name) override { _name = name; }
  uint8_t Gender() const override { return 0; }
  void SetGender(uint8_t) override {}
  Vector3i CurrentPosChunk() const override { return {CurrentPosWorld().x & ~15, 0, CurrentPosWorld().z & ~15}; }
  Vector3i CurrentPosWorld() const override;
  int WorldSize() const override { return 0; }
  Engine::Vec3 TrPosition() const override { return Pose().Position(); }
  glm::quat TrRotation() const override { return Pose().Rotation(); }
  Engine::Vec3 TrForward() const override { return TrRotation() * Engine::NORTH; }
  float FieldOfView() const override { return 60; }
  KitloCore::PlayerData& PlayerData() override { return _record; }
  void SavePlayer() override {}
  Engine::ObjectRef Head() override { return Engine::ObjectRef(&Object()); }

 protected:
  void OnDestroy() override { StopMove(); }

 private:
  void FillTargets(bool reverseTargetCheck);
  void GenerateSlicedWaypoints();
  void Restart();
  Engine::Routine MoveOverWaypoints();
  bool StepTowards(Engine::Vec3 toPosition, const WaypointData& from, const WaypointData& to, float distance,
                   Engine::ObjectRef target);

  WaypointsDataContainer _waypoints;
  std::vector<WaypointData> _slicedWaypoints;
  size_t _currentWaypointIndex = 0;
  KitloCore::Guid _currentWaypointTemplateId;
  Flight _flight;
  float _currentCameraSpeed = 0;
  bool _running = false;
  uint32_t _flights = 0;  // counts flights: tells a running routine that its flight has ended
  std::vector<Engine::ObjectRef> _wayPointsTargets;
  Engine::Vec3 _positionCache{0};
  Engine::Quat _rotationCache = Engine::NO_ROTATION;
  std::string _name = "WaypointController";
  KitloCore::PlayerData _record;
};

}  // namespace Qel::Quarvo
