/*
 * Drives the player through a play test: it searches the world's chunks for blocks and ground,
 * moves him by teleport, and works the screens by clicks and keys sent through _hands. Seek and
 * FindGround look round the place where he stands and call Wander between two looks, so his
 * position and the spiral counter _ways carry the search on. Most journeys end in GoTo, which
 * waits for the land to settle and checks that he lives. On the screens, a step that opens a panel
 * is followed by WaitForScreen, which also clears away finished tasks. A search that runs out
 * throws AssertionFailed, while the helpers that return bool leave the choice to their caller.
 */
#include "playtests/journey/Survivor.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "blocks/Block.h"
#include "engine/base/Log.h"
#include "engine/frame/Time.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "entities/LivingCreature.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/quests/QuestsJournal.h"
#include "mechanics/stations/Furnace.h"
#include "native/Terrain.h"
#include "persistence/worlds/WorldHelper.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Places.h"
#include "playtests/suites/WorldSteps.h"
#include "services/console/ConsoleController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"
#include "ui/items/BaseItemViewer.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Key;
using Engine::Vec2;
using Engine::Vec3;
using std::string;
using Utils = PlayTestUtils;

ClientPlayerController& Survivor::Body() const { return Utils::Player(); }
Vector3i Survivor::Feet() const { return Body().CurrentPosWorld(); }
// A negative decor counts the item in whatever decor it has.
int Survivor::Has(ItemId id, int decor) const {
  return Body().Backpack()->GetItemsCount(
      [&](const Item& item) { return item.ItemId == id && (decor < 0 || item.DecorId == decor); });
}
// Adds up one count for each listed id, so an id listed twice is counted twice.
int Survivor::HasAny(Ids ids) const {
  int count = 0;
  for (ItemId id : ids) count += Has(id);
  return count;
}
void Survivor::Note(const string& what) const { Engine::Log::Info("He " + what); }
void Survivor::Wait(double seconds) { Utils::Sleep({}, seconds); }

// Writes down what he owns as text that can be compared. The map and the set sort the entries, so
// the order of slots or of found blocks does not change the text. Equal lines merge in the set:
// two sitting pets of one kind give one line.
string Survivor::Belongings() const {
  constexpr int NEAR = 24 * 24;
  const auto list = [](const auto& items) {
    std::map<string, int> counts;
    // Empty slots are null and are passed over. Stacks with the same id and decor are summed, so
    // 64 and 10 of one item are written as 74, however they are split.
    for (const ItemPtr& item : items)
      if (item) counts[ToString(item->ItemId) + "[" + std::to_string(item->DecorId) + "]"] += item->StackCount();
    string text;
    for (const auto& [name, count] : counts) text += " " + std::to_string(count) + " " + name;
    return text;
  };
  std::set<string> lines;
  for (Vector3i place : Find({ItemId::Chest, ItemId::Furnace, ItemId::Burning_Furnace, ItemId::Crops}, 500)) {
    // Find gives the nearest places first, so the first one beyond 24 blocks ends the loop. Both
    // sides of the comparison are squares.
    if (SquaredDistance(place, Feet()) > NEAR) break;
    ITileEntity* station = Services().TileEntityManager()->GetTileEntity(
        Services().World()->GetBlockDataPosition(Services().World()->CurrentDimension(), place));
    // A dynamic_cast of null gives null, so a place without a station, or with one of another
    // kind, ends in the last branch as sown.
    if (const auto* chest = dynamic_cast<const Quarvo::Chest*>(station))
      lines.insert("in the chest at " + Text(place) + list(chest->Items()));
    else if (const auto* furnace = dynamic_cast<const Quarvo::Furnace*>(station))
      lines.insert("in the furnace at " + Text(place) +
                   list(std::initializer_list<ItemPtr>{furnace->Ingredient(), furnace->Fuel(), furnace->Product()}));
    else
      lines.insert("sown at " + Text(place));
  }
  for (const Entity* pet : Pets())  // only sitting ones: others may follow him later
    if (IsSitting(*pet)) lines.insert("friend of a " + ToString(pet->Id()));
  for (const KitloCore::QuestData& task : Body().QuestsJournal()->Serialize()) {
    string line = "task " + std::to_string(task.Id) + ":";
    for (const KitloCore::ConditionData& condition : task.ConditionDatas)
      line += " " + std::to_string(condition.CurrentProgress);
    lines.insert(line);
  }
  string text = "at " + Text(Feet()) + "\nwith" + list(Body().Backpack()->Items()) + "\nin" +
                list(Body().PlayerMob()->Armor()->ArmorItems()) + "\n";
  for (const string& line : lines) text += line + "\n";
  return text;
}

void Survivor::WaitForNight(bool isNight) {
  if (Services().DayNightTime()->IsNight() != isNight) SetTime(isNight ? "night" : "day");
}

void Survivor::SetTime(const char* name) {
  Command(string("/time set ") + name);
  Wait(1);
}

// --- Land

std::vector<Vector3i> Survivor::Find(Ids blocks, int most) const {
  // Gathers the matches from the chunks before it sorts and cuts, because the chunks do not come
  // in order of distance. With most at 1 the result is the nearest block, or an empty list if
  // there is none.
  const Vector3i here = Feet();
  std::vector<Vector3i> found;
  for (Chunk* chunk : Services().World()->GetAllChunks()) {
    const Vector3i corner(chunk->WorldPos().Pos.x, 0, chunk->WorldPos().Pos.z);
    // Positions in another dimension could not be compared with his own.
    if (chunk->WorldPos().Dimension != Services().World()->CurrentDimension()) continue;
    // The lowest and the highest layer are left out. x and z count within the chunk, and corner
    // turns them into world coordinates: a chunk at -32 with x 5 gives -27.
    for (int y = 1; y < Chunk::SIZE_Y - 1; ++y)
      for (int x = 0; x < 16; ++x)
        for (int z = 0; z < 16; ++z)
          if (std::ranges::count(blocks, chunk->GetBlock(x, y, z).ItemId()))
            found.push_back(corner + Vector3i(x, y, z));
  }
  std::ranges::sort(found, {}, [&](Vector3i place) { return SquaredDistance(place, here); });
  if (int(found.size()) > most) found.resize(size_t(most));
  return found;
}

// Looks round where he stands before he moves for the first time, and wanders after each look that
// finds nothing. The result is the nearest match at the place where the search ended, so he may
// stand far from where he began.
Vector3i Survivor::Seek(Ids blocks, const string& what) {
  constexpr int WAYS = 24;
  for (int i = 0; i < WAYS; ++i, Wander())
    if (const std::vector<Vector3i> found = Find(blocks, 1); !found.empty()) return found.front();
  throw AssertionFailed("He has found no " + what);
}

void Survivor::GoTo(Vector3i feet) {
  // GoToLand calls GoTo again, but first FlyOver waits for the chunk at the same x and z, so the
  // second call finds it stable and goes straight on. Afterwards he still has to be moved from the
  // surface to the wished cell.
  if (!IsStable(Services().World()->GetChunk(feet))) GoToLand(feet.x, feet.z);  // he has run far away
  Assert::IsTrue(Body().Teleportation()->TryTeleportTo(feet, true, true),
                 "He has no luck: there is no room for him at " + Text(feet));
  // Asks about the chunk where he is now, not about the goal. The loading screen must be gone too,
  // or it would still cover the play screen when the caller goes on.
  const auto hasLand = [&] {
    return Services().World()->GetChunk(Feet()) && Services().World()->IsSettled() &&
           !UIManager::Instance().LoadingScreenPanel.IsOpen();
  };
  Utils::WaitForConditionTrue({}, hasLand, 60);
  Wait(0.5);
  // Checked after the wait, so that harm taken on arrival is noticed here and not in some later
  // step.
  Assert::IsFalse(Body().PlayerStats()->IsDead(), "He has died");
  if (const float health = Body().PlayerStats()->Health(); health < 20)
    Note("has health " + std::to_string(health) + " at " + Text(Feet()));
}

void Survivor::Wander() {  // along a growing spiral; in the lower dimension he hides in rock instead
  if (Services().World()->CurrentDimension() == DimensionType::Nether && HideInRock()) return;
  constexpr int STEP = 96, FARTHEST_SEA = 8;
  for (int i = 0; i < FARTHEST_SEA; ++i) {  // nothing that he needs is on the sea
    const int side = _ways % 4;
    // Both sides of a pair of legs have the same length, and the next pair is 96 longer: _ways 0
    // to 5 give 96, 96, 192, 192, 288, 288. The counter lives on between calls, so the next call
    // continues the spiral and does not retrace it.
    const int length = STEP * (1 + _ways++ / 2);
    // SIDES holds opposite directions next to each other, so the indices are picked as 0, 2, 1, 3
    // to make quarter turns. From 0 0 the legs lead to 96 0, 96 96, -96 96 and -96 -96.
    const Vector3i there = Feet() + SIDES[side == 0 ? 0 : side == 1 ? 2 : side == 2 ? 1 : 3] * length;
    Note("goes on to " + Text(there));
    // FlyOver moves him as it looks, so the next leg starts from here and Feet() below the loop is
    // the last place tried. If that is still water, GoToLand lays a floor there.
    const Vector3i floor = FlyOver(there.x, there.z) - UP;
    if (!IsWet(floor) && BlockAt(floor).ItemId() != ItemId::Ice) break;
  }
  GoToLand(Feet().x, Feet().z);
}

// Digs himself in, where nobody comes and no lava flows.
bool Survivor::HideInRock() {
  // Tries the four sides from 12 to 28 blocks away, nearest first, and at each distance heights
  // from 12 below to 12 above him. FOES is a squared distance. If no cell fits, the result is
  // false and Wander takes up its spiral.
  constexpr int NEAREST = 12, FARTHEST = 28, HILL = 12, LOWEST = 8, FOES = 8 * 8;
  const auto isInRock = [](Vector3i cell) {
    return std::ranges::none_of(SIDES, [&](Vector3i side) { return IsFree(cell + side); }) && !IsFree(cell);
  };
  const auto isLonely = [&](Vector3i cell) {
    const auto isNear = [&](const Entity* foe) { return SquaredDistance(foe->VoxelPosition(), cell) < FOES; };
    return std::ranges::none_of(FindFoes(), isNear);
  };
  const Vector3i here = Feet();
  for (int away = NEAREST; away <= FARTHEST; ++away)
    for (Vector3i side : SIDES)
      for (int up = -HILL; up <= HILL; ++up) {
        const Vector3i feet = here + side * away + UP * up;
        // Twelve cells must be solid: those of his feet and head, the four walls round each, the
        // floor and the ceiling. Once the two inner cells are dug out he is closed in on every
        // side.
        if (feet.y < LOWEST || !isInRock(feet) || !isInRock(feet + UP) || IsFree(feet - UP) || IsFree(feet + UP * 2) ||
            !isLonely(feet))
          continue;
        Note("hides in the rock at " + Text(feet));
        // Digs before he goes, since GoTo fails where there is no room for him.
        Level(feet, 1, 2);
        GoTo(feet);
        return true;
      }
  return false;
}

// Looks from above where he could stand on the land.
Vector3i Survivor::FlyOver(int x, int z) {
  constexpr int HIGH = 120;
  const Vector3i there(x, HIGH, z);
  Body().Teleportation()->TeleportTo(there, true);
  // Waits for the land, or he would fall for long.
  Utils::WaitForConditionTrue(
      {}, [&] { return IsStable(Services().World()->GetChunk(there)); }, 30);
  // Sinks from the height of 120 to the first collider or liquid and returns the cell above it:
  // with the highest ground at 63 the result is 64. Over water it is the cell above the surface,
  // which is why callers test the cell below for wetness.
  int y = HIGH;
  while (y > 1 && IsFree({x, y - 1, z}) && !IsWet({x, y - 1, z})) --y;
  return {x, y, z};
}

void Survivor::GoToLand(int x, int z) {
  const Vector3i feet = FlyOver(x, z);
  // The planks take the place of the topmost liquid, where FlyOver stopped, so he has something to
  // stand on when GoTo puts him there.
  if (IsWet(feet - UP)) Command("/setblock " + Text(feet - UP) + " oakplanks");  // a floor on the water
  GoTo(feet);
  Wait(2);
}

// Picks one of twelve places round the block: level with it, one lower or one higher, on four
// sides. The place with the fewest cells to clear wins, and among equals the first, so level
// ground comes before a step down or up. It may change the world, as it clears the cells for his
// body.
bool Survivor::StandBeside(Vector3i block) {
  struct Place {
    Vector3i Feet;
    int Work;  // number of cells that he must clear first
  };
  std::vector<Place> places;
  for (int down : {0, 1, -1})
    for (Vector3i side : SIDES) {
      const Vector3i feet = block + side - UP * down;
      if (feet.y < 3 || !BlockAt(feet - UP).Block().IsCollider()) continue;
      const ItemId ceiling = BlockAt(feet + UP * 2).ItemId();
      bool isDry = ceiling != ItemId::Sand && ceiling != ItemId::Gravel;  // sand and gravel would fall on him
      // Looks at the cells of feet and head and at what touches them, because liquid behind a
      // cleared cell would flow in on him.
      for (Vector3i cell : {feet, feet + UP})
        for (Vector3i next : {Vector3i(0, 0, 0), UP, SIDES[0], SIDES[1], SIDES[2], SIDES[3]})
          isDry = isDry && !IsWet(cell + next);
      if (isDry) places.push_back({feet, !IsFree(feet) + !IsFree(feet + UP)});
    }
  if (places.empty()) return false;
  const Place best = *std::ranges::min_element(places, {}, &Place::Work);
  for (Vector3i cell : {best.Feet, best.Feet + UP})
    if (!IsFree(cell)) Services().ConsoleController()->CommandExecute("/setblock " + Text(cell) + " air");
  // The commands are checked by their effect: if a cell is still filled, he stays where he was.
  if (!IsFree(best.Feet) || !IsFree(best.Feet + UP)) return false;
  GoTo(best.Feet);
  return true;
}

// Finds a place from which the cell can be seen and reached, and digs nothing, unlike StandBeside.
// Higher places are tried first, from two above the cell down to one below.
bool Survivor::StandNear(Vector3i cell) {
  constexpr int REACH = 3;
  constexpr float EYES = 1.1f;  // above the middle of the cell in which the feet are
  for (int up = REACH - 1; up >= -1; --up)
    for (int x = -REACH; x <= REACH; ++x)
      for (int z = -REACH; z <= REACH; ++z) {
        const Vector3i feet = cell + Vector3i(x, up, z);
        if (feet.y < 3 || !BlockAt(feet - UP).Block().IsCollider() || !IsFree(feet) || !IsFree(feet + UP)) continue;
        // His own body would be in the way in the cell's column, so that column is left out.
        if (IsWet(feet) || IsWet(feet + UP) || (x == 0 && z == 0)) continue;
        const Vec3 eyes = Middle(feet) + Vec3(0, EYES, 0), way = Middle(cell) - eyes;
        // Measured from the eyes, so the corners of the searched box drop out. Three blocks aside
        // at the same height gives a length of about 3.2 and passes, while three aside both ways
        // gives about 4.4 and fails.
        bool isSeen = glm::length(way) < 4;
        // Walks along the line of sight in fiftieths, which are less than 0.08 blocks apart here.
        // The cell itself does not block the view, but a collider or liquid before it does.
        for (float at = 0; at < 1 && isSeen; at += 0.02f) {
          const Vector3i between = RoundToV3i(eyes + way * at);
          isSeen = between == cell || (IsFree(between) && !IsWet(between));
        }
        if (!isSeen) continue;
        GoTo(feet);
        return true;
      }
  return false;
}

namespace {

constexpr int CLEARED = 3;  // height up to which he clears plants away; vines that hang above would catch his clicks

// The corner lies in the lowest free layer, with the soil one below it. Each cell of the square
// needs listed soil under it.
bool IsLevel(Vector3i corner, int width, Survivor::Ids soil) {
  constexpr int ROOM = 5, SHORE = 3;  // as high as a portal; so far from water that none flows there
  for (int x = 0; x < width; ++x)
    for (int z = 0; z < width; ++z) {
      const Vector3i cell = corner + Vector3i(x, 0, z);
      if (std::ranges::count(soil, BlockAt(cell - UP).ItemId()) == 0) return false;
      // In the lower three layers plants may stand, as FindGround clears them away. The two above
      // are not cleared, so they must be air already.
      for (int up = 0; up < ROOM; ++up)
        if (up < CLEARED ? !IsFree(cell + UP * up) : BlockAt(cell + UP * up).ItemId() != ItemId::Air) return false;
    }
  // Searches a margin of three blocks round the square, from the soil layer to two above it. For a
  // width of 4 that is 10 by 10 columns.
  for (int x = -SHORE; x < width + SHORE; ++x)
    for (int z = -SHORE; z < width + SHORE; ++z)
      for (int up = -1; up < 3; ++up)
        if (IsWet(corner + Vector3i(x, up, z))) return false;
  return true;
}

bool IsUnderSky(Vector3i cell) {
  constexpr int HIGH = 30;
  for (int up = 0; up < HIGH; ++up)
    if (!IsFree(cell + UP * up)) return false;
  return true;
}

}  // namespace

// Tries corners on a grid of 4 blocks in growing square rings, up to 36 away, and wanders on when
// none fits. The result is the corner of the lowest cleared layer, while he himself stands in the
// middle of the square.
Vector3i Survivor::FindGround(int width, Ids soil) {
  constexpr int WAYS = 24;
  for (int i = 0; i < WAYS; ++i, Wander()) {
    const Vector3i here = Feet();
    for (int ring = 0; ring < 40; ring += 4)
      for (int x = -ring; x <= ring; x += 4)
        for (int z = -ring; z <= ring; z += 4) {
          // Keeps only the border of the square, since its inside belonged to smaller rings: at
          // ring 8 that leaves 16 of 25 corners.
          if (std::max(std::abs(x), std::abs(z)) != ring) continue;
          // Starts 12 above his feet and sinks to the ground. If it starts inside a hill it may
          // stay there, and IsLevel then turns it down because the cell is not free.
          Vector3i corner = here + Vector3i(x, 12, z);
          while (corner.y > 1 && IsFree(corner - UP)) --corner.y;
          if (!IsLevel(corner, width, soil) || !IsUnderSky(corner + Vector3i(width / 2, 0, width / 2)) ||
              IsDangerous(corner))
            continue;
          // Turns the plants that IsLevel allowed into air, before he is put among them.
          Level(corner, width, CLEARED);
          GoTo(corner + Vector3i(width / 2, 0, width / 2));
          return corner;
        }
  }
  throw AssertionFailed("He has found no level ground");
}

// The generator names one village for each starting point, so the start is shifted by up to 2400
// blocks to come upon others when the nearest is known. Villages are told apart by exact position,
// so known must hold the positions returned here.
Vector3i Survivor::GoToVillage(const std::vector<Vector3i>& known) {
  constexpr int FAR = 4000, STEP = 800, ROUND = 4;
  const std::shared_ptr<const Native::Terrain> land = WorldHelper::StartGenerator(Services().GameData()->WorldData);
  const Vector3i here = Feet();
  for (int away = 0; away < ROUND; ++away)
    for (Vector3i side : SIDES) {
      const std::optional<Vector3i> village = land->FindNearestVillage(here + side * (STEP * away), FAR);
      if (!village || std::ranges::count(known, *village)) continue;
      Note("goes to the village at " + Text(*village));
      // The village's own height is not used: FlyOver finds the ground at its x and z.
      GoToLand(village->x, village->z);
      return *village;
    }
  throw AssertionFailed(known.empty() ? "There is no village" : "There is no other village");
}

void Survivor::GoThrough(Vector3i portal, DimensionType there) {
  while (BlockAt(portal - UP).ItemId() == ItemId::Portal) portal.y -= 1;  // the lower half: his head needs the upper
  Note("goes through the portal at " + Text(portal));
  const auto isThere = [&] { return Services().World()->CurrentDimension() == there; };
  // Steps beside the portal and then into it, up to three times, with 15 seconds of waiting each.
  // The result of the teleport is not asked for, as only the change of dimension shows success.
  for (int i = 0; i < 3 && !isThere(); ++i) {
    if (StandNear(portal)) Wait(1);
    Body().Teleportation()->TryTeleportTo(portal, true, false);
    for (int wait = 0; wait < 15 && !isThere(); ++wait) Wait(1);
  }
  Assert::IsTrue(isThere(), "The portal leads nowhere");
  Utils::WaitForWorldLoaded({}, 60);
  Wait(3);
}

bool Survivor::IsDangerous(Vector3i place) const {
  constexpr int NEAR = 20 * 20;
  const auto isNear = [&](const Entity* one) { return SquaredDistance(one->VoxelPosition(), place) < NEAR; };
  return std::ranges::any_of(FindFoes(), isNear) || std::ranges::any_of(FindCreatures(TOO_STRONG), isNear);
}

// The command fills both end corners too, hence the minus one: width 1 and height 2 clear the
// corner cell and the one above it.
void Survivor::Level(Vector3i corner, int width, int height) {
  Command("/fill " + Text(corner) + " " + Text(corner + Vector3i(width - 1, height - 1, width - 1)) + " air");
}

// --- Screens

void Survivor::WaitForScreen(PanelType screen) {
  // This condition also acts: a finished task that covers the wished screen is collected while he
  // waits. Death ends the wait at once, unless the death screen is the one wanted.
  const auto isOpen = [&] {
    const Panel* active = UIManager::Instance().ActivePanel();
    if (active && active->Type() == PanelType::QuestCompletedPanel && screen != PanelType::QuestCompletedPanel)
      ClickPart(Paths::QUEST_COLLECT);
    const bool isOver = active && active->Type() == PanelType::DeathPanel;
    Assert::IsTrue(!isOver || screen == PanelType::DeathPanel, "He has died");
    return active && active->Type() == screen;
  };
  Utils::WaitForConditionTrue({}, isOpen, 8);
  Wait(0.3);
}

// Looks at the active screen twice a second and takes one step from it, so it works from whichever
// menu screen comes up. The continue below still runs the wait, which stands in the loop's header.
void Survivor::GoToPlayScreen() {
  constexpr double PATIENCE = 60;
  for (const double end = Engine::Time::Now() + PATIENCE; Engine::Time::Now() < end; Wait(0.5)) {
    const IServiceLocator* game = IServiceLocator::Instance;
    // While the game starts or changes scenes there may be no locator or no menu yet, so both are
    // checked before the UI is asked.
    const Panel* screen = game && game->MenuInjected() ? UIManager::Instance().ActivePanel() : nullptr;
    if (!screen) continue;
    if (screen->Type() == PanelType::SingleplayerModePanel) return;
    if (screen->Type() == PanelType::ComicsPanel)
      ClickPart(Paths::COMICS_SKIP);
    else if (screen->Type() == PanelType::GameModePanel)
      ClickPart(Paths::SINGLEPLAYER);
    else
      GoBack();
  }
  throw AssertionFailed("The menu does not come");
}

void Survivor::Leave() {
  WorkOn("GameMenuPanel", [&] {  // a finished task may show itself just then
    CloseScreens();
    _hands.UsesFingers() ? ClickPart(Paths::HUD_MENU) : _hands.Press(Key::Escape);
    WaitForScreen(PanelType::GameMenuPanel);
  });
  ClickPart(Paths::GAME_MENU_QUIT);
  Utils::WaitForConditionTrue(
      {}, [] { return IServiceLocator::Instance->MenuInjected(); }, 60);
}

void Survivor::OpenBackpack() {
  _hands.UsesFingers() ? ClickPart("HotbarPanel/Backpack") : _hands.Press(Key::E);
  WaitForScreen(PanelType::InventoryPanel);
}

// The button's path is made from the name of the panel's type, such as InventoryPanel/Back. With
// keys, or where no such button is active, Escape does the same.
void Survivor::GoBack() {
  const Panel* screen = UIManager::Instance().ActivePanel();
  const string button = screen ? ToString(screen->Type()) + "/Back" : string();
  _hands.UsesFingers() && Utils::IsActive(button) ? ClickPart(button) : _hands.Press(Key::Escape);
}

void Survivor::CloseScreens() {
  for (int i = 0; i < 12; ++i) {
    const Panel* active = UIManager::Instance().ActivePanel();
    // Must come before any GoBack, since Escape on the bare play screen opens the game menu, as
    // Leave makes use of.
    if (active && active->Type() == PanelType::PlayerHUDPanel) return;
    Assert::IsFalse(active && active->Type() == PanelType::DeathPanel, "He has died");
    if (Utils::IsActive(Paths::QUEST_COLLECT))
      ClickPart(Paths::QUEST_COLLECT);
    else
      GoBack();
    Wait(0.4);
  }
  throw AssertionFailed("A screen does not close");
}

// The share says how far along the part's width he clicks, always at half its height: a box at 100
// with width 200 and share 0.25 is clicked at 150.
void Survivor::ClickPart(std::string_view path, float share) {
  const Engine::ObjectRef part = Utils::Find(path);
  Assert::IsTrue(bool(part), "There is no " + string(path) + " to click");
  const Engine::Rect box = Engine::RectNode::Of(*part).PixelRect();
  _hands.Click({box.X + box.Width * share, box.Center().y});
}

void Survivor::Fill(std::string_view field, const string& text) {
  ClickPart(field);
  _hands.Press(Key::End);
  // Removes at most 40 characters from the end, so the beginning of a longer text would stay
  // before the new one.
  for (int i = 0; i < 40; ++i) _hands.Press(Key::Backspace, 0);
  _hands.Type(text);
}

// Asks which control lies uppermost at the part's middle, so a part that another control covers
// there does not count. Nothing at that point gives false.
bool Survivor::IsOnTop(const Engine::ObjectRef& part) {
  const Engine::Ref<Engine::Control> top = Engine::Ui::ControlAt(Engine::RectNode::Of(*part).PixelRect().Center());
  return top && top->Object().IsInside(*part);
}

// An empty result means that the item is missing or that its cells are covered. ClickFound takes
// it as a reason to scroll, so a cell hidden by the list's edge can still come into view.
Engine::ObjectRef Survivor::FindCell(std::string_view list, ItemId item, int decor) const {
  const Engine::ObjectRef root = Utils::Find(list);
  Assert::IsTrue(bool(root), "There is no " + string(list));
  for (const auto& cell : root->FindAll<BaseItemViewer>(false)) {
    if (!cell->Item() || cell->Item()->ItemId != item || (decor >= 0 && cell->Item()->DecorId != decor)) continue;
    if (const Engine::ObjectRef found(&cell->Object()); IsOnTop(found)) return found;
  }
  return {};
}

void Survivor::ClickFound(std::string_view list, const std::function<Engine::ObjectRef()>& find, const string& what) {
  const Vec2 middle = Engine::RectNode::Of(*Utils::Find(list)).PixelRect().Center();
  Engine::ObjectRef part = find();
  for (int i = 0; i < 20 && !part; ++i) {
    // Five double steps one way, then up to 15 single steps back, with a new search after each, as
    // scrolling moves the cells.
    _hands.Scroll(middle, i < 5 ? 2 : -1);  // first to the top of the list
    part = find();
  }
  Assert::IsTrue(bool(part), "There is no " + what + " in " + string(list));
  // The box is read after the last scroll, so the click meets the part where it lies now.
  _hands.Click(Engine::RectNode::Of(*part).PixelRect().Center());
}

void Survivor::ClickItem(std::string_view list, ItemId item, int decor) {
  ClickFound(
      list, [&] { return FindCell(list, item, decor); }, ToString(item));
}

}  // namespace Qel::Quarvo::PlayTests
