// A player in a world of his own, for tests of the game's rules: the real services on flat land, on the virtual clock,
// one tick a frame. Nothing is drawn; sounds, particles and screens are written down.
//
//   TestPlay play;                                // by day, with two columns around him
//   play.Set({8, 6, 12}, ItemId::Sand);           // writes and announces
//   play.Tick(20);
//   EXPECT_EQ(play.Id({8, 6, 12}), ItemId::Sand);
//   play.ComeBack();                              // leaves, is saved, and enters again
//
// It grows with the game: whatever several tests of rules need belongs here, not into fixtures beside it.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Vec.h"
#include "items/Item.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "native/Light.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/PanelOptions.h"
#include "shell/ports/PanelType.h"
#include "tests/support/RecordingEffects.h"

namespace Qel::Quarvo {

class Entity;
class ClientPlayerController;
class GameData;
class TestGame;
struct ServiceTable;

class TestPlay {
 public:
  struct Options {
    KitloCore::GameType GameType = KitloCore::GameType::Survival;
    KitloCore::WorldType WorldType = KitloCore::WorldType::Flat;
    int RenderDistance = 5;     // columns across
    bool HasWindow = false;     // off screen: keys, fingers and pads reach the screens
    int Pictures = 20;          // a second; with more, a tick takes several frames
    bool HasPlayer = false;     // dialogs that open before the world is left wait for an answer
    bool HasCreatures = false;  // whether creatures come by themselves
    KitloCore::DevicePerformance Device = KitloCore::DevicePerformance::Medium;  // weather is for High
    std::function<void(ServiceTable&)> Services;                                 // replaces services by stand-ins
    std::function<void(GameData&)> World;                                        // changes the world before he enters
    int Seed = 1;                                                                // of the random numbers of rules
    std::string Rounds = {};  // address of the server that keeps the world
    std::string Server = {};  // address of the online service
    std::string Relay = {};   // address of the relay where friends meet
  };
  static constexpr int GROUND = 5;  // the top layer, of grass
  static constexpr Vector3i START{8, GROUND + 1, 8};

  TestPlay() : TestPlay(Options()) {}
  explicit TestPlay(Options options);
  ~TestPlay();

  // --- Time
  void Tick(int count = 1);
  // Runs ticks until `test` holds; std::runtime_error when it never does.
  void TickUntil(const std::function<bool()>& test, int ticks = 2000);
  // The same for what a network does in its own time. False: it has not within a minute.
  bool WaitFor(const std::function<bool()>& test);

  // --- Blocks, where the player is
  void Set(Vector3i place, BlockData block);
  void Set(Vector3i place, ItemId id, uint8_t variant = 0) { Set(place, BlockData(id, variant)); }
  void Fill(Vector3i from, Vector3i to, BlockData block);  // both corners are included
  BlockData At(Vector3i place);
  ItemId Id(Vector3i place) { return At(place).ItemId(); }
  LightData Light(Vector3i place);

  // --- Columns. An unloaded one is away until Load(), which brings back what a save keeps of it.
  void Unload(Vector3i place);
  void Load();

  // --- The player. He holds what he was given last, and a block counts as its middle.
  ItemPtr Give(ItemId id, int count = 1, uint8_t variant = 0);
  int Carries(ItemId id);
  void EndTasks();                            // completes all tasks: later ones would open screens and give rewards
  void Stand(Vector3i place, float yaw = 0);  // his feet are in that block; degrees, 0 looks North
  void Aim(Engine::Vec3 point);               // puts the crosshair on it, in whichever view
  void Tap(Vector3i block);  // one short touch, which uses, places or strikes; a tick passes
  void Tap(Engine::Vec3 point);
  void Hold(Vector3i block, int ticks);  // digs, eats, or draws a bow
  void Hold(Engine::Vec3 point, int ticks);

  // --- Creatures. Null: the game refuses it.
  Entity* Spawn(EntityId id, Vector3i place, std::vector<int32_t> words = {});  // `words`: AdditionalData of its kind

  // --- Leaving the world and coming back
  void ComeBack();  // leaves, is saved, and enters again
  void Crash();     // the program ends without a save, and what the disk holds is entered
  void Close();     // closes the window, which saves; then starts the program again and enters
  bool HasLeft();   // whether something led out of the world
  void GoBackIn();  // enters the world again after that
  void Save();      // saves all, and waits until it is on disk

  // --- Notes of what the rules asked for. Clear them when you like.
  RecordingSounds Sounds;
  RecordingParticles Particles;
  struct Screen {
    PanelType Type;
    PanelParams Options;
  };
  std::vector<Screen> Screens;
  bool HasShown(PanelType type) const;
  bool HasNoticed(UIElement text) const;  // at the upper edge

  IServiceLocator& Services();
  IWorld& World() { return *Services().World(); }
  IClientPlayerController& Player();
  TestGame& Game() { return *_game; }

 private:
  class NotingScreens;

  ClientPlayerController& Body();
  float CrosshairHeight();
  void Start(bool keepData);
  void Enter(std::shared_ptr<GameData> world);
  std::shared_ptr<GameData> Saved();

  const Options _options;
  std::unique_ptr<TestGame> _game;
  std::unique_ptr<NotingScreens> _screens;
};

}  // namespace Qel::Quarvo
