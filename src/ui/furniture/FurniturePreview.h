// A model of furniture in its box, seen from one side: added to an object with a RawImage. It is always as bright as by
// day. Main thread.
#pragma once

#include <vector>

#include "engine/gfx/MeshRenderer.h"
#include "ui/furniture/Grid.h"
#include "ui/rewards/ModelStage.h"

namespace Qel::Engine {
class Bitmap;
class Camera;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class FurniturePreview final : public ModelStage {
 public:
  void SetMesh(Engine::MeshPtr mesh, const std::vector<Engine::MaterialPtr>& materials, int size);
  void SetViewDirection(Engine::Vec3 angles);  // pitch and yaw of the eye, which moves there
  Engine::Bitmap CreateIcon();                 // from above and from one corner, as blocks are shown

 protected:
  void OnCreate() override;
  void OnUpdate() override;
  Engine::Vec3 Middle() const override { return Engine::Vec3(0.5f); }
  Engine::Quat Sight() const override { return _sight; }

 private:
  void AddSide(Engine::Vec3 corner, Engine::Vec3 angles);
  static void Frame(Engine::Camera& camera);
  static void ComeCloser(Engine::Camera& camera, const Engine::Bitmap& picture);

  Engine::Ref<Engine::MeshRenderer> _model;
  std::vector<Engine::Ref<Grid>> _sides;
  Engine::Quat _sight = Engine::NO_ROTATION, _wantedSight = Engine::NO_ROTATION;
  bool _isSeen = false;
};

}  // namespace Qel::Quarvo
