// The land around the player, seen from above at an angle that he can change. It draws no map of its own: a second
// camera shows the chunklets that are there, without fog, by day, and only those that have some of the surface. All of
// that is undone when it closes, which it does by itself as soon as he stands on another block. Main thread.
#pragma once

#include <optional>

#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"
#include "engine/input/Input.h"
#include "kitlo/math/Vector3i.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class Camera;
class MeshRenderer;
class RawImage;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class MinimapPanel final : public Panel {
 public:
  static constexpr float MIN_CAMERA_SIZE = 16, MAX_CAMERA_SIZE = 96;  // half the height of the picture, in blocks
  static constexpr float MinRotationX = 25, MaxRotationX = 60;        // degrees
  explicit MinimapPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::MinimapPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  std::string_view OpeningAction() const override { return "Map"; }

  void Open(PanelParams options) override;  // MinimapPanelOptions
  void Close(bool bySystemButton) override;
  void AdjustForScreen() override;

  const Engine::Ref<Engine::Camera>& Camera() const { return _camera; }

  // Columns to each side of the player's own that are shown.
  static int Radius(int renderDistance);

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  struct Finger {
    int Id;
    Engine::Vec2 Pixel;
  };

  Engine::Routine Follow();
  void SetBright(bool on);    // no fog, always day, nothing culled
  int CullChunks(bool cull);  // gives the greatest height of the loaded land
  void UpdateCameraTransform();
  void UpdatePlayerMark();
  void ReadKeys();
  void Turn(float pitch, float yaw);
  void Zoom(float size);
  void OnPointerDown(int finger, Engine::Vec2 pixel);
  void OnPointerUp(int finger);
  void OnDrag(int finger, Engine::Vec2 pixel, Engine::Vec2 delta);

  IServiceLocator& _container;
  Engine::Ref<Engine::Camera> _camera;
  Engine::Ref<Engine::MeshRenderer> _edge;  // the sides of the land (MapEdge.h)
  Engine::Ref<Engine::RawImage> _picture;
  Engine::ObjectRef _playerMark, _lookMark;
  Engine::Vec2 _cameraRotation{30, -45};  // pitch and yaw, which stay until the next time
  Vector3i _chunkPos;                     // the player's, when it was opened
  IClientPlayerController* _player = nullptr;
  std::optional<Finger> _fingers[2];
  bool _zoom = false;  // by two fingers; until both are up
  const Engine::ActionId _moveX = Engine::Input::Action("MoveX"), _moveY = Engine::Input::Action("MoveY"),
                         _lookX = Engine::Input::Action("LookX"), _lookY = Engine::Input::Action("LookY"),
                         _zoomKeys = Engine::Input::Action("ScreenTab");
  int _maxWorldHeight = 0, _chunksCount = 0;
  double _startTime = 0;
};

}  // namespace Qel::Quarvo
