/*
 * Places blocks that hold contents or serve as stations, along with beds, and answers clicks on
 * them. The FaceBuilder and Construct functions compute the BlockData from the look direction or
 * the touched side. The Build functions take such data, put it into the world and register the
 * contents for the same cell; BuildContainer is their common core, except for beds, which go
 * through the BedManager. The Use functions look up what stands at a dimension and position and,
 * for blocks with a screen, hand it to a panel. A checkOnly call asks only for the answer.
 */
#include "blocks/BlockSet.h"
#include "building/kinds/Kinds.h"
#include "core/DebugQel.h"
#include "entities/explosions/ExplosionManager.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/ChestManager.h"
#include "mechanics/containers/Dispenser.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/CraftingTable.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "player/life/SleepManager.h"
#include "shell/GameRules.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IBeaconManager.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// Opens the screen of a block with contents. False if there are no contents, or the player is not at this device.
template <class Options, class Entity, class Holder>
bool Open(Entity* entity, std::weak_ptr<Holder> Options::*member, IPlayerController* player, PanelType panel,
          IServiceLocator& container) {
  // The cast gives null for a null player as well as for one that is not an
  // IClientPlayerController, so one test covers both. It runs before Lock, so a refused call
  // leaves the entity as it was.
  auto* user = dynamic_cast<IClientPlayerController*>(player);
  if (!user || !entity) return false;
  entity->Lock(*user);
  // The member pointer lets one template fill differently named fields, such as Furnace or
  // Dropper. That field is a weak_ptr, so the options do not keep the entity alive while the panel
  // is open. The entity must already be owned by a shared_ptr, or shared_from_this throws.
  auto options = std::make_shared<Options>();
  options->Player = user;
  (*options).*member = std::static_pointer_cast<Entity>(entity->shared_from_this());
  // Without a UI manager no panel appears, but the result is still true: false is kept for a wrong
  // player or missing contents.
  if (container.UIManager()) container.UIManager()->Show(panel, options);
  return true;
}

}  // namespace

// --- Facing

std::optional<BlockData> Actions::FaceBuilder(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                              uint8_t decor, Direction, const AABBRaycastResult*, IServiceLocator&) {
  // Anti reverses the look direction, so the front is turned to the builder: someone who looks
  // east gets a block that faces west.
  return BlockData(id, decor).WithFace(Anti(ToDirection4(look)));
}

// Unlike FaceBuilder, this also takes steep looks into account: for a builder who looks straight
// down the block faces up.
std::optional<BlockData> Actions::FaceBuilderAnywhere(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                      uint8_t decor, Direction, const AABBRaycastResult*,
                                                      IServiceLocator&) {
  return BlockData(id, decor).WithFace(Anti(ToDirection6(look)));
}

std::optional<BlockData> Actions::ConstructChest(const Block&, const BlockDataPosition&, Vec3 look, ItemId id, uint8_t,
                                                 Direction, const AABBRaycastResult*, IServiceLocator&) {
  // The decor id that came in is dropped, because on chests 1 and 2 mark the halves of a double
  // chest. A new chest starts as 0, a single one, until BuildChest finds a partner.
  return BlockData(id, 0).WithFace(Anti(ToDirection4(look)));
}

std::optional<BlockData> Actions::ConstructHopper(const Block&, const BlockDataPosition&, Vec3, ItemId id,
                                                  uint8_t decor, Direction into, const AABBRaycastResult*,
                                                  IServiceLocator&) {
  // A hopper cannot point up. One placed against a ceiling would get Up here and is turned to
  // Down; the sides and Down stay as they are.
  if (into == Direction::Up) into = Direction::Down;
  // Face and overlay both carry the outlet direction, so they must be changed together.
  return BlockData(id, decor).WithFace(into).WithOverlay(into);
}

// --- Building

bool Actions::BuildContainer(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                             IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                             bool checkOnly) {
  // Containers put no demand on the cell or the floor, so the check succeeds at once. Kinds with
  // demands, such as campfires and item frames, test them before they call this.
  if (checkOnly) return true;
  place.SetBlock(block, true, false);
  RegisterContents(block.ItemId(), place, name, contents, container);
  // The flag is set last, because the spawner is looked up by the cell that RegisterContents has
  // just handled. The dynamic_cast passes over a missing entity or one of another type.
  if (block.ItemId() == ItemId::Monster_Spawner)
    if (auto* spawner = dynamic_cast<MobSpawner*>(container.TileEntityManager()->GetTileEntity(place)))
      spawner->IsPlayerBuilded = isPlayer;
  return true;
}

bool Actions::BuildBrewingStand(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                                IServiceLocator& container, const std::string& name, bool isPlayer,
                                ITileEntity* contents, bool checkOnly) {
  // The result can be ignored, since BuildContainer returns true on both of its paths.
  BuildContainer(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
  // The sound is taken from the Bed entry of the BlockSet instead of from the kind being built,
  // and is played only for a real placement.
  if (!checkOnly && container.SoundsManager())
    container.SoundsManager()->PlayBlockBuilt(BlockSet::GetBlock(ItemId::Bed, 0), ToV3(place.WorldPos));
  return true;
}

// A chest that is placed beside a single one forms a double chest with it.
bool Actions::BuildChest(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                         IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                         bool checkOnly) {
  // The block first goes in as a single chest. Its half number depends on the neighbour, which is
  // known only after the contents are registered.
  block.SetDecorId(0);
  BuildContainer(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
  if (checkOnly) return true;
  // This lookup has to follow BuildContainer, which registers the new chest. If there is no chest
  // or no other half, the single chest written above is already the final state.
  const Chest* chest = container.TileEntityManager()->GetChest(DimensionOf(place), place.WorldPos);
  const Chest* other = chest ? chest->OtherHalf() : nullptr;
  if (!other) return true;
  // The order of the pair decides the decor ids: if the new chest comes first it gets 1 and its
  // neighbour 2, otherwise the new one gets 2 and the neighbour 1.
  const bool isFirst = ChestManager::InRightOrder(*chest, *other);
  // Both halves take the direction of the new chest, so the older chest is rewritten with that
  // face too.
  const BlockData half = BlockData(ItemId::Chest, 0).WithFace(chest->FaceDirection());
  // Hands back the data that the cell held before the write, which the change event for the
  // neighbour needs as its old value.
  auto write = [&](const BlockDataPosition& cell, bool first) {
    BlockData now = half;
    now.SetDecorId(first ? 1 : 2);
    return cell.SetBlock(now, true, false);
  };
  write(place, isFirst);
  const BlockDataPosition beside = container.World()->GetBlockDataPosition(DimensionOf(place), other->WorldPos());
  const BlockData old = write(beside, !isFirst);
  // The neighbour's cell changed as a side effect of this placement, so it is announced here with
  // its old and new data. The new chest's own cell is not part of this event.
  container.World()->RiseOnBlockChanged(BlockChangedDataItem(beside, old, beside.BlockData()), true, true);
  return true;
}

bool Actions::BuildAnvil(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                         IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                         bool checkOnly) {
  BuildContainer(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
  IBuildManager* rules = container.GeneralBuildManager();  // none when the world is left while a piston moves it
  // The test needs the anvil in the world, so it comes after BuildContainer. If CheckFallingBlock
  // reports true, the change of this cell is no longer to be sent, and sendChanges tells the
  // caller so.
  if (!checkOnly && rules && rules->CheckFallingBlock(place, false)) sendChanges = false;
  return true;
}

// --- Using

bool Actions::UseChest(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                       IServiceLocator& container) {
  if (IsBuildingInstead(player)) return false;
  Chest* chest = container.TileEntityManager()->GetChest(dimension, at);
  if (!chest) return false;
  // A chest that reports itself closed counts as handled: the click ends here without a screen.
  if (chest->GetClosed()) return true;
  auto* user = dynamic_cast<IClientPlayerController*>(player);
  if (!user) return false;
  ChestPanelOptions options;
  options.Player = user;
  options.Chest = std::static_pointer_cast<Chest>(chest->shared_from_this());
  if (container.UIManager()) container.UIManager()->Show(PanelType::ChestPanel, options);
  return true;
}

bool Actions::UseFurnace(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                         IServiceLocator& container) {
  // The tests run from left to right, so the furnace is looked up only if the player is not
  // building and the rules let containers open. A cell without a furnace gives null, which Open
  // turns into false.
  return !IsBuildingInstead(player) && RulesOf(container).ContainersOpen &&
         Open(container.TileEntityManager()->GetFurnace(dimension, at), &FurnacePanelOptions::Furnace, player,
              PanelType::FurnacePanel, container);
}

bool Actions::UseDispenser(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                           IServiceLocator& container) {
  // Dispensers, droppers and hoppers share DropperPanelOptions and its Dropper field; only the
  // panel type tells the screens apart. This works because a Dispenser or Hopper pointer converts
  // to the type that field holds.
  return !IsBuildingInstead(player) && RulesOf(container).ContainersOpen &&
         Open(container.TileEntityManager()->GetDispenser(dimension, at), &DropperPanelOptions::Dropper, player,
              PanelType::DispenserPanel, container);
}

bool Actions::UseDropper(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                         IServiceLocator& container) {
  return !IsBuildingInstead(player) && RulesOf(container).ContainersOpen &&
         Open(container.TileEntityManager()->GetDropper(dimension, at), &DropperPanelOptions::Dropper, player,
              PanelType::DropperPanel, container);
}

bool Actions::UseHopper(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                        IServiceLocator& container) {
  return !IsBuildingInstead(player) && RulesOf(container).ContainersOpen &&
         Open(container.TileEntityManager()->GetHopper(dimension, at), &DropperPanelOptions::Dropper, player,
              PanelType::HopperPanel, container);
}

bool Actions::UseBrewingStand(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                              IServiceLocator& container) {
  return !IsBuildingInstead(player) && RulesOf(container).ContainersOpen &&
         Open(container.TileEntityManager()->GetBrewingStand(dimension, at), &BrewingStandOptions::BrewingStand, player,
              PanelType::BrewingStandPanel, container);
}

bool Actions::UseEnchantmentTable(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                                  IServiceLocator& container) {
  if (IsBuildingInstead(player)) return false;
  // If the rules keep stations closed, the left side of the || is already true: the click counts
  // as handled and no screen opens.
  return !RulesOf(container).StationsOpen ||
         Open(container.TileEntityManager()->GetEnchantmentTable(dimension, at),
              &EnchantmentTableOptions::EnchantmentTable, player, PanelType::EnchantmentTablePanel, container);
}

bool Actions::UseAnvil(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                       IServiceLocator& container) {
  return !IsBuildingInstead(player) && RulesOf(container).StationsOpen &&
         Open(container.TileEntityManager()->GetAnvil(dimension, at), &AnvilOptions::Anvil, player,
              PanelType::AnvilPanel, container);
}

bool Actions::UseCraftingTable(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                               IServiceLocator& container) {
  if (IsBuildingInstead(player) || !RulesOf(container).StationsOpen) return false;
  auto* user = dynamic_cast<IClientPlayerController*>(player);
  CraftingTable* table = container.TileEntityManager()->GetCraftingTable(dimension, at);
  if (!user || !table) return false;
  // Reached only with both a client player and a table, so no table is locked for a click that
  // opens nothing.
  table->Lock(*user);
  InventoryPanelOptions options;
  options.Player = user;
  // The crafting table has no panel type of its own here: it opens the inventory panel, and this
  // flag with the table below sets that apart from a plain inventory.
  options.OpenForCraftTableForce = true;
  options.CraftingTable = std::static_pointer_cast<CraftingTable>(table->shared_from_this());
  if (container.UIManager()) container.UIManager()->Show(PanelType::InventoryPanel, options);
  return true;
}

bool Actions::UseBeacon(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                        IServiceLocator& container) {
  auto* user = dynamic_cast<IClientPlayerController*>(player);
  const GameRules& rules = RulesOf(container);
  // The cast result is tested here together with the rules and the manager, so everything below
  // may use user and the BeaconManager without another check.
  if (IsBuildingInstead(player) || !rules.StationsOpen || !rules.EffectsWork || !user || !container.BeaconManager())
    return false;
  BeaconPanelOptions options;
  options.Player = user;
  options.BeaconInfo = container.BeaconManager()->GetBeaconInfo({at, dimension});
  // A beacon without info at this cell opens nothing, and the click is reported as not handled.
  if (!options.BeaconInfo) return false;
  if (container.UIManager()) container.UIManager()->Show(PanelType::BeaconPanel, options);
  return true;
}

bool Actions::UseCauldron(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  if (!RulesOf(container).ContainersOpen || !player) return false;
  Cauldron* cauldron = container.TileEntityManager()->GetCauldron(dimension, at);
  const ItemPtr held = player->ItemInHand();
  // A cauldron has no screen. The item in hand acts on it directly, so any kind of player will do,
  // and an empty hand gives false. Cauldron::Use decides whether the item had an effect.
  return cauldron && held && cauldron->Use(player, held);
}

// --- Beds

std::optional<BlockData> Actions::ConstructBed(const Block&, const BlockDataPosition&, Vec3 look, ItemId, uint8_t decor,
                                               Direction, const AABBRaycastResult*, IServiceLocator&) {
  // The item id passed in is ignored and the block is always a Bed, while the decor id is kept.
  return BlockData(ItemId::Bed, decor).WithHeight(11).WithFace(Anti(ToDirection4(look)));
}

bool Actions::BuildBed(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                       IServiceLocator& container, const std::string& name, bool, ITileEntity* contents,
                       bool checkOnly) {
  // Cleared before any test, so the caller sees false on every path, including refusals and mere
  // checks.
  sendChanges = false;
  // The static_cast is unchecked, so the manager registered under ItemId::Bed must be a
  // BedManager. It receives the block and the checkOnly flag itself; this function does not call
  // SetBlock.
  auto* beds = static_cast<BedManager*>(container.TileEntityManager()->GetTileEntityManager(ItemId::Bed));
  if (!beds || !beds->BuildBed(DimensionOf(place), place.WorldPos, block, checkOnly)) return false;
  if (checkOnly) return true;
  if (container.SoundsManager()) container.SoundsManager()->PlayBlockBuilt(kind, ToV3(place.WorldPos));
  RegisterContents(ItemId::Bed, place, name, contents, container);
  return true;
}

bool Actions::UseBed(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                     IServiceLocator& container) {
  constexpr int HIGHEST = 125;  // in a higher bed the player wakes in its cell, not above it
  if (IsBuildingInstead(player) || !player) return false;
  // Where sleeping is not allowed, the player gets a notice and the click counts as handled. The
  // respawn position stays unchanged.
  if (!RulesOf(container).MaySleep) {
    if (container.UIManager()) container.UIManager()->ShowNotice(UIElement::CantSleepTogether);
    return true;
  }
  ITileEntityManager& tiles = *container.TileEntityManager();
  const Bed* bed = tiles.GetBed(dimension, at);
  if (!bed) return false;
  auto& beds = *static_cast<BedManager*>(tiles.GetTileEntityManager(ItemId::Bed));
  // Copied out now, because DestroyBed may run below; from here on nothing reads through bed. This
  // is the bed's own position, which need not be the clicked cell.
  const Vector3i place = bed->WorldPos();
  const SleepingFail fail = beds.TryToLieOnBed(*player, dimension, at);
  // A bed becomes the respawn place even if the player cannot sleep yet because of the time or
  // nearby enemies; other failures leave the old place. A bed at height 64 gives 65 and one at 125
  // gives 126, but one at 126 stays at 126.
  if (fail == SleepingFail::None || fail == SleepingFail::Time || fail == SleepingFail::Enemies)
    player->PlayerData().RespawnPosition = place.y > HIGHEST ? place : place + Vector3i(0, 1, 0);
  // This relies on the order of the enum: values declared after Exploded are taken for unknown.
  // They are logged, then still reach the notification branch below.
  if (fail > SleepingFail::Exploded) Core::DebugQel::LogError("SleepingFail " + ToString(fail) + " is not handled!");
  if (fail == SleepingFail::Exploded) {
    // The bed is removed before the blast starts. This branch stands ahead of the UI test, so the
    // explosion also happens where there is no UI manager.
    beds.DestroyBed(dimension, at);
    if (ExplosionManager* explosions = container.ExplosionManager())
      explosions->ActivateController().Explosion(dimension, ToV3(at), 5, true, player, nullptr);
  } else if (!container.UIManager()) {
  } else if (fail == SleepingFail::None) {
    SleepPanelOptions options;
    options.PlayerController = player;
    options.BlockWorldPos = at;
    container.UIManager()->Show(PanelType::SleepPanel, options);
  } else {
    PopUpNotificationPanelOptions why;
    why.Text = SleepManager::GetTextForSleepFailReason(fail);
    container.UIManager()->Show(PanelType::PopUpNotificationPanel, why);
  }
  return true;
}

}  // namespace Qel::Quarvo
