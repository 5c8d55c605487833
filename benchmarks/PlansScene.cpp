/*
 * Measures what blueprint guides cost per frame, or shows a cabin partly built when a picture is
 * wanted. RunPlans chooses between DoPlans and ShowGuide. DoPlans times the list of plans, laying
 * and removing the largest plan, moving it about, and twenty open guides, and prints each figure
 * beside its budget. Measures wraps the shared FrameTimes, which is cleared before each
 * measurement, so measurements must run one after another. Several results are differences between
 * medians, which leaves only what the guides add.
 */
#include "benchmarks/PlansScene.h"

#include <memory>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/Budget.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/camera/IBlueprintMarker.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/guides/BlueprintEntity.h"
#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/ui/RecyclingGrid.h"
#include "helpers/paths/PathHelper.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IControllable.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;
using Rotation = Blueprint::Rotation;

constexpr int TURF = 5;  // the top layer of flat land
constexpr DimensionType UPPER = DimensionType::Upper;

BlueprintManager& Guides() { return *Locator().BlueprintManager(); }

// The largest plan that is allowed, with some 10,000 blocks.
BlueprintPtr Largest() {
  // The cube has 32,768 cells, and those whose coordinates add up to a multiple of 3 hold planks:
  // 10,922 of them, in four variants by height.
  constexpr int EDGE = 32;
  auto plan = std::make_shared<Blueprint>();
  plan->Size = {EDGE, EDGE, EDGE};
  for (int y = 0; y < EDGE; ++y)
    for (int x = 0; x < EDGE; ++x)
      for (int z = 0; z < EDGE; ++z)
        plan->Items.push_back((x + y + z) % 3 ? BlockData() : BlockData(ItemId::Wooden_Planks, uint8_t(y % 4)));
  return plan;
}

// Walls of planks on a floor of stone, with a door, windows and a roof.
BlueprintPtr Cabin() {
  using enum KitloCore::ItemId;
  using KitloCore::Direction;
  constexpr int WIDTH = 7, HEIGHT = 6, DEPTH = 7;
  auto plan = std::make_shared<Blueprint>();
  plan->Size = {WIDTH, HEIGHT, DEPTH};
  plan->SetName("Cabin");
  // One item for each cell, by height, then x, then z. Both plans are filled in this order.
  for (int y = 0; y < HEIGHT; ++y)
    for (int x = 0; x < WIDTH; ++x)
      for (int z = 0; z < DEPTH; ++z) {
        // A ring one cell in from the edge, at 1 and 5 of 0 to 6; the outermost cells stay free
        // for the eaves.
        const bool isWall =
            (x == 1 || x == WIDTH - 2 || z == 1 || z == DEPTH - 2) && x > 0 && z > 0 && x < WIDTH - 1 && z < DEPTH - 1;
        // Later conditions replace earlier ones, so their order counts: the window at x 3, z 1 is
        // overwritten by the door.
        BlockData block;
        if (y == 0) block = {Cobblestone, 0};
        if (y > 0 && y < 4 && isWall) block = {Wooden_Planks, 0};
        if (y == 2 && isWall && (x == 3 || z == 3)) block = {Glass, 0};
        // Two halves: variant 0 at height 1 and variant 1 above it.
        if (z == 1 && x == 3 && (y == 1 || y == 2))
          block = BlockData(Wooden_door, uint8_t(y - 1)).WithWidth(2).WithFace(Direction::South);
        // The distance to the nearer side: 0 at x 0 and 6, 3 in the middle. The stairs climb with
        // it, rim 0 at height 4 and rim 1 at height 5, and planks close the gap from x 2 to 4.
        const int rim = std::min(x, WIDTH - 1 - x);
        if (y >= 4 && rim == y - 4)
          block = BlockData(Oak_Wood_Stairs, 0)
                      .WithFace(x < WIDTH / 2 ? Direction::West : Direction::East)
                      .WithAdditional(0x80);
        if (y == HEIGHT - 1 && rim >= 2) block = {Wooden_Planks, 1};
        plan->Items.push_back(block);
      }
  return plan;
}

// Takes the last guide in the list to be the one just created, so nothing else may add a guide in
// between. The id lets the caller finish or remove it later.
KitloCore::Guid Lay(const BlueprintPtr& plan, Vector3i place) {
  Guides().CreateBlueprintInstance(Blueprint::Build(Locator(), plan, UPPER, place, false, Rotation::Degree0));
  return Guides().Guides().back()->Guid;
}

// Keeps only a reference to the times, which must outlive it and must not be cleared by others
// during a measurement.
class Measures {
 public:
  explicit Measures(FrameTimes& times) : _times(times) { _times.Start(); }

  // Prints the longest frame after `work`, without what the meshes on workers take.
  template <class F>
  Routine Longest(const char* what, F work) {
    // Cleared right before the work, so the frame that carries it is counted among the twenty.
    _times.Clear();
    work();
    for (int frame = 0; frame < 20; ++frame) co_await Engine::NextFrame();
    PrintBudget(what, double(_times.WholeFrame(1)), 20, "ms");
    // Lets what the work set off settle before the next measurement.
    co_await Engine::Seconds(1);
  }
  // The median time of a frame while `each` runs in every one.
  template <class F>
  Routine Median(float& time, F each) {
    // Many frames and the median, so that a few slow ones do not count. The result goes into the
    // caller's variable, which has to live until the routine ends.
    constexpr int FRAMES = 400;
    _times.Clear();
    for (int frame = 0; frame < FRAMES; ++frame) {
      each();
      co_await Engine::NextFrame();
    }
    time = _times.WholeFrame(0.5f);
  }

 private:
  FrameTimes& _times;
};

// Builds the next block that a guide asks for: real blocks and ghosts in turn, so that all frames but one have the same
// work.
void BuildNext(ClientPlayerController& player) {
  for (const BlueprintEntity* mark : BlueprintEntity::ActiveEntities())
    if (mark->HasSelection()) {
      BlueprintWorldExtention::BuildBlock(player, UPPER, mark->WorldSelectionPos(), Locator(), nullptr, false);
      // One block per call. It also leaves the loop before the list of guides is used again after
      // a build.
      return;
    }
}

void ChangeElsewhere(Vector3i from, bool isOn) {
  Site site;
  // Both corners belong to the box, so this is 10 * 10 * 10 = 1,000 blocks.
  site.Fill(from, from + Vector3i(9, 9, 9), isOn ? ItemId::Glass : ItemId::Air);
  site.Done();
}

void SavePlans(int count) {
  Engine::Bitmap picture(300, 188);
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x) picture.Set(x, y, {uint8_t(x), uint8_t(y), uint8_t((x * y) >> 6), 255});
  // Encoded once and written for each plan, so that every entry of the list has an icon of its own
  // to load.
  const std::vector<std::byte> icon = picture.EncodePng();
  for (int i = 0; i < count; ++i) {
    Blueprint plan = *Cabin();
    plan.SetName("Cabin " + std::to_string(i));
    BlueprintSerializationExtentions::Serialize(plan, false);
    const auto file = PathHelper::BlueprintExtraFilePath("icon.png", plan.Uid(), PathHelper::PathType::Screenshot);
    // The folder has to be there before the icon is written into it.
    Engine::Files::CreateFolder(file.parent_path());
    Engine::Files::Write(file, icon);
  }
}

Routine Browse(FrameTimes& times) {
  constexpr int PLANS = 300, OPENING = 60, SCROLLING = 400;  // plans, frames, frames
  SavePlans(PLANS);
  UIManager& screens = UIManager::Instance();
  // Creating the panel, like saving the plans, falls before the times are cleared and is not
  // counted.
  screens.GetPanel(PanelType::BlueprintsBannersPanel, true);  // creates the panel before the measurement begins
  co_await Engine::Seconds(1);
  times.Clear();
  screens.Show(PanelType::BlueprintsBannersPanel,
               ValueOptions(SharedEditModel{.Category = BlueprintsBannersPanel::LocalCategory}));
  for (int frame = 0; frame < OPENING; ++frame) co_await Engine::NextFrame();
  const Panel& browser = *screens.ActivePanel();
  // Goes to the last plan, so the grid has to pass through the whole list while frames are timed.
  Engine::FindPart(browser.Root(), "Grid")->Find<Engine::RecyclingGrid>()->ScrollTo(PLANS - 1, 3000);
  for (int frame = 0; frame < SCROLLING; ++frame) co_await Engine::NextFrame();
  // The longest of the 460 frames, opening and scrolling together.
  PrintBudget("the list of 300 plans: longest frame", double(times.WholeFrame(1)), 8, "ms");
  screens.RaiseBackClicked();
}

Routine DoPlans(ClientPlayerController& player, FrameTimes& times) {
  Measures measures(times);
  // The corner is just above the turf; the changing blocks are 30 away in x and z and at height
  // 60, clear of the guides.
  const Vector3i at = player.CurrentPosWorld(), corner(at.x + 4, TURF + 1, at.z + 4), far(at.x - 30, 60, at.z - 30);
  const auto nothing = [] {};
  const BlueprintPtr largest = Largest();
  PrintBudgetHead();
  Routine list = Browse(times);
  co_await list;
  KitloCore::Guid guide;
  // Two rounds, each laying the plan anew: the first finishes it, the second wipes it. The first
  // letter of the text tells them apart, so a new wording must keep it.
  for (const char* end : {"finished at once: longest frame", "taken away: longest frame"}) {
    Routine lay =
        measures.Longest("the largest plan laid as a guide: longest frame", [&] { guide = Lay(largest, corner); });
    co_await lay;
    Routine go = measures.Longest(
        end, [&] { end[0] == 'f' ? Guides().CompleteAndRemove(guide) : Guides().WipeBlueprintBlocks(guide); });
    co_await go;
  }

  float quiet = 0, busy = 0, withGuides = 0, busyWithGuides = 0, building = 0, moving = 0;
  bool isOn = false;
  // Fills and clears in turn. A measurement has 400 frames, an even number, so it ends with the
  // box empty again.
  const auto change = [&] { ChangeElsewhere(far, isOn = !isOn); };
  Routine first = measures.Median(quiet, nothing);
  co_await first;
  Routine second = measures.Median(busy, change);
  co_await second;
  IBlueprintCameraController& camera = *Locator().BlueprintCamera();
  camera.StartPlace(largest);
  int step = 0;
  Routine moved = measures.Median(moving, [&] {  // by a block in every frame, which is faster than any player
    camera.Controls().Move({0, 1});
    // Cycles through eight neighbouring places, so the marker is somewhere else in each frame.
    camera.Marker().Place(corner + Vector3i(++step % 8, 0, 0), BlockData());
  });
  co_await moved;
  camera.Disable();
  co_await Engine::Seconds(1);
  Routine again = measures.Median(quiet, nothing);  // right before the guides: others may use the machine, too
  co_await again;
  // Five in a row and four rows, 9 apart, which leaves two free blocks between cabins of 7. Number
  // 7 is at (18, 0, 9) from the corner.
  for (int i = 0; i < 20; ++i) Lay(Cabin(), corner + Vector3i(i % 5 * 9, 0, i / 5 * 9));
  co_await Engine::Seconds(2);
  Routine third = measures.Median(withGuides, nothing);
  co_await third;
  Routine fourth = measures.Median(busyWithGuides, change);
  co_await fourth;
  // The floors alone have 20 * 49 = 980 blocks, so 400 frames do not run out of work.
  Routine fifth = measures.Median(building, [&] { BuildNext(player); });
  co_await fifth;
  // From here on, quiet is the second measurement, taken right before the guides were laid.
  PrintBudget("the largest box moved about: each frame", double(moving - quiet), 0.5, "ms");
  PrintBudget("one ghost built by hand", double(building - withGuides), 0.3, "ms");
  PrintBudget("20 open guides, nothing changes: each frame", double(withGuides - quiet), 0.05, "ms");
  // Takes off both the guides at rest and the change itself. With quiet 2, busy 3, guides 2.1 and
  // both 3.2 ms, it is 1.1 - 1 = 0.1 ms.
  PrintBudget("the same while 1,000 blocks elsewhere change", double(busyWithGuides - withGuides - (busy - quiet)), 0.1,
              "ms");
}

Routine ShowGuide(ClientPlayerController& player) {
  const Vector3i at = player.CurrentPosWorld();
  // Three to the left centres the cabin, which is 7 wide, on the player, who looks along +z at the
  // end.
  Lay(Cabin(), {at.x - 3, TURF + 1, at.z + 6});
  // At most one block per frame. Floor and walls need more than 75, so the guide is still open in
  // the picture.
  for (int i = 0; i < 75; ++i) {
    co_await Engine::NextFrame();
    BuildNext(player);
  }
  player.PutLook(0, 0);
  co_await Engine::Seconds(1);
}

}  // namespace

int RunPlans(const CommandLine& line) {
  CommandLine yard = line;
  yard.World.IsFlat = true;
  if (!yard.World.Time) yard.World.Time = 5000;
  // Decided by whether a picture is asked for; without one, the measurements run.
  const bool isDrawn = line.Application.Picture != Engine::ApplicationOptions::Output::None;
  return PlayWorld(yard, [=](ClientPlayerController& player, FrameTimes& times) {
    return isDrawn ? ShowGuide(player) : DoPlans(player, times);
  });
}

}  // namespace Qel::Quarvo
