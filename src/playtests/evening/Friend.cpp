/*
 * Plays the game largely as a person does, by clicks and keys, and reads the game's state to
 * choose the next move or to check the last one. The methods for the menu go from screen to screen
 * and wait for each before they click on it, so their steps cannot change places. Those that enter
 * a world return once it is loaded, and the methods for play in a world count on that. Whatever he
 * cannot do is thrown as a failed assertion and not returned to the caller.
 */
#include "playtests/evening/Friend.h"

#include <algorithm>
#include <map>

#include "blocks/Block.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/spectators/Spectator.h"
#include "furniture/FurnitureInfo.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Places.h"
#include "playtests/suites/RoundSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/framework/UIManager.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Key;
using std::string;
using Utils = PlayTestUtils;

// --- The menu

void Friend::BeginCreativeWorld() {
  GoToPlayScreen();
  ClickPart(Paths::CREATIVE);  // with no worlds yet this makes one at once
  Utils::WaitForWorldLoaded({}, 60);
  // The world made by the first click is of no use here, but now the profile has one. So the
  // second click on the same button brings the list, with its button for a new world.
  Leave();
  GoToPlayScreen();
  ClickPart(Paths::CREATIVE);
  WaitForScreen(PanelType::WorldsBannersPanel);
  ClickPart("WorldsBannersPanel/New");
  WaitForScreen(PanelType::DialogPanel);
  ClickPart(Paths::DIALOG_OK);
  WaitForScreen(PanelType::WorldSettingsPanel);
  ClickPart(Paths::FLAT);
  ClickPart("WorldSettingsPanel/Difficulty", 0.67f);
  ClickPart(Paths::CREATE);
  Utils::WaitForWorldLoaded({}, 60);
}

// Needs a profile that already has a world. Without one, the click would make a world at once and
// the list waited for below would not come.
void Friend::GoOn() {
  GoToPlayScreen();
  ClickPart(Paths::CREATIVE);
  WaitForScreen(PanelType::WorldsBannersPanel);
  ClickPart(Paths::FIRST_WORLD);
  WaitForScreen(PanelType::WorldPreviewPanel);
  ClickPart(Paths::PREVIEW_PLAY);
  Utils::WaitForWorldLoaded({}, 60);
}

// ClickFound gets a way to search rather than a card. A card counts only if it is active, wanted
// and not covered by something else; until then the search gives back an empty reference.
void Friend::ClickCard(const string& screen, const std::function<bool(const Engine::ObjectRef&)>& isWanted,
                       const string& what) {
  const auto find = [&]() -> Engine::ObjectRef {
    for (const Engine::ObjectRef& card : Utils::GetFirstLevelChildren(screen + "/Content"))
      if (card->IsActiveInTree() && isWanted(card) && IsOnTop(card)) return card;
    return {};
  };
  ClickFound(screen + "/Grid", find, what);
}

void Friend::ClickCard(const string& screen, const string& name) {
  const auto isWanted = [&](const Engine::ObjectRef& card) {
    const Engine::ObjectRef label = Engine::FindPart(card, "Name");
    // The whole text must match, capitals included: "Log Cabin" does not find "Log cabin". Cards
    // without a visible name are passed over.
    return label && label->IsActiveInTree() && label->Find<Engine::Label>()->Text() == name;
  };
  ClickCard(screen, isWanted, name);
}

void Friend::OpenMultiplayer() {
  GoToPlayScreen();
  // The screen with the modes lies one step back from the play screen. Going there first gives the
  // same start from wherever he is.
  GoBack();
  WaitForScreen(PanelType::GameModePanel);
  ClickPart(Paths::MULTIPLAYER);
  WaitForScreen(PanelType::MultiplayerModePanel);
}

// The question does not always come, so its absence after half a second is no failure. Callers put
// this after each click that may bring it.
void Friend::TellAge() {
  Wait(0.5);
  if (!Utils::IsActive("SetAgePanel")) return;
  ClickPart("SetAgePanel/Age", 0.4f);
  ClickPart("SetAgePanel/Ok");
  Wait(0.5);
}

// The button does not answer a press that follows too soon on the one that has brought it.
void Friend::KeepOutfit() {
  constexpr std::string_view CONTINUE = "SkinsPanel/Continue";
  // At most ten presses, half a second apart, and none if the screen has not come. If the button
  // still stays, no error is raised here: the caller's wait for the world fails instead.
  for (int i = 0; i < 10 && Utils::IsActive(CONTINUE) && IsOnTop(Utils::Find(CONTINUE)); ++i) {
    ClickPart(CONTINUE);
    Wait(0.5);
  }
}

void Friend::JoinFriends(const string& address) {
  constexpr std::string_view JOIN = "FriendWorldsPanel/Worlds/Content/FriendWorldBanner(Clone)/Join";
  OpenMultiplayer();
  ClickPart("MultiplayerModePanel/Friends");
  WaitForScreen(PanelType::FriendWorldsPanel);
  // Without an address he takes a world from the list, which needs time to fill. With one he need
  // not wait for the list, as the address has its own button.
  if (address.empty()) Utils::WaitForActiveAndSleep({}, JOIN, 20);
  if (!address.empty()) Fill("FriendWorldsPanel/Address", address);
  ClickPart(address.empty() ? JOIN : "FriendWorldsPanel/JoinAddress");
  TellAge();
  KeepOutfit();
  Utils::WaitForWorldLoaded({}, 30);
}

void Friend::FetchNewestWorld() {
  GoToPlayScreen();
  ClickPart(Paths::SHARED_WORLDS);
  WaitForScreen(PanelType::WorldsBannersPanel);
  Utils::WaitForActiveAndSleep({}, "WorldsBannersPanel/Tabs/New");
  // The tab comes before the banner: the first world of another tab need not be the newest.
  ClickPart("WorldsBannersPanel/Tabs/New");
  Utils::WaitForActiveAndSleep({}, Paths::FIRST_WORLD, 10, true, 1);
  ClickPart(Paths::FIRST_WORLD);
  WaitForScreen(PanelType::WorldPreviewPanel);
  ClickPart(Paths::PREVIEW_PLAY);
  Utils::WaitForWorldLoaded({}, 60);
}

void Friend::EnterRound(int sort) {
  constexpr double PATIENCE = 30;  // s; the picture of its map is drawn first
  OpenMultiplayer();
  ClickPart("MultiplayerModePanel/Minigames");
  WaitForScreen(PanelType::MinigameModePanel);
  // The card is chosen by its place among its siblings, counted from 0, and not by its name: 2
  // takes the third card.
  ClickCard(
      "MinigameModePanel", [&](const Engine::ObjectRef& card) { return card->SiblingIndex() == sort; }, "round");
  Utils::WaitForActiveAndSleep({}, Paths::FIRST_WORLD, PATIENCE, true, 1);
  ClickPart(Paths::FIRST_WORLD);
  WaitForScreen(PanelType::WorldPreviewPanel);
  ClickPart(Paths::PREVIEW_PLAY);
  TellAge();
  KeepOutfit();
  Utils::WaitForWorldLoaded({}, 60);
}

// --- Friends

void Friend::OpenToFriends() {
  // With no other screen open, Escape brings the game menu; otherwise it could go to the open
  // screen.
  CloseScreens();
  Hand().Press(Key::Escape);
  WaitForScreen(PanelType::GameMenuPanel);
  ClickPart("GameMenuPanel/Together");
  TellAge();
  CloseScreens();
}

void Friend::ShareWithEverybody() {
  CloseScreens();
  Hand().Press(Key::Escape);
  WaitForScreen(PanelType::GameMenuPanel);
  ClickPart("GameMenuPanel/Share");
  WaitForScreen(PanelType::ShareWorldFromGamePanel);
  ClickPart("ShareWorldFromGamePanel/Share");
  // The panel goes away when the sharing is over, so he stays until then and does not close it
  // himself.
  Utils::WaitForDeactive({}, "ShareWorldFromGamePanel", 30);
  CloseScreens();
}

void Friend::Say(const string& text) {
  CloseScreens();
  Hand().Press(Key::T);
  WaitForScreen(PanelType::ChatPanel);
  Hand().Type(text);
  Hand().Press(Key::Return);
  Wait(0.3);
  CloseScreens();
}

// --- A creative world

void Friend::BuildPlan(const string& name) {
  Note("builds a " + name);
  CloseScreens();
  Hand().Press(Key::B);
  WaitForScreen(PanelType::BlueprintsBannersPanel);
  ClickCard("BlueprintsBannersPanel", name);
  WaitForScreen(PanelType::BlueprintPreviewPanel);
  ClickPart(Paths::PLAN_GO);
  WaitForScreen(PanelType::PlaceBlueprintPanel);
  Wait(0.5);
  ClickPart("PlaceBlueprintPanel/InstantPlace");
  // The building is shown as it goes up, and the button to skip that appears only after a while.
  // Once the show is skipped and the normal view is back, the plan stands.
  Utils::WaitForActiveAndSleep({}, Paths::SHOW_SKIP, 20, true, 1);
  ClickPart(Paths::SHOW_SKIP);
  WaitForScreen(PanelType::PlayerHUDPanel);
}

void Friend::InstallPack(const string& name) {
  OpenBackpack();
  ClickPart("InventoryPanel/Tabs/Packs/SharedFurniture");
  WaitForScreen(PanelType::FurnitureBannersPanel);
  ClickCard("FurnitureBannersPanel", name);
  WaitForScreen(PanelType::FurnitureBundlePreviewPanel);
  ClickPart("FurnitureBundlePreviewPanel/Add");
  WaitForScreen(PanelType::InventoryPanel);
  CloseScreens();
}

// The name is only what he types into the search. The cell is picked by the item's kind, so
// further results do no harm as long as the wanted one is among them.
void Friend::Take(const string& name, ItemId item) {
  OpenBackpack();
  ClickPart("InventoryPanel/Tabs/Search");
  Wait(0.2);
  ClickPart("InventoryPanel/SearchPage/Search");
  Hand().Type(name);
  Wait(0.2);
  ClickItem("InventoryPanel/SearchPage", item);
  CloseScreens();
  // What he has clicked should now be in his hand. Callers go on to use it at once, so a wrong
  // click is reported here and not as a strange failure later.
  const ItemPtr held = Body().Hotbar()->SelectedItem();
  Assert::IsTrue(held && held->ItemId == item, "He cannot take a " + name);
}

void Friend::TakeFurniture(const string& name) {
  const IFurnitureManager& models = *Services().FurnitureManager();
  const auto& all = models.FurnitureItems();
  // All furniture has the same ItemId, so the model is found by its name, and its DecorId then
  // tells its cell from the others. The iterator points into the manager's own list, which must
  // not change while it is in use.
  const auto model = std::ranges::find_if(all, [&](const ItemPtr& item) {
    return models.GetFurnitureInfo(*item) && models.GetFurnitureInfo(*item)->Name == name;
  });
  Assert::IsTrue(model != all.end(), "There is no " + name);
  const auto holdsIt = [&] {
    const ItemPtr held = Body().Hotbar()->SelectedItem();
    return held && held->IsSameItem(**model);
  };
  OpenBackpack();
  ClickPart("InventoryPanel/Tabs/Furniture");
  Wait(0.2);
  constexpr std::string_view PAGE = "InventoryPanel/FurniturePage";
  if (!FindCell(PAGE, ItemId::Furniture, (*model)->DecorId)) ClickItem(PAGE, ItemId::Furniture);  // unfolds its pack
  // Asked before each click, holdsIt prevents a second one when the first has been enough.
  for (int i = 0; i < 2 && !holdsIt(); ++i) ClickItem(PAGE, ItemId::Furniture, (*model)->DecorId);
  CloseScreens();
  Assert::IsTrue(holdsIt(), "He cannot take a " + name);
}

// Whether a cell is indoors: on a floor that somebody has laid, below a roof, with room around it.
static bool IsIndoors(Vector3i cell) {
  constexpr int HIGHEST = 6;
  const ItemId floor = BlockAt(cell - UP).ItemId();
  // Bare grass or earth is no laid floor, so a spot on the meadow under a tree does not pass for a
  // room.
  if (IsFree(cell - UP) || floor == ItemId::Grass_Block || floor == ItemId::Dirt) return false;
  if (BlockAt(cell).ItemId() != ItemId::Air || !IsFree(cell + UP)) return false;
  // The cell and the one above it are known to be free, so the search for a roof begins 2 up. A
  // block 2 to 5 cells above counts; if all of these are free, up reaches 6 and the cell is
  // outdoors.
  int up = 2;
  while (up < HIGHEST && IsFree(cell + UP * up)) ++up;
  return up < HIGHEST;
}

Vector3i Friend::PutIndoors(ItemId item, Vector3i house) {
  constexpr int FAR = 10;
  std::vector<Vector3i> cells;
  for (int x = -FAR; x <= FAR; ++x)
    for (int z = -FAR; z <= FAR; ++z)
      for (int y = -1; y <= 2; ++y)
        if (const Vector3i cell = house + Vector3i(x, y, z); IsIndoors(cell)) cells.push_back(cell);
  // The nearest cells come first, so the point given as the house decides which room and which
  // corner is used.
  std::ranges::sort(cells, {}, [&](Vector3i cell) { return SquaredDistance(cell, house); });
  // A cell must pass three trials: he can stand near it, it has a wall to build against, and the
  // item really goes there. If one fails, the next cell is tried. The difference passed to TryPut
  // points from the wall to the cell: wall (4, 0, 7) and cell (5, 0, 7) give (1, 0, 0).
  for (Vector3i cell : cells)
    if (StandNear(cell))
      if (const std::optional<Vector3i> wall = FindWallFor(cell); wall && TryPut(*wall, cell - *wall, item))
        return cell;
  throw AssertionFailed("He finds no place for " + ToString(item) + " in the house at " + Text(house));
}

void Friend::OpenChest(Vector3i place) {
  Assert::IsTrue(StandNear(place), "He cannot reach the chest at " + Text(place));
  Use(place);
  WaitForScreen(PanelType::ChestPanel);
}

void Friend::HuntAtNight() {
  constexpr int TRIES = 10;
  Take("Iron Sword", ItemId::Iron_Sword);
  for (int i = 0; i < TRIES; ++i) {
    // Held by reference object because the creature may be removed from the world during the
    // fight, and a plain pointer would then dangle.
    const EntityRef<Entity> prey(
        SeekCreature({EntityId::Zombie, EntityId::Skeleton, EntityId::Spider}, "creature of the night"));
    Kill(*prey.Get());
    const auto* body = dynamic_cast<const DamageableEntity*>(prey.Get());
    // A creature that is gone counts as killed, just as one that is dead. If it still lives, he
    // looks for prey again, ten times at most.
    if (!body || body->IsDead()) return;
  }
  throw AssertionFailed("He has killed nothing all night");
}

// --- A round

void Friend::ThrowSnowballs() {
  constexpr int NEAR = 4, FAR = 7;
  while (IsRoundRunning() && !Body().Deceased()) {
    if (Has(ItemId::Snowball) == 0) {  // new snowballs fall at some places
      const auto sources = Services().GameData()->WorldData.DropPoints;
      // The list must not be empty, as the result is used at once. It points into the copy made
      // above, which lives long enough.
      const auto nearest = std::ranges::min_element(
          sources, {}, [&](const auto& source) { return SquaredDistance(source.DropPosition, Feet()); });
      Body().Teleportation()->TryTeleportTo(nearest->DropPosition, true, true);
    }
    const Spectator* foe = FindFoe();
    // Both are checked again after the jump to a source, since new snowballs may not have fallen
    // yet. He then rests and starts over, which also notices the end of the round.
    if (!foe || Has(ItemId::Snowball) == 0) {
      Wait(0.5);
      continue;
    }
    // Squares are compared to save a root: more than 7 cells away means more than 49.
    if (SquaredDistance(foe->VoxelPosition(), Feet()) > FAR * FAR) StepBack(*foe, NEAR);
    Hold(ItemId::Snowball);
    // Aimed 1 above the foe's position, so as not to throw at his feet.
    LookAt(foe->Position() + Engine::Vec3(0, 1, 0));
    Hand().UseOnce();
    Wait(0.3);
  }
}

void Friend::Destroy(Vector3i defended) {
  Assert::IsTrue(StandNear(defended), "He cannot reach what is defended at " + Text(defended));
  Assert::IsTrue(Dig(defended), "What is defended does not break");
}

void Friend::WalkOff(Engine::Vec3 from) {
  constexpr int PATIENCE = 60;  // s
  // He walks straight away from the given point, on the level. With the origin and eyes at (30,
  // 70, 40), he looks along (30, 0, 40).
  const Engine::Vec3 way = Body().Eyes() - from;
  LookAt(Body().Eyes() + Engine::Vec3(way.x, 0, way.z));
  Hand().SetKey(Key::W, true);
  // He jumps again and again with the forward key held, so that a low edge does not stop him. The
  // key is let go after the loop, however that has ended.
  for (int i = 0; i < PATIENCE && IsRoundRunning() && !Body().Deceased(); ++i) Hand().Press(Key::Space, 1);
  Hand().SetKey(Key::W, false);
  // The end of the round is enough too: it may be decided before he has fallen.
  Assert::IsTrue(!IsRoundRunning() || Body().Deceased(), "He does not fall off his island");
}

void Friend::LeaveRound() {
  Utils::WaitForActiveAndSleep({}, "MinigameResultsPanel/Exit", 100, true, 2);  // it answers after a rest
  ClickPart("MinigameResultsPanel/Exit");
  Utils::WaitForConditionTrue(
      {}, [] { return Services().MenuInjected(); }, 60);
}

// Makes a text by which two games can compare their worlds. It counts kinds of block and not their
// places, so a block moved within the box changes nothing. The box is 61 by 61 cells and 20 high,
// from the height of the middle upward; what lies below is left out.
string Friend::Describe(Vector3i middle) const {
  constexpr int FAR = 30, HIGH = 20;
  // The map sorts by name, so equal counts give equal text, in whatever order the blocks were met.
  std::map<string, int> counts;
  for (int x = -FAR; x <= FAR; ++x)
    for (int z = -FAR; z <= FAR; ++z)
      for (int y = 0; y < HIGH; ++y) {
        const Vector3i place = middle + Vector3i(x, y, z);
        const ItemId kind = BlockAt(place).ItemId();
        if (kind != ItemId::Air) ++counts[ToString(kind)];
        if (kind != ItemId::Chest) continue;
        // A chest block may be there before its contents are. It is then counted without them, the
        // texts differ, and a caller who waits asks again.
        if (const Quarvo::Chest* chest = Services().TileEntityManager()->GetChest(DimensionType::Upper, place))
          for (const ItemPtr& item : chest->Items())
            counts["in a chest " + ToString(item->ItemId)] += item->StackCount();
      }
  string text;
  for (const auto& [name, count] : counts) text += std::to_string(count) + " " + name + "\n";
  const IFurnitureManager& models = *Services().FurnitureManager();
  // The models are written in the manager's own order, unsorted, so both games must list them
  // alike for the texts to be equal.
  for (const ItemPtr& item : models.FurnitureItems())
    if (const FurnitureInfo* info = models.GetFurnitureInfo(*item)) text += "model of a " + info->Name + "\n";
  return text;
}

}  // namespace Qel::Quarvo::PlayTests
