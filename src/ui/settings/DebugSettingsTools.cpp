// The lower half of the page for developers: reports, records, and what can be put into the world.
#include <algorithm>
#include <stdexcept>

#include "engine/ui/Image.h"
#include "generation/trees/TreeSceneGenerator.h"
#include "helpers/debug/DebugHelpers.h"
#include "helpers/game/LocalPlayer.h"
#include "render/chunklets/CullerGizmo.h"
#include "services/benchmark/ActionRecorder.h"
#include "services/benchmark/VantorHeapDump.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/BenchmarkController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/CPUAnalyzer.h"
#include "ui/developer/WorldReferences.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/DebugSettingsSubPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// Runs once, from OnCreate. ShowTools relies on it, because AddShowcase binds the _treeSide list
// that ShowTools sets.
void DebugSettingsSubPanel::AddTools() {
  AddMemoryReports();
  AddRecorder();
  AddShowcase();
  AddReferences();
  AddCPUAnalyzerPanel();
}

// Runs at each opening and again when a recording starts or stops, to bring the rows in line with
// the world and the recorder.
void DebugSettingsSubPanel::ShowTools() {
  const bool isInWorld = _container.GameInjected();
  // The order of the test matters: GameData is read only when a game is injected.
  const bool isFlat = isInWorld && _container.GameData()->WorldData.WorldType == WorldType::Flat;
  for (const char* row : {"Record", "Replay", "CullerGizmo", "NoteLand", "CompareLand", "LandState"})
    SetShown(row, isInWorld);
  for (const char* row : {"FirstBlock", "LastBlock", "GenerateBlocks", "TreeSide"}) SetShown(row, isFlat);
  SetShown("SendMemory", !_container.NetRoot()->Settings().DumpReceiver.empty());
  // Nothing can be replayed until the recorder holds at least one action.
  SetInteractable("Replay", isInWorld && !Recorder().RecordedActions().empty());
  if (const TreeSceneGenerator* tree = TreeSceneGenerator::Current())
    _treeSide->SetSilently(tree->Dict ? int(*tree->Dict) + 1 : 0);
  if (const auto picture = Engine::FindPart(Root(), "Sprite")->Find<Engine::Image>())  // one icon, from its atlas
    picture->SetPicture(_container.ResourceManager()->GetItemIcon(ItemId::Sapling));
}

void DebugSettingsSubPanel::AddMemoryReports() {
  // An empty path means that no file was written, and is told in red; otherwise the path appears
  // in green.
  const auto tell = [this](const std::filesystem::path& file) {
    SetText("MemoryState", file.empty() ? DebugHelpers::GetRedMessage("Nothing was written.")
                                        : DebugHelpers::GetGreenMessage(file.string()));
  };
  OnClick("Memory", [this, tell] { tell(VantorHeapDump::Dump(_container, true, false)); });
  OnClick("MemoryByService", [this, tell] { tell(VantorHeapDump::CreateHierarchies(_container)); });
  OnClick("SendMemory", [this] { VantorHeapDump::Dump(_container, true, true); });
}

ActionRecorder& DebugSettingsSubPanel::Recorder() const {
  return _container.Network()->BenchmarkController()->ActionRecorder();
}

void DebugSettingsSubPanel::AddRecorder() {
  Recorder();  // makes the recorder, which follows the player from now on
  AddSwitch(
      "Record", [this] { return Recorder().Now() == ActionRecorder::State::Record; },
      [this](bool on) {
        on ? Recorder().StartRecord() : Recorder().StopRecord();
        // Makes Replay available as soon as a recording has left actions behind.
        ShowTools();
      });
  OnClick("Replay", [this] {
    // Leaves the settings first, so that the replay runs over the main panel.
    UIManager::Instance().ReturnToMainPanel();
    Recorder().ReplayRecord();
  });
}

void DebugSettingsSubPanel::AddShowcase() {
  // Numbers below 0 are raised: a typed -5 is kept, and shown, as 0.
  AddNumber(
      "FirstBlock", [this] { return _blocks._sIndex; }, [this](int n) { _blocks._sIndex = std::max(n, 0); });
  AddNumber(
      "LastBlock", [this] { return _blocks._eIndex; }, [this](int n) { _blocks._eIndex = std::max(n, 0); });
  OnClick("GenerateBlocks", [this] {
    _blocks.GenerateBlocks(_container);
    // Reads the fields again, so that the page shows both indices as GenerateBlocks leaves them.
    for (const auto& show : _showFields) show();
  });

  Bind("TreeSide", _treeSide);
  std::vector<std::string> sides{"Changes belong to no tree"};
  for (const TreeSide side : KitloCore::ValuesOf<TreeSide>())
    sides.push_back("Changes belong to a tree: " + KitloCore::ToString(side));
  _treeSide->SetEntries(sides);
  WhileThere(_treeSide->Changed.Subscribe([](int entry) {
    if (TreeSceneGenerator* tree = TreeSceneGenerator::Current())
      tree->Dict = entry > 0 ? std::optional(TreeSide(entry - 1)) : std::nullopt;
  }));

  Engine::Ref<Engine::DropDown> culler;
  Bind("CullerGizmo", culler);
  // The index is cast to CullerGizmo::Choice, so these texts must stay in the order of its values.
  culler->SetEntries(
      {"No lines around sections", "Boxes of sections", "Faces that the view has passed", "Connections between faces"});
  culler->SetSilently(int(CullerGizmo::Shown));
  WhileThere(culler->Changed.Subscribe([](int entry) { CullerGizmo::Show(CullerGizmo::Choice(entry)); }));
}

void DebugSettingsSubPanel::AddReferences() {
  // Takes x and z of the player's chunk and drops the height. It is worked out at each click, so
  // NoteLand and CompareLand concern the same column only if the player is still in it.
  const auto column = [this] {
    const Vector3i corner = LocalPlayer(_container)->CurrentPosChunk();
    return Vector2i(corner.x, corner.z);
  };
  // Wraps a land tool as a click handler: the text it returns goes to LandState, and a
  // std::runtime_error appears there in red instead of leaving the handler. Other exceptions pass
  // through. The world must exist, which is why ShowTools hides these buttons outside one.
  const auto onClick = [this](const char* button, std::function<std::string(IWorld&)> run) {
    OnClick(button, [this, run = std::move(run)] {
      try {
        SetText("LandState", run(*_container.World()));
      } catch (const std::runtime_error& failure) {
        SetText("LandState", DebugHelpers::GetRedMessage(failure.what()));
      }
    });
  };
  onClick("NoteLand", [column](IWorld& world) {
    GeneratorTester::SaveChunk(world, column());
    LiquidChecker::SaveWaterBlocks(world);
    LiquidChecker::SaveLavaBlocks(world);
    return "Noted.";
  });
  onClick("CompareLand", [column](IWorld& world) {
    // Filling an array runs all three checks even if the first finds a difference; joining them
    // with && would skip the later ones.
    const bool areAlike[] = {GeneratorTester::CheckChunk(world, column()), LiquidChecker::CheckWater(world),
                             LiquidChecker::CheckLava(world)};
    return std::ranges::count(areAlike, false) == 0 ? DebugHelpers::GetGreenMessage("Nothing has changed.")
                                                    : DebugHelpers::GetRedMessage("The log tells what has changed.");
  });
}

void DebugSettingsSubPanel::AddCPUAnalyzerPanel() {
  OnClick("MathTest", [this] { SetPlainText("MathTestResult", CPUAnalyzer::CPUMathTest(52000).ToString()); });
  // Sizes are held between 0 and 100000, so a typed 250000 becomes 100000.
  AddNumber(
      "SortingTestArraySize", [this] { return _sortingTestArraySize; },
      [this](int n) { _sortingTestArraySize = std::clamp(n, 0, 100'000); });
  AddNumber(
      "SortingTestCyclesCount", [this] { return _sortingTestCyclesCount; },
      [this](int n) { _sortingTestCyclesCount = std::max(n, 0); });
  // The test runs inside the click, so a large array with many cycles holds up the main thread
  // until the result is there.
  OnClick("SortingTest", [this] {
    SetPlainText("SortingTestResult",
                 CPUAnalyzer::CPUSortingTest(_sortingTestCyclesCount, _sortingTestArraySize).ToString());
  });
}

}  // namespace Qel::Quarvo
