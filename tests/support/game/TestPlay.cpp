/*
 * Runs a whole game for tests and offers the steps a player or a test takes in it. Start() builds
 * the game and puts recorders in place of some services; Enter() loads a world and waits until it
 * can be played. Most other methods act through the services of the running game and then let
 * frames pass, so that the effect is there when they return. Leaving, crashing and closing end in
 * Enter() with the world as it was saved, so references to the player or the world from before
 * must be fetched again.
 */
#include "tests/support/game/TestPlay.h"

#include <chrono>
#include <cmath>

#include "core/RandomManager.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Maths.h"
#include "engine/platform/Screen.h"
#include "entities/views/PrefabManager.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/ClientPlayerController.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"
#include "tests/support/TestGame.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

Engine::Vec2 Middle() {  // of the screen
  const Engine::PixelSize size = Engine::Screen::Size();
  return {float(size.Width) / 2, float(size.Height) / 2};
}

}  // namespace

// Notes which screens are opened, and hands all calls on to the real ones, so that rules and their tests see the same.
class TestPlay::NotingScreens final : public IUIManager {
 public:
  NotingScreens(IUIManager& screens, std::vector<Screen>& shown) : _screens(screens), _shown(shown) {}

  void Show(PanelType type, PanelParams options) override {
    // Noted as a copy first, since the next line moves the options away.
    _shown.push_back({type, options});
    _screens.Show(type, std::move(options));
  }
  bool Has(PanelType type) const override { return _screens.Has(type); }
  void ShowSpinner(std::shared_ptr<IRESTApiRequest> request) override { _screens.ShowSpinner(std::move(request)); }
  bool CloseIfActive(PanelType type) override { return _screens.CloseIfActive(type); }
  void SetHudVisible(bool on) override { _screens.SetHudVisible(on); }
  void RaiseBackClicked(bool bySystemButton) override { _screens.RaiseBackClicked(bySystemButton); }
  void ReturnToMainPanel() override { _screens.ReturnToMainPanel(); }
  void TakeAway(PanelType type) override { _screens.TakeAway(type); }
  bool DoKeysOpenScreens() const override { return _screens.DoKeysOpenScreens(); }
  bool PlayerCanMove() const override { return _screens.PlayerCanMove(); }

 private:
  IUIManager& _screens;
  std::vector<Screen>& _shown;
};

// The test's changes to the world data are made before Enter(), so the world is loaded with them.
TestPlay::TestPlay(Options options) : _options(std::move(options)) {
  Start(false);
  std::shared_ptr<GameData> world = TestGame::NewWorld();
  world->WorldData.GameType = _options.GameType;
  world->WorldData.WorldType = _options.WorldType;
  if (_options.World) _options.World(*world);
  Enter(std::move(world));
}

TestPlay::~TestPlay() { _game.reset(); }  // the game still uses this object's members while it ends

void TestPlay::Start(bool keepData) {
  // Seeded before the game is built, so that each start, also the one after Crash(), begins with
  // the same row of random numbers.
  Core::RandomManager::SetSeed(_options.Seed);
  GameOptions game;
  game.Device = _options.Device;
  game.RenderDistance = _options.RenderDistance;
  game.HasPlayer = _options.HasPlayer;
  game.Rounds = _options.Rounds;
  game.Server = _options.Server;
  game.Relay = _options.Relay;
  // The recorders outlive the game.
  auto keep = [](auto& recorder) { return std::shared_ptr<void>(&recorder, [](void*) {}); };
  // The factory enters the service in the locator and returns its owner. Here the owner's deleter
  // does nothing, because the recorder is a member of this object.
  game.Services.Replace("SoundsManager", [this, keep](ServiceLocator& locator) {
    locator.All().SoundsManager = &Sounds;
    return keep(Sounds);
  });
  game.Services.Replace("ParticleManager", [this, keep](ServiceLocator& locator) {
    locator.All().ParticleManager = &Particles;
    return keep(Particles);
  });
  // Has to come before the next line, which moves the options into the game.
  if (_options.Services) _options.Services(game.Services);
  // The length of a frame in seconds: 30 pictures give 1/30.
  _game = std::make_unique<TestGame>(std::move(game), 1 / float(_options.Pictures), keepData,
                                     _options.HasWindow ? TestGame::Output::Offscreen : TestGame::Output::None);
  ServiceLocator& locator = _game->Locator();
  // The real screens exist only once the game is built, so they are wrapped afterwards. Whoever
  // asks the locator from now on gets the wrapper.
  _screens = std::make_unique<NotingScreens>(*locator.UIManager(), Screens);
  locator.All().UIManager = _screens.get();
}

void TestPlay::Enter(std::shared_ptr<GameData> world) {
  _game->Enter(std::move(world));
  if (IEntityLifeCycleSystem* creatures = Services().EntityLifeCycleSystem(); creatures && !_options.HasCreatures)
    creatures->DisablePopulateWorld();
  // Declared before the subscriptions, so that it is still there when they end.
  struct Bodies {
    bool AreThere = false;
    void Note() { AreThere = true; }
  } bodies;
  Core::Subscriptions subscriptions;
  subscriptions.Add<&Bodies::Note>(Services().PrefabManager()->LoadCompleted, &bodies);
  // Waits for the blocks, for light and meshes, and for the prefabs.
  _game->RunUntil([&] { return World().IsWorldBuilded() && World().IsSettled() && bodies.AreThere; });
}

IServiceLocator& TestPlay::Services() { return _game->Locator(); }
IClientPlayerController& TestPlay::Player() { return Body(); }
// There must be a local player, and he must be of this class; for another class the cast throws
// std::bad_cast.
ClientPlayerController& TestPlay::Body() {
  return dynamic_cast<ClientPlayerController&>(*Services().Network()->PlayerManager().GetLocalPlayer());
}

// --- Time

void TestPlay::Tick(int count) {
  // Counts by the world's clock, not by frames. Tick(3) at time 100 ends at 103, and its limit of
  // 8 ticks leaves room for frames that do not fall on a tick.
  const int64_t end = Services().VantorEvents()->Time() + count;
  TickUntil([&] { return Services().VantorEvents()->Time() >= end; }, count * 2 + 2);
}

void TestPlay::TickUntil(const std::function<bool()>& test, int ticks) {
  // Frames in a tick, rounded up, at 20 ticks a second: 20 pictures give 1, 30 give 2 and 60 give
  // 3.
  const int frames = (_options.Pictures + 19) / 20;  // in each
  _game->RunUntil(test, ticks * frames);
}

// The limit is 60 s of real time, however many ticks pass in it. A condition that already holds
// costs no tick.
bool TestPlay::WaitFor(const std::function<bool()>& test) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!test()) {
    if (std::chrono::steady_clock::now() > end) return false;
    Tick();
  }
  return true;
}

// --- Blocks

void TestPlay::Set(Vector3i place, BlockData block) { Fill(place, place, block); }

// Both corners belong to the box, and `from` must not be greater than `to` on any axis, or nothing
// is written. The blocks go into one batch that is applied at the end, so a column that is not
// loaded throws before any block has changed.
void TestPlay::Fill(Vector3i from, Vector3i to, BlockData block) {
  EvolvedBlocks batch;
  for (int x = from.x; x <= to.x; ++x)
    for (int y = from.y; y <= to.y; ++y)
      for (int z = from.z; z <= to.z; ++z) {
        const BlockDataPosition there = World().GetBlockDataPosition({x, y, z});
        if (!there.Chunk) throw std::out_of_range("No column is loaded there");
        IWorld::AddUpdatedBlock(batch, BlockChangedData(BlockChangedDataItem(there, block)));
      }
  World().UpdateBlockWithRender(batch, true, true);
}

BlockData TestPlay::At(Vector3i place) { return World().GetBlock(place); }

// The place must lie in a loaded column.
LightData TestPlay::Light(Vector3i place) {
  const BlockDataPosition there = World().GetBlockDataPosition(place);
  return there.Chunk->GetLightData(there.InChunkPos);
}

// --- Columns

void TestPlay::Unload(Vector3i place) {
  // Switched off first, so that the generator does not bring the column back. It stays off until
  // Load().
  Services().Generator()->SetGenerationIsOn(false);
  World().UnloadColumn({place.x & ~15, place.z & ~15, World().CurrentDimension()});
  _game->RunUntil([&] { return !World().GetChunk(place); });
}

void TestPlay::Load() {
  Services().Generator()->SetGenerationIsOn(true);
  // The render distance is the side of a square in columns: 5 means 25.
  const int whole = _options.RenderDistance * _options.RenderDistance;
  Services().Generator()->RebuildWorld(Player());
  // The count is needed as well: before the first column is asked for, the world can be settled
  // with nothing to wait for.
  _game->RunUntil([&] {
    return World().IsSettled() && Services().Generator()->WaitingForCreateChunks() == 0 &&
           World().GetAllChunksCount() >= whole;
  });
}

// --- The player

ItemPtr TestPlay::Give(ItemId id, int count, uint8_t variant) {
  const ItemPtr item = ItemSet::GetItemClone(id, variant, count);
  ItemsHolder<Item>& backpack = *Player().Backpack();
  // A part of the stack is not enough: the test expects the whole count.
  if (backpack.Add(item, count, false) != count) throw std::length_error("His backpack is full");
  // The items may have joined a stack he already had, so the slot is looked up, and the caller
  // gets the item in the backpack rather than the one made here.
  const int slot = backpack.GetFirstIndexWithSameItem([&](const Item& other) { return other.IsSameItem(*item); });
  Hotbar& hotbar = *Player().Hotbar();
  // A negative number means that the slot is not on the hotbar; the item then takes the selected
  // place.
  if (hotbar.GetSlotById(slot) < 0) hotbar.SetInSelectedSlot(backpack.GetByIndex(slot));
  hotbar.Select(hotbar.GetSlotById(slot));
  return backpack.GetByIndex(slot);
}

int TestPlay::Carries(ItemId id) {
  return Player().Backpack()->GetItemsCount([&](const Item& item) { return item.ItemId == id; });
}

void TestPlay::EndTasks() {
  constexpr int LAMPSTONE = 37;  // a task that nothing in tests ends
  QuestsJournal& journal = *Player().QuestsJournal();
  // Completes the tasks in their order from the front, and stops at the first with this id or a
  // higher one, or when none is left.
  while (!journal.ActiveQuests().empty() && journal.ActiveQuests().front()->Id < LAMPSTONE) {
    journal.ActiveQuests().front()->SetComplete();
    journal.CompleteQuest();
  }
}

void TestPlay::Stand(Vector3i place, float yaw) {
  Body().Teleportation()->TeleportTo(place, true);
  // Looks along the horizon; the tick then lets the game take up the new place and look.
  Body().PutLook(yaw, 0);
  Tick();
}

// Turns the look until the crosshair is on the point. Seen through his own eyes one pass is exact.
// From behind, each turn also moves the camera, and with it the line to the point, so the pass is
// repeated.
void TestPlay::Aim(Vec3 point) {
  const CameraController& camera = *Body().Camera();
  const bool isBehind = camera.CamType() == CamType::TPC;  // then the camera moves with his look, and he corrects it
  for (int i = 0; i < (isBehind ? 5 : 1); ++i) {
    const Vec3 way = point - Body().Eyes() - Vec3(0, CrosshairHeight(), 0);
    // Looking up is a negative pitch: a point 45 degrees above the eyes gives -45. For the yaw
    // below, 0 is along z and 90 along x.
    const float pitch = -std::atan2(way.y, std::hypot(way.x, way.z)) * Engine::RADIANS_TO_DEGREES;
    // Later passes go only half the way from the camera's pitch to the wanted one, so that the
    // look does not swing to and fro: 10 wanted and 20 present give 15.
    Body().PutLook(std::atan2(way.x, way.z) * Engine::RADIANS_TO_DEGREES,
                   i == 0 ? pitch : (pitch + camera.Pitch()) / 2);
    _game->Run();  // the camera follows
  }
}

// How high above his eyes the line to the crosshair passes, which it does when he is seen from behind.
float TestPlay::CrosshairHeight() {
  const CameraController& camera = *Body().Camera();
  if (camera.CamType() != CamType::TPC) return 0;
  // Follows the camera's line of sight to where it passes the upright line through his eyes, and
  // takes the height there. With a level look and the camera 1 above and 4 behind, that is 1. With
  // a look of (0, -0.6, 0.8) and the camera at (0, 3, -4) from the eyes it is 0, since the line
  // runs through them. The look must have length 1.
  const Vec3 ahead = camera.LookDirection(), away = Body().CameraStart() - Body().Eyes();
  const float level = ahead.x * ahead.x + ahead.z * ahead.z;
  // Looking straight up or down, the two lines are parallel and the division has no meaning.
  return level > 0.001f ? (away.y - ahead.y * glm::dot(away, ahead)) / level : 0;
}

void TestPlay::Tap(Vector3i block) { Tap(Vec3(block.x, block.y, block.z)); }
void TestPlay::Hold(Vector3i block, int ticks) { Hold(Vec3(block.x, block.y, block.z), ticks); }

// A short press of 0.1 s and its release, then a tick in which the rules can answer.
void TestPlay::Tap(Vec3 point) {
  Aim(point);
  Player().Controls()->OnBuildBlock(Middle(), 0.1f);
  Player().Controls()->OnPointerUp();
  Tick();
}

// One unbroken press: each call tells how long it has lasted so far, and the release comes only
// after the last tick.
void TestPlay::Hold(Vec3 point, int ticks) {
  Aim(point);
  for (int i = 1; i <= ticks; ++i) {
    Player().Controls()->OnDigBlock(Middle(), float(i) * IVantorEvents::TickInterval);
    Tick();
  }
  Player().Controls()->OnPointerUp();
}

// --- Creatures

Entity* TestPlay::Spawn(EntityId id, Vector3i place, std::vector<int32_t> words) {
  struct Latch {  // kinds are loaded over some frames
    void Open() { IsOpen = true; }
    bool IsOpen = false;
  } loaded;
  Core::Subscriptions subscriptions;
  subscriptions.Add<&Latch::Open>(Services().PrefabManager()->LoadCompleted, &loaded);
  // Skips the wait if the subscription has already opened the latch.
  if (!loaded.IsOpen) TickUntil([&] { return loaded.IsOpen; });
  EntityData data;
  data.Id = id;
  data.Pos = place;
  data.Dimension = World().CurrentDimension();
  data.AdditionalData = std::move(words);
  // The column at `place` must be loaded. The policy leaves out the checks of natural spawning, so
  // the creature appears where the test wants it.
  return Services().EntityLifeCycleSystem()->SpawnEntity(
      *World().GetChunk(place), data, EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::None);
}

// --- Leaving the world and coming back

std::shared_ptr<GameData> TestPlay::Saved() {
  // Made only for its name and id, under which the save is found. The data goes into an empty
  // GameData, so nothing but what was saved comes back.
  const std::shared_ptr<GameData> made = TestGame::NewWorld();
  auto world = std::make_shared<GameData>();
  Services().SaveManager()->DeserializeWorld(made->WorldData.WorldName, made->WorldData.WorldId, *world, false);
  return world;
}

// Leaves the world in the regular way, but keeps the same game running.
void TestPlay::ComeBack() {
  _game->Leave();
  Enter(Saved());
}

// Drops the game without Leave() or Quit(). It must be gone before Start() builds the next, which
// keeps the stored data.
void TestPlay::Crash() {
  _game.reset();
  Start(true);
  Enter(Saved());
}

// Quits in the regular way first; what follows is a new start from the stored data, the same as
// after a crash.
void TestPlay::Close() {
  _game->Quit();
  Crash();
}

// Already true while the game is still switching, not only once its services are gone.
bool TestPlay::HasLeft() { return _game->Locator().IsSwitching() || !Services().GameInjected(); }

void TestPlay::GoBackIn() {
  if (!HasLeft()) return;
  // The way out has to end in the menu before a world can be entered again.
  _game->RunUntil([&] { return _game->Locator().MenuInjected(); });
  Enter(Saved());
}

void TestPlay::Save() {
  // The callback writes to this local variable, so the method must not return before it has been
  // called.
  bool isDone = false;
  World().SaveWorld([&] { isDone = true; });
  _game->RunUntil([&] { return isDone; });
}

// --- Notes of what the rules asked for

bool TestPlay::HasShown(PanelType type) const {
  return std::ranges::any_of(Screens, [&](const Screen& screen) { return screen.Type == type; });
}

bool TestPlay::HasNoticed(UIElement text) const {
  return std::ranges::any_of(Screens, [&](const Screen& screen) {
    // Gives null for the options of other panels, which are passed over.
    const auto notice = As<PopUpNotificationPanelOptions>(screen.Options);
    return notice && notice->UiElement == text;
  });
}

}  // namespace Qel::Quarvo
