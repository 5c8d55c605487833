#include "benchmarks/BodiesScene.h"

#include <cmath>
#include <string>
#include <vector>

#include "engine/anim/Animator.h"
#include "engine/assets/AssetBundle.h"
#include "engine/frame/Time.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/platform/Paths.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Quarvo {
namespace {

using namespace Engine;

constexpr int COLUMNS = 10;
constexpr float GAP = 2.6f, ACT = 3;  // blocks, s

class Parade : public Component {
 protected:
  void OnStart() override { _bundle = AssetBundle::Open(Paths::Assets() / "entities"); }

  void OnUpdate() override {
    if (_animators.empty() && _bundle.IsDone() && _bundle.Result()) Arrive(*_bundle.Result());
    const int act = int(Time::Now() / ACT) % 5;
    if (act == _act) return;
    _act = act;
    for (const Ref<Animator>& animator : _animators) {
      animator->SetBool(Param("IsRunning"), act == 1);
      animator->SetBool(Param("FastRun"), act == 2);
      animator->SetBool(Param("Attack"), act == 3);
      animator->SetBool(Param("IsDead"), act == 4);
    }
  }

 private:
  void Arrive(AssetBundle& bundle) {
    int place = 0;
    for (const std::string& path : bundle.Paths()) {
      const TemplatePtr body = bundle.Load<Template>(path);
      const ObjectRef view = SceneObject::Create(path, ObjectRef(&Object()));
      Instantiate(*body, view);
      view->Pose.SetLocal({float(place % COLUMNS - COLUMNS / 2) * GAP, 0.5f, float(place / COLUMNS) * GAP},
                          FromEuler({0, 180, 0}));
      ++place;
      for (const Ref<Animator>& animator : view->FindAll<Animator>(true)) _animators.push_back(animator);
      for (const Ref<BodyRenderer>& renderer : view->FindAll<BodyRenderer>(true)) renderer->SetCellLight(0, 1);
    }
  }

  Async<std::shared_ptr<AssetBundle>> _bundle;
  std::vector<Ref<Animator>> _animators;
  int _act = -1;
};

}  // namespace

void BuildBodiesScene() {
  SceneObject::Create("Parade")->Add<Parade>();
  MaterialPtr lawn = Material::Create("Plain");
  lawn->SetMainColor({0.45f, 0.62f, 0.35f});
  DrawScene::Add(
      {.Shape = Mesh::Box({60, 1, 60}), .Materials = {lawn}, .World = Engine::Pose({0, -0.5f, 8}, NO_ROTATION)});
  const ObjectRef camera = SceneObject::Create("Camera");
  camera->Pose.SetLocal({0, 7, -9}, FromEuler({27, 0, 0}));
  const Ref<Camera> eye = camera->Add<Camera>();
  eye->Background = {0.62f, 0.78f, 0.92f};
  eye->FieldOfView = 55;
}

}  // namespace Qel::Quarvo
