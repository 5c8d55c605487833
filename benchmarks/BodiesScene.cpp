/*
 * Puts templates from the entities bundle on show in two ways. BuildBodiesScene makes a lawn, a
 * camera and a Parade, which loads the bundle in the background, sets out one body for each path
 * in it and switches their animators together from act to act. RunMeadow hands the routine Meet to
 * PlayWorld, and Meet places a fixed list of guests before the player, some with riders. Both go
 * through Show, which makes the object, places it and lights it.
 */
#include "benchmarks/BodiesScene.h"

#include <cmath>
#include <string>
#include <vector>

#include "app/CommandLine.h"
#include "audio/skins/SkinsManager.h"
#include "benchmarks/FlightScene.h"
#include "engine/anim/Animator.h"
#include "engine/assets/AssetBundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Words.h"
#include "engine/frame/Time.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/platform/Paths.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerGo.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "simulation/DayNightTimeManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using namespace Engine;

constexpr int COLUMNS = 10;
constexpr float GAP = 2.6f, ACT = 3;  // blocks, s

// Brightness goes into the main colour, while the cell light is set to the same values for each
// renderer. Only parts that exist at the time of the call are reached.
void Light(SceneObject& view, float light) {
  for (const Ref<BodyRenderer>& renderer : view.FindAll<BodyRenderer>(true)) {
    renderer->SetCellLight(0, 1);
    renderer->Piece().SetMainColor({light, light, light});
  }
}

// The path must be in the bundle, as the loaded template is used without a check. It also becomes
// the name of the object.
ObjectRef Show(AssetBundle& bundle, const std::string& path, const Vec3& at, float yaw, float light = 1) {
  const ObjectRef view = SceneObject::Create(path);
  Instantiate(*bundle.Load<Template>(path), view);
  view->Pose.SetLocal(at, FromEuler({0, yaw, 0}));
  Light(*view, light);
  return view;
}

// --- All bodies, which do one thing after another

class Parade : public Component {
 protected:
  void OnStart() override { _bundle = AssetBundle::Open(Paths::Assets() / "entities"); }

  void OnUpdate() override {
    // An empty list of animators means that the bodies have not been set out yet. Until the bundle
    // is there, the acts simply count on.
    if (_animators.empty() && _bundle.IsDone() && _bundle.Result()) Arrive(*_bundle.Result());
    // Five acts of 3 seconds, then again from the start: at 7.5 s it is act 2, the fast run. In
    // act 0 the flags are all false and the bodies idle.
    const int act = int(Time::Now() / ACT) % 5;
    if (act == _act) return;
    _act = act;
    for (const Ref<Animator>& animator : _animators) {
      // Sets the four flags together, so that the one of the act before is taken back.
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
      // Ten to a row, and the rows go back along z: place 13 is at x = (3 - 5) * 2.6 = -5.2 and z
      // = 2.6. A yaw of 180 turns the bodies to the camera.
      const Vec3 at(float(place % COLUMNS - COLUMNS / 2) * GAP, 0.5f, float(place / COLUMNS) * GAP);
      for (const Ref<Animator>& animator : Show(bundle, path, at, 180)->FindAll<Animator>(true))
        _animators.push_back(animator);
      ++place;
    }
  }

  Async<std::shared_ptr<AssetBundle>> _bundle;
  std::vector<Ref<Animator>> _animators;
  // No act has this number, so the first update always sets the flags.
  int _act = -1;
};

// --- Guests in a real world

struct Guest {
  // Fills both gaps in the template path: Cow becomes Entities/Cow/UlbranCow.
  const char* Body;
  float Right, Ahead, Yaw;  // from the eye; a guest with yaw 0 looks at the player
  bool IsWalking = false;
  float Seat = -1;  // how high a rider sits over its place or its saddle, in blocks; none: less than 0
};
constexpr Guest GUESTS[] = {{"Cow", -1.9f, 6, 40},
                            {"Chicken", -0.9f, 4.2f, -25, true},
                            {"Pig", 0.9f, 5.2f, 35, false, 0.2f},
                            {"Sheep", 3, 6, -40},
                            {"Trader", -0.4f, 7.6f, 10},
                            {"Horse", -4.3f, 7.4f, 35, true, 0.2f},
                            {"Wolf", 2.1f, 8.6f, -20, true},
                            {"Rabbit", 2.1f, 3.8f, 40},
                            {"IronGolem", 4.4f, 11, -15},
                            {"GrizzlyBear", -2.4f, 11, 25},
                            {"Lion", 6, 8.4f, -50, true},
                            {"PumpkinJack", -7.6f, 10.5f, 20},
                            {"Creeper", 2.6f, 12, -15},
                            {"Bird", -0.2f, 5.4f, 15},
                            {"Ocelot", -2.6f, 3.7f, 35, true},
                            {"PolarBear", 0.8f, 13, 30},
                            {"Cart", -4.3f, 5.2f, 50, false, 0.5f},
                            {"Boat", 5, 5.6f, -60, false, 0}};

// A boy or a girl, each in other clothes.
void Sit(SceneObject& carrier, int number, float height, float light) {
  // Riders are numbered from 1, so the first is a boy and they take turns.
  const bool isGirl = number % 2 == 0;
  // Not each carrier has this bone. Without it the rider is placed by the carrier's own position.
  const ObjectRef saddle = FindPart(ObjectRef(&carrier), "SaddleBone");
  const ObjectRef rider = SceneObject::Create("Rider", ObjectRef(&carrier));
  Instantiate(*Resources::Load<Template>(isGirl ? "Player/PlayerGirl" : "Player/PlayerBoy"), rider);
  rider->Pose.SetPosition((saddle ? saddle : ObjectRef(&carrier))->Pose.Position() + Vec3(0, height, 0));
  // The bone decides first, then the height: without a saddle, a seat of 0.5 gives Sit and a seat
  // of 0 gives InBoatIdle.
  const MoveAnimState pose = saddle ? MoveAnimState::Ride : height > 0 ? MoveAnimState::Sit : MoveAnimState::InBoatIdle;
  rider->Find<Animator>(true)->SetInt(Param("Pose"), int(pose));
  const auto& skins = IServiceLocator::Instance->SkinsManager()->SkinDatas(isGirl ? 0 : 1).All();
  // Steps of three give riders in a row different clothes, and the remainder keeps the index in
  // range: with 10 skins, riders 1 to 4 get 3, 6, 9 and 2. The list must not be empty.
  const SkinMapValue& skin = *skins[size_t(number) * 3 % skins.size()];
  const Ref<BodyRenderer> body = rider->Find<BodyRenderer>(true);
  body->Piece().SetTexture(skin.Texture());
  body->Piece("Hair").SetColor(skin.HairColor);
  // Show lit the carrier before the rider was there, so the rider needs a call of its own.
  Light(*rider, light);
}

Routine Meet(ClientPlayerController& player, FrameTimes&) {
  const std::shared_ptr<AssetBundle> bundle = co_await AssetBundle::Open(Paths::Assets() / "entities");
  IWorld& world = *IServiceLocator::Instance->World();
  const Vec3 eye = player.TrPosition(), ahead = player.TrForward(), right = Cross(UP, ahead);
  // The direction in which the player looks, turned by 180 degrees, so that a guest with yaw 0
  // looks back.
  const float yaw = std::atan2(ahead.x, ahead.z) / DEGREES_TO_RADIANS + 180;
  // The sky light level runs to 15; Light wants a share of 1.
  const float light = IServiceLocator::Instance->DayNightTime()->VisualSkyLightLevel() / 15;
  int riders = 0;
  for (const Guest& guest : GUESTS) {
    const std::string kind = guest.Body, path = "Entities/" + kind + "/Ulbran" + kind;
    const Vec3 at = eye + ahead * guest.Ahead + right * guest.Right;
    // The search starts 8 blocks above the eye, so that rising ground is found too. It goes down
    // to the first position the world does not call correct, or to y = 1, and the guest is put one
    // block above that.
    Vector3i ground(FloorToInt(at.x), FloorToInt(at.y) + 8, FloorToInt(at.z));
    while (ground.y > 1 && world.IsPositionCorrect(ground)) --ground.y;
    const ObjectRef view = Show(*bundle, path, {at.x, float(ground.y) + 1, at.z}, yaw - guest.Yaw, light);
    for (const Ref<Animator>& animator : view->FindAll<Animator>(true))
      animator->SetBool(Param("IsRunning"), guest.IsWalking);
    // A seat of 0 counts, as the boat has it; only negative values mean no rider.
    if (guest.Seat >= 0) Sit(*view, ++riders, guest.Seat, light);
  }
  // Keeps the routine going for one act, so that the guests are seen in motion before it ends.
  for (const double end = Time::Now() + ACT; Time::Now() < end;) co_await NextFrame();
}

}  // namespace

int RunMeadow(const CommandLine& line) { return PlayWorld(line, Meet); }

void BuildBodiesScene() {
  SceneObject::Create("Parade")->Add<Parade>();
  MaterialPtr lawn = Material::Create("Plain");
  lawn->SetMainColor({0.45f, 0.62f, 0.35f});
  DrawScene::Add(
      {.Shape = Mesh::Box({60, 1, 60}), .Materials = {lawn}, .World = Engine::Pose({0, -0.5f, 8}, NO_ROTATION)});
  // Looks along z and down at the rows from in front of the first one.
  const ObjectRef camera = SceneObject::Create("Camera");
  camera->Pose.SetLocal({-1.2f, 8.5f, -7}, FromEuler({36, 0, 0}));
  const Ref<Camera> eye = camera->Add<Camera>();
  eye->Background = {0.62f, 0.78f, 0.92f};
  eye->FieldOfView = 62;
}

}  // namespace Qel::Quarvo
