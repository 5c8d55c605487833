// A local player without a body: a place in the world from which one looks. Around it columns come and go, and its
// record is saved like that of any player. Main thread.
#pragma once

#include "engine/scene/Ref.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

class IServiceLocator;
class TextureAnimator;

class CameraPlayer final : public IClientPlayerController {
 public:
  // Takes his record from the loaded world and tells the event manager that he is there.
  CameraPlayer(IServiceLocator& container, std::string id, std::string nickname, int gender);
  ~CameraPlayer() override;

  const std::string& PlayerId() const override { return _id; }
  const std::string& PlayerOfflineId() const override;
  const std::string& Nickname() const override { return _nickname; }
  void SetNickname(const std::string& name) override;
  uint8_t Gender() const override { return _gender; }
  void SetGender(uint8_t gender) override { _gender = gender; }
  KitloCore::PlayerData& PlayerData() override { return *_record; }
  Quarvo::EnvironmentManager* EnvironmentManager() override { return _environment.get(); }

  Vector3i CurrentPosChunk() const override { return _chunk; }
  Vector3i CurrentPosWorld() const override { return _block; }
  int WorldSize() const override { return _worldSize; }
  Engine::Vec3 TrPosition() const override { return _position; }  // of his eyes
  glm::quat TrRotation() const override;
  Engine::Vec3 TrForward() const override;
  Engine::Vec3 Velocity() const override { return _velocity; }
  float FieldOfView() const override { return _fieldOfView; }

  float Yaw() const { return _yaw; }      // degrees; 0 = North, 90 = East
  float Pitch() const { return _pitch; }  // degrees; positive looks down
  void SetLook(float yaw, float pitch);
  void MoveTo(Engine::Vec3 position) { _position = position; }  // the world follows with the next tick
  void TeleportTo(Engine::Vec3 position);                       // and at once

  void UpdateCurrentPosition() override;
  void SavePlayer() override;

 private:
  void ChooseStart();
  void OnWorldBuilded();
  void OnTick(int64_t tick);
  void OnRenderDistanceChanged(int old, int now);
  void OnFieldOfViewChanged(float value) { _fieldOfView = value; }
  void OnEjectedGame();

  IServiceLocator& _container;
  Engine::ObjectRef _eyes;
  std::unique_ptr<Quarvo::EnvironmentManager> _environment;
  std::unique_ptr<TextureAnimator> _animator;
  std::string _id, _nickname;
  uint8_t _gender;
  std::shared_ptr<KitloCore::PlayerData> _record;

  Engine::Vec3 _position{}, _lastPosition{}, _velocity{};
  float _yaw = 0, _pitch = 0, _fieldOfView = 60;
  Vector3i _chunk, _block;
  int _worldSize = 0;
  int _sector = 0;            // of his look; a new one has the world's missing columns asked for anew
  bool _needsGround = false;  // the land decides how high he starts
  bool _isAttached = false;
};

}  // namespace Qel::Quarvo
