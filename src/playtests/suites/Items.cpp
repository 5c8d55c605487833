// Tools wear out or not, as the player has chosen; what he holds is drawn over the world; roofs keep the rain off.
#include "engine/fx/ParticleBlocker.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/Scenes.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/FPHandController.h"
#include "input/hands/TPHandController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherController.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Vec3;
using Utils = PlayTestUtils;

// Runs the real game and checks item rules against its live state: whether tools wear, when a held
// bow is drawn in both camera modes, and whether rain reaches a collider under a roof. The tests
// drive the game through PlayTestUtils and the shared world steps, then compare what Services() or
// the player reports with what was set. Order carries meaning here: a setting is written once the
// game has started and before the step that depends on it. The suite functions at the end register
// the public methods under the names by which the tests run.
class ItemDurabilityTests final : public PlayTestBase {
 public:
  void DurabilityOn() { DurabilityTest(true); }
  void DurabilityOff() { DurabilityTest(false); }

 private:
  // Both tests take the same steps, so the setting itself is the expected answer: with false, an
  // unchanged durability gives false on both sides and passes.
  static void DurabilityTest(bool durability) {
    const PlayTestUtils log;
    Utils::StartGame({});
    Services().GameSettings()->SetItemDurability(durability);
    Utils::CreateWorld({}, 1, 666);
    Utils::WaitForWorldLoaded({});
    FinishFirstQuest();
    ClientPlayerController& player = Utils::Player();
    // Turns the player to the block under his feet, so that the tap has something to strike.
    LookAt(player.CurrentPosWorld() - Vector3i(0, 1, 0));
    for (ItemId id : {ItemId::Wooden_Sword, ItemId::Iron_Pickaxe}) {
      player.Backpack()->Add(ItemSet::GetItemClone(id, 0), 1, false);
      // The tool is looked up again by its id, so that the test holds the item that the backpack
      // lists.
      const int slot =
          player.Backpack()->GetFirstIndexWithSameItem([&](const Item& item) { return item.ItemId == id; });
      const ItemPtr tool = player.Backpack()->GetByIndex(slot);
      const float before = tool->ItemProperties.Durability();
      player.Hotbar()->Select(0);
      player.Hotbar()->SetInSelectedSlot(tool);
      Tap(4);
      Assert::AreEqual(durability, tool->ItemProperties.Durability() < before, "Is the " + ToString(id) + " worn?");
    }
  }
};

class ItemRenderQueueTests final : public PlayTestBase {
 public:
  void ItemRenderQueueTest() {
    const PlayTestUtils log;
    Utils::StartGame({});
    SetInMenu({}, Paths::CAMERA, 1);
    QuickStart({}, true);
    Utils::WaitForWorldLoaded({});
    // The camera is third person from the menu on; the second check follows a switch inside the
    // same world, so changing hands while playing is covered too.
    Check<TPHandController>("TPHandController", "third", "HandItemRenderQueueTPC",
                            BaseHandController::HandItemRenderQueueTPC, 2000);
    SetInWorld({}, Paths::CAMERA, 0);
    Check<FPHandController>("FPHandController", "first", "HandItemRenderQueueFPC",
                            BaseHandController::HandItemRenderQueueFPC, 3100);
  }

 private:
  template <class Hand>
  static void Check(const std::string& name, const std::string& person, const std::string& queueName, int queue,
                    int required) {
    // The hand is read anew in each call, because its type depends on the camera mode. The
    // required number is written out by the caller, so a changed constant fails here as well.
    const BaseHandController* hand = Utils::Player().Hand();
    Assert::IsTrue(dynamic_cast<const Hand*>(hand),
                   "Current hand is not " + name + " but CamType is " + person + " person!");
    Assert::AreEqual(required, queue, queueName + " doesn't equal to the required value");
    Assert::AreEqual(queue, hand->CurItemRenderQueue(), "CurItemRenderQueue doesn't equal to the " + queueName);
    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Bow, 0), Utils::Player());
    // The queue tells the two persons apart, which works because the assertion above has already
    // tied it to 2000 or 3100.
    const bool isFirstPerson = queue == BaseHandController::HandItemRenderQueueFPC;
    const Engine::SceneObject& body = isFirstPerson ? *Utils::Player().Camera()->MainCamera()->Object().Child("Hands")
                                                    : Utils::Player().PlayerMob()->View()->Object();
    const auto model = body.Find<Engine::BodyRenderer>(true);
    const auto held = model->Object().Child("HandHolderR/HeldItem")->Find<Engine::MeshRenderer>();
    Assert::AreEqual(queue, held->Material()->RenderQueue(), "The held bow is drawn at the wrong time");
    for (const Engine::PieceRef& piece : model->Pieces()) {
      const bool isWeapon = piece.Name() == "Bow" || piece.Name() == "Arrow";
      // In first person each piece must use the queue of the hand. In third person the model is
      // the whole body, so just the bow and its arrow are held to it.
      if (isWeapon || isFirstPerson)
        Assert::AreEqual(queue, piece.Material()->RenderQueue(), piece.Name() + " is drawn at the wrong time");
    }
  }
};

class ParticleTests final : public PlayTestBase {
 public:
  void PrecipitationColliderTest() {
    ClientPlayerController& player = EnterNewWorld(0, 666);
    const Vector3i feet = player.CurrentPosWorld();
    const Vector3i open = feet + Vector3i(0, 1, 4), sheltered = feet + Vector3i(0, 1, -5);
    const auto text = [](Vector3i p) {
      return std::to_string(p.x) + " " + std::to_string(p.y) + " " + std::to_string(p.z);
    };
    // The roof is one block thick, five above the sheltered point. Seen from the feet it spans z
    // from -10 to -2, so the open box, at z from 2.5 to 5.5, stays outside it.
    Command("/fill " + text(sheltered + Vector3i(-5, 5, -5)) + " " + text(sheltered + Vector3i(5, 5, 3)) + " stone");
    WeatherController& weather = *Services().WeatherController();
    if (weather.WeatherType() != WeatherType::Rain) weather.SetCreativeWeather(WeatherType::Rain);
    // Both boxes stand before the wait begins, so they are exposed to the same weather for the
    // same time.
    TestObj first(open), second(sheltered);
    Utils::Sleep({}, 15);
    Assert::IsTrue(first.Collided, "Under the open sky it stays dry");
    Assert::IsFalse(second.Collided, "It rains through a roof");
  }

 private:
  struct TestObj {
    explicit TestObj(Vector3i middle) : _box(uint8_t(Engine::Layers::Find("Ground"))) {
      const Vec3 center(middle.x, middle.y, middle.z);
      _box.SetBox({center - Vec3(1.5f), center + Vec3(1.5f)});
      // Once hit, Collided stays true. The handler keeps the address of this object, so a TestObj
      // must stay where it was built.
      _hits = _box.Hit.Subscribe([this](std::string_view system) { Collided |= system == "Rain" || system == "Snow"; });
    }
    bool Collided = false;

   private:
    Engine::ParticleBlocker _box;
    Engine::Subscription _hits;
  };
};

}  // namespace

Suite ItemDurabilitySuite() {
  using S = ItemDurabilityTests;
  return MakeSuite<S>("ItemDurabilityTests",
                      {{"DurabilityOn", &S::DurabilityOn}, {"DurabilityOff", &S::DurabilityOff}});
}
Suite ItemRenderQueueSuite() {
  using S = ItemRenderQueueTests;
  return MakeSuite<S>("ItemRenderQueueTests", {{"ItemRenderQueueTest", &S::ItemRenderQueueTest}});
}
Suite ParticleSuite() {
  using S = ParticleTests;
  return MakeSuite<S>("ParticleTests", {{"PrecipitationColliderTest", &S::PrecipitationColliderTest, {.Limit = 120}}});
}

}  // namespace Qel::Quarvo::PlayTests
