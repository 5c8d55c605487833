/*
 * Measures the menu of the real game on a folder filled with saved worlds. The constructor of Menu
 * writes the worlds, starts the game and runs frames until a panel is active; Run then measures
 * rest, the list, the catalogue and changes of language, in that order. Frames are run by hand
 * with RunFrame, so each phase decides how many belong to it. All phases share one FrameTimes,
 * which Print empties for the next.
 */
#include "benchmarks/WorldsScene.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "app/FrameTimes.h"
#include "app/Game.h"
#include "app/ServiceLocator.h"
#include "benchmarks/TemporaryFolder.h"
#include "benchmarks/memory/Allocations.h"
#include "engine/Modules.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/RecyclingGrid.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/settings/PrefsManager.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {

namespace {

constexpr int SAVED_WORLDS = 300, RESTING_FRAMES = 300, SCROLLING = 400;  // frames
constexpr float SCROLL_SPEED = 3000;                                      // units a second
namespace Files = Engine::Files;

Engine::ApplicationOptions Options(const std::filesystem::path& data) {
  Engine::ApplicationOptions options;
  options.Picture = Engine::ApplicationOptions::Output::Offscreen;
  options.Width = 1280;
  options.Height = 720;
  options.DataFolder = data.string();
  return options;
}

void SaveWorlds() {
  // One picture is drawn and encoded once, and the same bytes serve as the icon of every world.
  Engine::Bitmap picture(640, 480);
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x)
      picture.Set(x, y, {uint8_t(x / 3), uint8_t(y / 2), uint8_t((x * y) >> 6), 255});
  const std::vector<std::byte> jpeg = picture.EncodeJpeg();
  for (int id = 1; id <= SAVED_WORLDS; ++id) {
    GameData game;
    WorldData& world = game.WorldData;
    world.WorldId = id;
    world.WorldName = "World " + std::to_string(id) + "$" + std::to_string(id);
    // Each world is a billion units later than the one before, so no two share a time.
    world.LastTimePlayed = 638'000'000'000'000'000 + id * int64_t(1'000'000'000);
    game.GetPlayerData("");
    const std::vector<uint8_t> record = WorldSerializer::Serialize(game);
    const auto icon = PathHelper::WorldExtraFilePath("icon.jpg", id, PathHelper::PathType::Screenshot);
    // The folder has to exist before the icon is written into it.
    Files::CreateFolder(icon.parent_path());
    Files::Write(icon, jpeg);
    Files::Write(PathHelper::WorldPath({}, id) / "level", std::as_bytes(std::span(record)));
  }
}

class Menu {
 public:
  Menu() : _app(Options(_data.Path())), _modules(_app) {
    // The worlds are on disk before the game is made.
    SaveWorlds();
    _service.SetPageSize(SAVED_WORLDS);
    _game.emplace(_app, GameOptions{.Device = KitloCore::DevicePerformance::High, .Server = _service.Address()});
    PrefsManager::I().ComicsWatched.Set(true);
    PrefsManager::I().FirstEnter.Set(true);
    // Start alone does not bring up the menu; the frames below do. The wait also asks for an
    // active panel, as Run opens others right away.
    _game->Start();
    while (!_game->Locator().MenuInjected() || !UIManager::Instance().ActivePanel()) _app.RunFrame();
    _times.emplace(_app.Frames());
    _times->Start();
  }

  void Run() {
    Rest();
    WorldsPanelOptions own, shared;
    own.WorldType = {GameType::Survival, GameType::Creative};
    OpenAndScroll("the list", std::move(own));
    // Leaves the first list before the catalogue opens. Both use the same panel type, and the wait
    // in OpenAndScroll finds banners by name only.
    UIManager::Instance().RaiseBackClicked();
    shared.SharedWorlds = {.Category = "TopLikes", .PageStartIndex = 1, .PageEndIndex = SAVED_WORLDS};
    OpenAndScroll("the catalogue", std::move(shared));
    for (const auto language : {KitloCore::SystemLanguage::German, KitloCore::SystemLanguage::Thai})
      std::printf("a change to %s takes %.1f ms (limit 100)\n", KitloCore::ToString(language).c_str(),
                  Milliseconds([&] {
                    _game->Locator().LocalizationController()->ChangeLanguage(language);
                    // One frame belongs to the measured time, so work that the change leaves to
                    // the next frame counts too.
                    _app.RunFrame();
                  }));
  }

 private:
  template <class F>
  static double Milliseconds(F&& run) {
    const auto begin = std::chrono::steady_clock::now();
    run();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
  }

  void OpenAndScroll(const char* what, WorldsPanelOptions worlds) {
    // The time runs until the first banner exists, not until all are there.
    const double opened = Milliseconds([&] {
      UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(worlds));
      while (!Engine::FindByPath("WorldBanner(Clone)")) _app.RunFrame();
    });
    std::printf("%s is there after %.0f ms (limit 200)\n", what, opened);
    // Thirty more frames take in the work that follows the first banner; they are printed together
    // with the opening.
    for (int i = 0; i < 30; ++i) _app.RunFrame();
    Print("opening", "longest, limit 8", 1);
    const auto grid = Engine::FindPart(Engine::FindByPath("WorldsBannersPanel"), "Grid")->Find<Engine::RecyclingGrid>();
    grid->ScrollTo(SAVED_WORLDS - 1, SCROLL_SPEED);
    // The number of frames is fixed and does not depend on whether the grid has arrived at its
    // last entry.
    for (int i = 0; i < SCROLLING; ++i) _app.RunFrame();
    Print("scrolling", "longest, limit 8", 1);
  }

  void Rest() {
    for (int i = 0; i < RESTING_FRAMES; ++i) _app.RunFrame();
    // The first 300 frames let the menu settle and are thrown away; the next 300 are measured.
    _times->Clear();
    std::vector<uint64_t> allocations;
    for (int i = 0; i < RESTING_FRAMES; ++i) {
      const uint64_t before = Allocations();
      _app.RunFrame();
      // The difference is taken before push_back runs, so allocations by the growing vector itself
      // are not counted.
      allocations.push_back(Allocations() - before);
    }
    std::ranges::sort(allocations);
    Print("a menu at rest", "median, limit 0.5", 0.5f);
    // The median, entry 150 of 300, keeps single busy frames from shifting the figure.
    std::printf("%d allocations a frame\n", int(allocations[allocations.size() / 2]));
  }

  // `part` picks the frame to report: callers pass 0.5 for the median and 1 for the longest.
  void Print(const char* what, const char* which, float part) {
    std::printf("%s: %.2f ms of the main thread (%s)\n", what, double(_times->WholeFrame(part)), which);
    _times->Print(stdout);
    _times->Clear();
  }

  // The order matters: _app is built from the path of _data, and _modules from _app. Destruction
  // runs backwards, so the times and the game go before the application, and the folder goes last.
  TemporaryFolder _data;
  Tools::OnlineService _service;
  Engine::Application _app;
  Engine::Modules _modules;
  std::optional<Game> _game;
  std::optional<FrameTimes> _times;
};

}  // namespace

// The limits are only printed; the result is 0 whatever the times are.
int RunWorlds() {
  Menu().Run();
  return 0;
}

}  // namespace Qel::Quarvo
