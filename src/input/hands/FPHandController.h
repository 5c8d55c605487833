// The player's arms before his own eyes. A camera of their own draws them over the picture, so that they never reach
// into a wall nor grow with a zoom. Main thread.
#pragma once

#include <string>

#include "input/hands/BaseHandController.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class FPHandController final : public BaseHandController {
 public:
  using BaseHandController::BaseHandController;
  ~FPHandController() override;

  void Init(Engine::Ref<Engine::Camera> camera, const std::string& arms);  // the template of the arms
  int CurItemRenderQueue() const override { return HandItemRenderQueueFPC; }
  void SetLight(uint8_t light) override;
  void SetCellLight(Engine::Vec2 light) override {
    BaseHandController::SetCellLight(light);
    if (Body()) Body()->SetCellLight(light.x, light.y);
  }
  Engine::Vec3 HandItemPos() const override { return AsSeen(BaseHandController::HandItemPos()); }
  Engine::Vec3 FishingRodPos() const override { return AsSeen(BaseHandController::FishingRodPos()); }

  bool IsEnable() const { return _isEnabled; }
  void SetIsEnable(bool value);                         // off: neither arms nor what they hold
  void SetArmorMaterial(Engine::MaterialPtr material);  // of the sleeves; null hides them
  void ShowShield(bool show);                           // on the left arm
  void SetSkin(Engine::TexturePtr skin);                // that of the player's body
  void SetDye(Engine::Color dye);                       // of the arms and what they wear; white: none
  void FitPicture();                                    // every frame: to its shape
  void SetSway(Engine::Vec3 sway);                      // of the arms, before the eyes; blocks

 private:
  Grip GripOf(const Item& item, MeshType type) const override;
  Engine::Vec3 AsSeen(Engine::Vec3 place) const;

  Engine::Ref<Engine::Camera> _main, _camera;
  Engine::ObjectRef _root, _model;
  Engine::Vec3 _place{0};  // of the model, at rest
  bool _isEnabled = true;
};

}  // namespace Qel::Quarvo
