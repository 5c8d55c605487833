/*
 * Measures what markers, signs, quest hooks and two screens cost while a player stands in the
 * world. PlayMarkers adds its load step by step and never takes it away, so each row of frame
 * costs includes what came before: first nothing, then the places, then the signs on top.
 * LookAround collects the frame costs in a FrameCost, and TimeScreen times the opening and closing
 * of a screen.
 */
#include "benchmarks/MarkersScene.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <memory>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/memory/Allocations.h"
#include "engine/frame/Application.h"
#include "engine/frame/Routine.h"
#include "engine/gfx/Graphics.h"
#include "engine/ui/Ui.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/fixtures/SignGO.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr int PICTURES = 200, SIGNS = 500, HOOKS = 100'000;

template <class F>
double Milliseconds(F&& run) {
  const auto begin = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
}

// Collects one value a frame for time and allocations, but keeps only the latest number of draw
// calls.
struct FrameCost {
  std::vector<double> Times = {};
  std::vector<uint64_t> Allocated = {};
  int Draws = 0;

  // Times one call of Prepare, not the whole frame. Times may grow between the two allocation
  // readings and add a request now and then; the middle value in Print is not moved by that.
  void Add() {
    const uint64_t before = Allocations();
    Times.push_back(Milliseconds([] { Engine::Ui::Prepare(); }));
    Allocated.push_back(Allocations() - before);
    Draws = int(Engine::Graphics::LastFrame().Draws);
  }
  // Needs at least one Add before it, as it reads the middle element. Sorting in place loses the
  // order of the frames.
  void Print(const char* name) {
    std::ranges::sort(Times);
    std::ranges::sort(Allocated);
    std::printf("%-24s screens %.3f ms, %d allocations; %d draw calls in all\n", name, Times[Times.size() / 2],
                int(Allocated[Allocated.size() / 2]), Draws);
  }
};

// Measures frames while the player looks around on the spot.
Engine::Routine LookAround(ClientPlayerController& player, const char* name) {
  FrameCost cost;
  for (int i = 0; i < PICTURES; ++i) {
    // Sweeps from -20 to 19 and jumps back, five times in 200 frames, so that marks move across
    // the screen and in and out of view.
    player.PutLook(float(i % 40) - 20, 0);
    co_await Engine::NextFrame();
    cost.Add();
  }
  cost.Print(name);
}

// Opens and closes the screen twice in a row, so that work done only for the first opening shows
// as the difference. No frame passes in between: the times cover the calls themselves, not what a
// screen does later. Each opening gets its own copy of the options.
template <class Options>
void TimeScreen(const char* name, PanelType type, Options options) {
  for (const char* time : {"first", "again"}) {
    const double opened = Milliseconds([&] { UIManager::Instance().Show(type, Options(options)); });
    const double closed = Milliseconds([] { UIManager::Instance().RaiseBackClicked(false); });
    std::printf("%-24s %s: opens in %.2f ms, closes in %.2f ms\n", name, time, opened, closed);
  }
}

Engine::Routine PlayMarkers(ClientPlayerController& player) {
  IServiceLocator& services = *IServiceLocator::Instance;
  co_await Engine::Seconds(1);
  Engine::Routine before = LookAround(player, "no places");
  co_await before;
  for (int i = 0; i < PositionMarkerManager::MaxUserMarkers; ++i) {
    // Spreads the places 5 blocks apart along x, at four heights, 40 blocks away: i = 5 lies at x
    // - 10 and 4 up.
    const Vector3i place = player.CurrentPosWorld() + Vector3i(i * 5 - 35, i % 4 * 4, 40);
    services.PositionMarkerManager()->Add(
        DimensionType::Upper, std::make_shared<PositionMarker>(PositionMarker{
                                  .Name = "Place", .Color = {1, 0.8f, 0.2f}, .Position = place, .MustBeShown = true}));
  }
  services.PositionMarkerManager()->CreateOrUpdateDeathMarker(DimensionType::Upper,
                                                              player.CurrentPosWorld() + Vector3i(0, 3, 30));
  Engine::Routine marked = LookAround(player, "16 places");
  co_await marked;

  std::vector<std::unique_ptr<SignGO>> signs;
  for (int i = 0; i < SIGNS; ++i) {
    // Two walls of signs, 25 wide and 10 high, 4 blocks apart. Sign 260 is in the second wall, in
    // its lowest row, at x - 2 and z + 16.
    const Engine::Vec3 place = player.TrPosition() + Engine::Vec3(i % 25 - 12, i / 25 % 10, 12 + i / 250 * 4);
    signs.push_back(std::make_unique<SignGO>(services, DimensionType::Upper, place, Engine::NO_ROTATION));
    signs.back()->SetText("Sign " + std::to_string(i) + "\nof many");
  }
  Engine::Routine written = LookAround(player, "500 signs");
  co_await written;

  if (QuestsJournal* journal = player.QuestsJournal()) {
    const double hooks = Milliseconds([&] {
      for (int i = 0; i < HOOKS; ++i) journal->ProcessBuild(ItemId::Stone, 0);
    });
    // One call is too short to time, so the total is divided: 50 ms for 100,000 calls would be 0.5
    // us each.
    std::printf("%-24s %.3f us\n", "a hook without a match", hooks * 1000 / HOOKS);
    // Added after the hooks were timed, so the sixty finished tasks weigh on the journal's screen
    // alone.
    for (int id = 0; id < 60; ++id) player.PlayerData().CompletedQuests.push_back(id);
    QuestJournalPanelOptions tasks;
    tasks.QuestsJournal = journal;
    TimeScreen("journal, sixty tasks", PanelType::QuestJournalPanel, tasks);
  }
  MinimapPanelOptions map;
  map.Player = &player;
  TimeScreen("map", PanelType::MinimapPanel, map);
  co_await Engine::Seconds(1);
  Engine::Application::Current().Quit();
  co_await Engine::Seconds(60);  // the signs stay for the last picture
}

}  // namespace

int RunMarkers(const CommandLine& line) {
  return PlayWorld(line, [](ClientPlayerController& player, FrameTimes&) { return PlayMarkers(player); });
}

}  // namespace Qel::Quarvo
