/*
 * Sets out one variant of each placeable item on flat land and photographs them twelve at a time.
 * Run moves the camera to a fresh strip of land, waits until it is there, lets SetOut place the
 * items and then saves the picture and prints which items it shows. The placing itself is
 * PlaceItem from the placing table, with the same spots, so the pictures show what the table
 * describes.
 */
#include "benchmarks/PlacingScene.h"

#include <cstdio>
#include <string>

#include "app/CommandLine.h"
#include "app/ViewCheck.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/PlacingTable.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "input/hands/HandsController.h"
#include "items/Item.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;
using Engine::Vec3;

// Items stand in rows that run East. Each has a place on the ground, and a stone in the air with one on every side.
struct Show {
  static constexpr int COLUMNS = 3, ROWS = 4, IN_PICTURE = COLUMNS * ROWS;
  // A floor reaches 1 to each side and the items round the stone reach from 3 to 5, so a step of 8
  // leaves one free column between neighbours.
  static constexpr int STEP_X = 8, STEP_Z = 5;
  static constexpr Vector3i FIRST{-8, 7, 4}, STONE{4, 1, 0};  // above the grass of flat land

  static void SetOut(const Item& item, Vector3i place, IServiceLocator& game);
  static Routine Run(ClientPlayerController& player);
};

void Show::SetOut(const Item& item, Vector3i place, IServiceLocator& game) {
  const std::span<const PlacingSpot> spots = PlacingSpots();
  // The plain stone floor comes first, then the awkward ones. A refusal goes on to the next floor,
  // which is laid over the last.
  for (const PlacingSpot& floor : spots)  // the first floor that the item accepts
    if (floor.Hit == Vector3i::Down && PlaceItem(item, floor, place, game)) break;
  // Spots 1 to 5 are the four walls and the ceiling. Subtracting Hit makes the aimed cell the same
  // stone each time, with the items all round it.
  for (const PlacingSpot& side : spots.subspan(1, 5)) PlaceItem(item, side, place + STONE - side.Hit, game);
}

Routine Show::Run(ClientPlayerController& player) {
  IServiceLocator& game = *IServiceLocator::Instance;
  std::vector<const Item*> items;  // one variant of each
  // Compares only with the item kept last, so variants are merged when they follow each other in
  // the catalogue.
  for (const Item* item : PlaceableItems())
    if (items.empty() || items.back()->ItemId != item->ItemId) items.push_back(item);
  player.HandsController()->SetIsShown(false);
  for (size_t first = 0, picture = 0; first < items.size(); first += IN_PICTURE, ++picture) {
    // Each picture moves on by (4 + 1) * 5 = 25 blocks. The eyes of the second are at z 21, past
    // the last row of the first at 19, so earlier items are behind the camera.
    const Vector3i corner = FIRST + Vector3i(0, 0, int(picture) * (ROWS + 1) * STEP_Z);
    const Vec3 eyes(float(corner.x) + (COLUMNS - 0.5f) * STEP_X / 2, float(corner.y) + 11, float(corner.z) - 8);
    const double start = Engine::Time::Now();
    // At least a second, then for as long as land is missing; there is no upper limit.
    while (Engine::Time::Now() < start + 1 || !MissingInView(game).empty()) {
      player.CarryEyesTo(eyes);
      player.PutLook(0, 38);
      co_await Engine::NextFrame();
      if (!game.GameInjected()) co_return;
    }
    std::string names;
    for (size_t i = first; i < std::min(first + IN_PICTURE, items.size()); ++i) {
      // The eighth item of a picture has index 7 and lands in column 1, row 2.
      const int column = int(i - first) % COLUMNS, row = int(i - first) / COLUMNS;
      SetOut(*items[i], corner + Vector3i(column * STEP_X, 0, row * STEP_Z), game);
      names += (column ? ", " : "\n  ") + ToString(items[i]->ItemId) + " " + std::to_string(items[i]->DecorId);
    }
    co_await Engine::Seconds(1);
    if (!game.GameInjected()) co_return;
    // This has to follow the last placement, since setting an item can open a panel over the view.
    game.UIManager()->ReturnToMainPanel();  // signs ask for their text
    game.UIManager()->SetHudVisible(false);
    co_await Engine::Seconds(0.5f);
    if (!game.GameInjected()) co_return;
    const std::string file = "placing-" + std::to_string(picture) + ".png";
    Engine::Files::Write(file, Engine::Screen::Capture().EncodePng());
    std::printf("%s, from the front:%s\n", file.c_str(), names.c_str());
    std::fflush(stdout);
  }
}

}  // namespace

int RunPlacing(const CommandLine& line) {
  CommandLine yard = line;
  yard.World.IsFlat = true;
  yard.FreeCamera = true;
  if (!yard.World.Time) yard.World.Time = 5000;
  if (yard.RenderDistance == 0) yard.RenderDistance = 9;
  return PlayWorld(yard, [](ClientPlayerController& player, FrameTimes&) { return Show::Run(player); });
}

}  // namespace Qel::Quarvo
