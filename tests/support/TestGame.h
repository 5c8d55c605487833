// The whole game in a test: real scenes, phases and services, without a window, on the virtual clock, in a data folder
// of its own that starts empty.
//
//   TestGame game;                  // in the menu
//   game.Enter();                   // a new flat world; the services of the game phase are there
//   game.Locator().World()->...
//   game.Leave();                   // saved, and in the menu again
//
// Stand-ins: GameOptions options; options.Services.Replace("Generator", ...); TestGame game(options);
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "app/Game.h"
#include "app/ServiceLocator.h"
#include "core/DebugQel.h"
#include "engine/Modules.h"
#include "engine/frame/Application.h"
#include "shell/GameData.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

class TestGame {
 public:
  using Output = Engine::ApplicationOptions::Output;

  // Keys and mouse need an off-screen picture.
  explicit TestGame(GameOptions options = {}, float frame = 0.05f, bool keepData = false, Output output = Output::None)
      : _app(Options(frame, keepData, output, !(options.Server + options.Rounds + options.Relay).empty())),
        _modules(_app),
        _game(_app, std::move(options)) {
    Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
    PrefsManager::I().ComicsWatched.Set(true);  // the menu opens at once
    _game.Start();
    RunUntil([this] { return Locator().MenuInjected(); });
  }

  Engine::Application& App() { return _app; }
  ServiceLocator& Locator() { return _game.Locator(); }

  void Run(int frames = 1) {
    for (int i = 0; i < frames; ++i) _app.RunFrame();
  }
  void RunUntil(const std::function<bool()>& test, int frames = 10'000) {
    for (int i = 0; i < frames; ++i) {
      if (test()) return;
      Run();
    }
    throw std::runtime_error("It does not come, however long one waits");
  }

  void Enter(std::shared_ptr<GameData> world = NewWorld()) {
    Locator().SetGameData(std::move(world));
    Locator().LoadGame();
    RunUntil([this] { return Locator().GameInjected(); });
  }
  void Leave() {
    Locator().LeaveWorldRequest();
    RunUntil([this] { return Locator().MenuInjected(); });
  }
  void Quit() {  // ends the program as a closed window does
    _app.Quit();
    for (int i = 0; i < 10'000; ++i)
      if (!_app.RunFrame()) return;
    throw std::runtime_error("The program does not end");
  }

  static std::shared_ptr<GameData> NewWorld() {
    auto game = std::make_shared<GameData>();
    game->WorldData.WorldId = 1;
    game->WorldData.WorldName = "Home$1";
    game->WorldData.WorldType = WorldType::Flat;
    game->WorldData.GameType = GameType::Creative;
    game->WorldData.WorldSpawnPosition = {8, 126, 8};
    game->WorldData.IsNew = true;
    return game;
  }

 private:
  static Engine::ApplicationOptions Options(float frame, bool keepData, Output output, bool useNetwork) {
    Engine::ApplicationOptions options;
    options.Picture = output;
    options.Width = 320;
    options.Height = 180;
    options.DataFolder = testing::TempDir() + "quarvo_" +
                         testing::UnitTest::GetInstance()->current_test_info()->test_suite_name() + "_" +
                         testing::UnitTest::GetInstance()->current_test_info()->name();
    if (!keepData) std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = frame;
    options.UseNetwork = useNetwork;
    return options;
  }

  Engine::Application _app;
  Engine::Modules _modules;
  Game _game;
};

}  // namespace Qel::Quarvo
