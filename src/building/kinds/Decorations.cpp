// Signs, frames, paintings, lanterns, pots, cakes, campfires and spawners.
#include "blocks/FlowerPot.h"
#include "building/kinds/Kinds.h"
#include "building/placing/FurnitureHelper.h"
#include "building/placing/PaintingController.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/tiles/TileEntityTable.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IUIManager.h"
#include "world/BlockHelper.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// Direction::None is not flat, so it passes wherever only floor and ceiling are refused.
bool IsFlat(Direction direction) { return direction == Direction::Up || direction == Direction::Down; }

// A block that hangs on the wall in that direction and faces away from it.
BlockData OnWall(ItemId id, Direction wall) {
  // Face and overlay are opposites: for a wall to the east the block faces west and its overlay is
  // east. The additional data repeats the face as a direction byte. BuildFrame follows the overlay
  // back to the supporting wall, so it must keep pointing at it.
  const Direction face = Anti(wall);
  return BlockData(id, 0).WithWidth(1).WithFace(face).WithOverlay(wall).WithAdditional(
      uint8_t(BlockHelper::AddDirectionToByte(0, face)));
}

// The Use functions change blocks through this. They have no sendChanges flag to pass back, so the
// change goes through World::Apply as a whole item instead of a bare SetBlock.
void Replace(const BlockDataPosition& place, BlockData block, IServiceLocator& container) {
  container.World()->Apply(BlockChangedDataItem(place, block));
}

// The number under which a pot stores a plant; 0: the plant does not fit into a pot.
int PlantCode(const Item& plant) {
  using enum KitloCore::ItemId;
  // The low four bits hold the kind of plant and the bits above them its variant. A Flower with
  // decor id 3 gives 48 | 1 = 49, a Sapling with decor id 2 gives 32 | 3 = 35. Variants up to 15
  // fit into the single byte that UsePot stores.
  const int variant = plant.DecorId << 4;
  switch (plant.ItemId) {
    case Flower:
      return 1 | variant;
    case Dandelion:
      return 2;
    case Sapling:
      return 3 | variant;
    case Red_Mushroom:
      return 7;
    case Brown_Mushroom:
      return 8;
    case Cactus:
      return 9;
    case Dead_Bush:
      return 10;
    case Shrub:
      // Shrub variant 0 shares code 10 with Dead_Bush, variant 2 has its own code 11, and the
      // other variants do not fit into a pot.
      return plant.DecorId == 0 ? 10 : plant.DecorId == 2 ? 11 : 0;
    default:
      return 0;
  }
}

bool HoldsLantern(const BlockDataPosition& place, Direction side) {
  // A hanging lantern needs a solid underside above it, a standing one a solid top below it. None
  // is treated like Down, because ConstructLantern sets no overlay for a standing lantern and
  // BuildLantern passes the overlay in here. Sideways directions give false.
  if (side == Direction::Up) return place.Up().BlockData().Block().IsSolid(Direction::Down);
  return (side == Direction::Down || side == Direction::None) &&
         place.Down().BlockData().Block().IsSolid(Direction::Up);
}

}  // namespace

// --- Cakes

std::optional<BlockData> Actions::ConstructCake(const Block&, const BlockDataPosition&, Vec3, ItemId id, uint8_t decor,
                                                Direction, const AABBRaycastResult*, IServiceLocator&) {
  return BlockData(id, decor).WithHeight(10);
}

bool Actions::BuildCake(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                        const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  // Three things must hold: the cell is not taken by one of the listed plants, the block below can
  // be collided with, and that block is not in the second list. Both cells are read afresh on each
  // call, and WriteIf receives the verdict along with checkOnly.
  const BlockData floor = place.Down().BlockData();
  const bool mayStand =
      !Is::OneOf<Flower, Brown_Mushroom, Red_Mushroom, Crops, Sugar_Canes, Carrot_Block, Potato_Block, Beetroot_Block>(
          place.BlockData().ItemId()) &&
      floor.Block().IsCollider() &&
      !Is::OneOf<Chest, Crafting_Table, Farmland, Furnace, Pumpkin, Melon_block>(floor.ItemId());
  return WriteIf(mayStand, block, place, checkOnly);
}

bool Actions::UseCake(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                      IServiceLocator& container) {
  constexpr int SLICES = 7;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  // A cell without a chunk can be neither read nor changed, so the player must not be fed from it.
  if (!player || IsBuildingInstead(player) || !place.Chunk) return false;
  player->PlayerStats()->EatFood({.FoodPoints = 2, .SaturationPoints = 0.4f});
  // The decor id counts the slices already eaten. A whole cake is 0, the first use writes 1, and
  // the sixth writes 6; the seventh reaches SLICES and leaves Air, so one cake feeds seven times.
  const int eaten = place.BlockData().DecorId() + 1;
  // The data is built anew instead of being copied from the old block, so height, width, face and
  // overlay must all be given again. An eaten cake faces east whatever it had before.
  const BlockData rest = BlockData(ItemId::Cake_Block, uint8_t(eaten))
                             .WithHeight(10)
                             .WithWidth(14)
                             .WithFace(Direction::East)
                             .WithOverlay(Direction::East);
  Replace(place, eaten < SLICES ? rest : BlockData(ItemId::Air, 0), container);
  return true;
}

// --- Flower pots

std::optional<BlockData> Actions::ConstructPot(const Block&, const BlockDataPosition&, Vec3, ItemId id, uint8_t decor,
                                               Direction, const AABBRaycastResult*, IServiceLocator&) {
  return BlockData(id, decor).WithHeight(6).WithWidth(6);
}

bool Actions::BuildPot(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                       const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  const BlockData floor = place.Down().BlockData();
  const ItemId id = floor.ItemId();
  // Being solid enough to collide with is not sufficient: shapes such as stairs, gates and torches
  // are ruled out, and so are the listed blocks. The trapdoor test needs the whole BlockData, the
  // others only the id. The last line looks at the cell itself, which must not hold a carpet or
  // lantern.
  const bool mayStand = floor.Block().IsCollider() && !Is::Stairs(id) && !Is::FenceGate(id) &&
                        !Is::TrapDoorType(floor) && !Is::Torch(id) &&
                        !Is::OneOf<Chest, Crafting_Table, Furnace, Wooden_door, Iron_Door, Ice, Cactus, Leaves, Glass,
                                   Bed, Flower_Pot_Block, TNT, Glass_Pane>(id) &&
                        !Is::OneOf<Carpet, Lantern>(place.BlockData().ItemId());
  return WriteIf(mayStand, block, place, checkOnly);
}

bool Actions::UsePot(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                     IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  // A held item implies a player, since held is null without one; that is why player can be
  // dereferenced further down.
  if (!held || IsBuildingInstead(player) || !place.Chunk) return false;
  const BlockData old = place.BlockData();
  const int code = PlantCode(*held);
  // Code 0 means that the held item is no potted plant, so it is refused before anything is
  // changed or spent.
  if (old.AdditionalData() > 15 || code == 0) return false;
  BlockData pot = BlockData(ItemId::Flower_Pot_Block, 0).WithHeight(5).WithWidth(5).WithAdditional(uint8_t(code));
  // The new data starts empty, so the falling directions of the old pot are carried over. The mask
  // keeps the lowest six bits and clears the top two: 0xC5 becomes 0x05.
  pot.SetDirectionsFalling(old.DirectionsFalling() & 0x3F);
  // Compared only after the directions are copied, so putting in the plant that is already there
  // gives equal data. The click then has no effect and costs no item.
  if (pot == old) return false;
  Replace(place, pot, container);
  Spend(*player, *held, container);
  return true;
}

// --- Lanterns

std::optional<BlockData> Actions::ConstructLantern(const Block&, const BlockDataPosition& place, Vec3, ItemId id,
                                                   uint8_t, Direction into, const AABBRaycastResult*,
                                                   IServiceLocator&) {
  // Lanterns attach only to a ceiling or a floor, and an empty result means that nothing can be
  // placed. The overlay Up marks the hanging form; the standing form leaves the overlay unset.
  if (!IsFlat(into) || !HoldsLantern(place, into)) return {};
  return into == Direction::Up ? BlockData(id, 0).WithOverlay(Direction::Up) : BlockData(id, 0);
}

bool Actions::BuildLantern(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                           IServiceLocator& container, const std::string&, bool isPlayer, ITileEntity*,
                           bool checkOnly) {
  // ConstructLantern makes the same support test when it computes the data, so a player's lantern
  // is not tested again here. For other builders the overlay decides which neighbour must carry
  // it.
  return (isPlayer || HoldsLantern(place, block.OverlayDirection())) &&
         Block::BuildOrdinary(block, place, sendChanges, container, isPlayer, checkOnly);
}

// --- Paintings

std::optional<BlockData> Actions::ConstructPainting(const Block&, const BlockDataPosition& place, Vec3, ItemId, uint8_t,
                                                    Direction wall, const AABBRaycastResult*, IServiceLocator&) {
  // A painting needs a wall, so floors and ceilings give no block.
  if (IsFlat(wall)) return {};
  uint8_t number = 0;
  // The painting number comes back through the last argument and becomes the decor id. It starts
  // at 0 and depends on the cell and on the side the picture faces.
  PaintingController::GetPaintingSize(Anti(wall), place, number);
  return BlockData(ItemId::Painting, number).WithHeight(1).WithWidth(1).WithFace(Anti(wall)).WithOverlay(wall);
}

bool Actions::BuildPainting(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                            IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  // PaintingController::Build gathers the blocks it touches in this list, and their events are
  // raised together once it has succeeded. An occupied cell stops the || before Build is called,
  // and a mere check raises no events.
  EvolvedBlocks updated;
  if (place.BlockData().ItemId() != ItemId::Air || !PaintingController::Build(place, block, updated, checkOnly))
    return false;
  if (!checkOnly) container.World()->RaiseUpdatedBlockEvents(updated);
  return true;
}

// --- Furniture

bool Actions::BuildFurniture(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                             IServiceLocator& container, const std::string&, bool isPlayer, ITileEntity*,
                             bool checkOnly) {
  // The decor id selects the furniture model. If there is no such model the function gives up
  // silently, while an unsuitable place is explained to the user with an alert.
  if (!FurnitureHelper::HasModel(container, block.DecorId())) return false;
  if (FurnitureHelper::CanBuildFurniture(place, 0))
    return Block::BuildOrdinary(block, place, sendChanges, container, isPlayer, checkOnly);
  if (container.UIManager())
    container.UIManager()->Show(
        PanelType::AlertPanel,
        AlertPanelOptions(container.LocalizationController()->GetDescription(UIElement::FurnitureFailToBuild)));
  return false;
}

// --- Campfires

std::optional<BlockData> Actions::ConstructCampfire(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                    uint8_t decor, Direction, const AABBRaycastResult*,
                                                    IServiceLocator&) {
  return BlockData(id, decor).WithHeight(11).WithFace(Anti(ToDirection4(look)));
}

bool Actions::BuildCampfire(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                            IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                            bool checkOnly) {
  const BlockData floor = place.Down().BlockData();
  // The floor must be a full cube that can be collided with. If it is not, the && stops before
  // BuildContainer, so no block is written and no contents are registered.
  return floor.Block().IsCollider() && floor.Block().IsCube() &&
         BuildContainer(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
}

bool Actions::UseCampfire(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  if (!held || IsBuildingInstead(player) || !RulesOf(container).StationsOpen) return false;
  Campfire* fire = container.TileEntityManager()->GetCampfire(dimension, at);
  if (!fire) return false;
  bool isHandled = false;
  // Campfire::Use answers twice: the result is the number of items to take from the hand, and
  // isHandled tells whether the click had a meaning. A click can thus be handled with 0 items
  // taken.
  const int taken = fire->Use(*held, isHandled);
  if (taken > 0) Spend(*player, *held, container, taken);
  return isHandled;
}

// Lights a portal when flint and steel are used on its frame.
bool Actions::IgniteObsidian(const Block& kind, IPlayerController* player, BlockData block, DimensionType dimension,
                             Vector3i at, Vec3 normal, IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // Without a player the ignition comes from something else in the world and needs no tool. A
  // player must hold flint and steel.
  if (player && (!held || held->ItemId != ItemId::Flint_and_Steel)) return false;
  if (!RulesOf(container).PortalsLead) {
    // Only a player is told why no portal appears; other sources of fire just fail.
    if (player && container.UIManager()) container.UIManager()->ShowNotice(UIElement::RestsTogether);
    return false;
  }
  PortalManager* portals = container.PortalManager();
  // The search starts in the free cell in front of the touched side: obsidian at (10, 64, 5) hit
  // from above, with normal (0, 1, 0), gives (10, 65, 5). If no portal can be made there, the
  // block catches fire like an ordinary one.
  if (!portals || !portals->ActivatePortal(player, dimension, at + RoundToV3i(normal)))
    return kind.IgniteOrdinary(player, block, dimension, at, normal, container);
  // Counts as a use of the flint and steel only when a portal was lit; on the ordinary path this
  // is left to IgniteOrdinary.
  if (player) player->UseItemInHand(false, ItemAction::Using, BlockData());
  return true;
}

bool Actions::IgniteCampfire(const Block& kind, IPlayerController* player, BlockData block, DimensionType dimension,
                             Vector3i at, Vec3 normal, IServiceLocator& container) {
  // A player's fire takes the ordinary route. Only ignition without a player lights the campfire
  // directly, and the result then tells whether one stood in that cell.
  if (player) return kind.IgniteOrdinary(player, block, dimension, at, normal, container);
  Campfire* fire = container.TileEntityManager()->GetCampfire(dimension, at);
  if (fire) fire->LitUp(true);
  return fire;
}

// --- Item frames

std::optional<BlockData> Actions::ConstructFrame(const Block&, const BlockDataPosition&, Vec3, ItemId, uint8_t,
                                                 Direction wall, const AABBRaycastResult*, IServiceLocator&) {
  // Frames hang on walls only; for a floor or ceiling the empty optional refuses the placement.
  return IsFlat(wall) ? std::nullopt : std::optional(OnWall(ItemId::Item_Frame, wall));
}

bool Actions::BuildFrame(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                         IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                         bool checkOnly) {
  // The overlay set by OnWall points at the wall, so shifting by it gives the cell that must carry
  // the frame. Its chunk is tested before its block is read, since the wall may lie across a chunk
  // border.
  const BlockDataPosition wall = place.Shift(block.OverlayDirection());
  return place.BlockData().ItemId() == ItemId::Air && wall.Chunk && wall.BlockData().Block().IsCollider() &&
         BuildContainer(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
}

bool Actions::UseFrame(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                       IServiceLocator& container) {
  if (!player || IsBuildingInstead(player) || !RulesOf(container).FramesOpen) return false;
  ItemFrame* frame = container.TileEntityManager()->GetItemFrame(dimension, at);
  const ItemPtr held = player->ItemInHand();
  if (!frame) return false;
  // A filled frame turns its item one step per click and ignores the hand. An empty one takes the
  // held item, which is then spent. With nothing in either, the click is handled without a change
  // and without a sound.
  if (frame->Item()) {
    frame->SetItemRotation(frame->ItemRotation() + 1);
  } else if (held) {
    frame->SetItem(held);
    Spend(*player, *held, container);
  } else {
    return true;
  }
  if (container.SoundsManager()) container.SoundsManager()->PlayBlockBuilt(kind, ToV3(at));
  return true;
}

// --- Spawners

std::optional<BlockData> Actions::ConstructSpawner(const Block&, const BlockDataPosition& place, Vec3 look, ItemId,
                                                   uint8_t, Direction, const AABBRaycastResult*,
                                                   IServiceLocator& container) {
  const IEntityLifeCycleSystem* creatures = container.EntityLifeCycleSystem();
  // The creature is drawn when the block data is made and travels in the additional data, as one
  // byte. Without a life cycle system it is NotSet, and the spawner can still be placed.
  const EntityId inside =
      creatures ? creatures->GetRandomEntityForMonsterSpawner(DimensionOf(place)) : EntityId::NotSet;
  return BlockData(ItemId::Monster_Spawner, 0).WithFace(Anti(ToDirection4(look))).WithAdditional(uint8_t(inside));
}

// A spawn egg sets the creature of a spawner, and is not used up.
bool Actions::UseSpawner(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at,
                         Vec3 normal, IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // Anything but a spawn egg, or an egg while the rules forbid setting creatures out, falls back
  // to the ordinary use of the block.
  if (!held || held->ItemId != ItemId::Spawn_Egg || !RulesOf(container).MaySetOut)
    return kind.UseOrdinary(player, dimension, at, normal, container);
  auto* spawner = dynamic_cast<MobSpawner*>(
      container.TileEntityManager()->GetTileEntityManager(ItemId::Monster_Spawner)->GetEntity(dimension, at));
  // The egg's decor id says which creature it holds. There is no Spend call here, so the egg stays
  // in the hand.
  if (spawner) spawner->ReplaceMob(SpawnEgg::GetEntityId(held->DecorId));
  return spawner;
}

// --- Signs

std::optional<BlockData> Actions::ConstructSign(const Block&, const BlockDataPosition& place, Vec3 look, ItemId,
                                                uint8_t, Direction into, const AABBRaycastResult*, IServiceLocator&) {
  // The support is the neighbour on the touched side. Only a side wall that can be collided with
  // and accepts signs gets a wall sign; a refused wall does not end the placement but leads to a
  // standing sign.
  const BlockData support = place.Shift(into).BlockData();
  if (!IsFlat(into) && support.Block().IsCollider() && SignManager::CanSetSignTo(support.ItemId()))
    return OnWall(ItemId::Wall_Sign, into);
  // A standing sign turns towards the builder, whereas a wall sign takes its face from the wall.
  // The face is stored twice, as a direction and as the byte in the additional data.
  const Direction face = Anti(ToDirection4(look));
  return BlockData(ItemId::Standing_Sign, 0)
      .WithFace(face)
      .WithOverlay(into)
      .WithAdditional(uint8_t(BlockHelper::AddDirectionToByte(0, face)));
}

bool Actions::BuildSign(const Block& kind, BlockData block, const BlockDataPosition& place, bool&,
                        IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                        bool checkOnly) {
  const ItemId floor = place.Down().BlockData().ItemId();
  const BlockData here = place.BlockData();
  if (floor == ItemId::Flower_Pot_Block || Is::OneOf<ItemId::Snow, ItemId::Carpet>(here.ItemId())) return false;
  // Snow below rules out only the kinds whose BlockType is Sign; others may hang above it.
  if (floor == ItemId::Snow && kind.BlockType() == BlockType::Sign) return false;
  // Wall and standing signs have separate ids, so the manager is chosen by the id of the block
  // being built. Under either id it must be a SignManager, because the cast is not checked.
  auto* signs = static_cast<SignManager*>(container.TileEntityManager()->GetTileEntityManager(block.ItemId()));
  EvolvedBlocks updated;
  // The manager gets the data that was in the cell before, and notes the touched blocks in
  // updated. Their events are raised only at the end, after the contents are registered.
  if (!signs || !signs->BuildSign(here, DimensionOf(place), place.WorldPos, block, updated, checkOnly)) return false;
  if (checkOnly) return true;
  RegisterContents(block.ItemId(), place, name, contents, container);
  Sign* sign = container.TileEntityManager()->GetSign(DimensionOf(place), place.WorldPos, block.ItemId());
  // The panel for the new sign opens only for a player's own placement, and only if both a UI
  // manager and a network are present. Otherwise it is skipped and the sign still stands.
  if (isPlayer && sign && container.UIManager() && container.Network()) {
    SignPanelOptions options;
    options.Player = LocalPlayer(container);
    options.Sign = std::static_pointer_cast<Sign>(sign->shared_from_this());
    container.UIManager()->Show(PanelType::SignPanel, options);
  }
  container.World()->RaiseUpdatedBlockEvents(updated);
  return true;
}

// --- Snow, grass, soul sand and logs

// Snow can be placed on snow, which becomes higher.
bool Actions::CanReplaceSnow(const Block&, const BlockDataPosition&, ItemId, uint8_t) { return true; }

std::optional<BlockData> Actions::ConstructSnow(const Block&, const BlockDataPosition& place, Vec3, ItemId id,
                                                uint8_t decor, Direction, const AABBRaycastResult*, IServiceLocator&) {
  const BlockData here = place.BlockData();
  // The additional data holds the number of layers. Snow with 3 layers becomes 4 and gets height
  // 8; an empty cell starts with 1 layer and height 2.
  const int layers = here.ItemId() == ItemId::Snow ? here.AdditionalData() + 1 : 1;
  // Seven layers, with height 14, are the most that lie as snow. One more makes 8, which turns the
  // cell into a full Snow_Block.
  if (layers > 7) return BlockData(ItemId::Snow_Block, 0);
  return BlockData(id, decor).WithHeight(2 * layers).WithAdditional(uint8_t(layers));
}

bool Actions::BuildSnow(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                        const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  const ItemId here = place.BlockData().ItemId();
  if (here == Fire) {  // snow that is placed into fire only puts it out
    place.SetBlock(BlockData(), true, true);
    return false;
  }
  const BlockData floor = place.Down().BlockData();
  const ItemId id = floor.ItemId();
  // Snow on snow is accepted at once and the floor is not looked at again. For the first layer the
  // floor must be able to carry it: not a low shape, not a fence or wall, and not one of the
  // listed blocks.
  const bool mayLie =
      here == Snow || (here != Carpet && floor.Block().IsCollider() && !Is::FenceWall(id) && !IsLowShape(floor) &&
                       !Is::OneOf<Flower_Pot_Block, Glass, Lily_Pad, Ice, Packed_Ice, Carpet, Glass_Pane, Piston_Head,
                                  Farmland, Cactus, Iron_Bars, Cauldron, Tripwire, Glowstone>(id));
  return WriteIf(mayLie, block, place, checkOnly);
}

bool Actions::UseSoulSand(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  if (!held || held->ItemId != ItemId::Nether_Wart_Item) return false;
  const BlockDataPosition above = container.World()->GetBlockDataPosition(dimension, at).Up();
  // The wart grows in the cell above, which must be loaded and empty. The seed is spent only after
  // this test, so a failed attempt costs nothing.
  if (!above.Chunk || above.BlockData().ItemId() != ItemId::Air) return false;
  Replace(above, BlockData(ItemId::Nether_Wart, 0), container);
  Spend(*player, *held, container);
  return true;
}

// Cocoa beans are planted on the sides of jungle logs.
bool Actions::UseLog(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                     IServiceLocator& container) {
  constexpr int JUNGLE = 3;
  // The ordinary use goes first, and planting is tried only if it did nothing.
  if (kind.UseOrdinary(player, dimension, at, normal, container)) return true;
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  const Direction side = BlockHelper::GetDirectionFromNormal(normal, false);
  if (!held || held->ItemId != ItemId::Cocoa || IsFlat(side)) return false;
  const BlockDataPosition log = container.World()->GetBlockDataPosition(dimension, at);
  const BlockDataPosition front = log.Shift(side);
  // Both chunks are tested before either block is read, because the cell in front may belong to
  // another chunk than the log. The decor id must be exactly JUNGLE, and the front cell must be
  // empty.
  if (!IsStable(log.Chunk) || !IsStable(front.Chunk) || log.BlockData().DecorId() != JUNGLE ||
      front.BlockData().ItemId() != ItemId::Air)
    return false;
  // The pod faces away from the log and its overlay points back at it: on the east side of a log
  // it stands one cell east, with face east and overlay west.
  Replace(front, BlockData(ItemId::Cocoa, 0).WithWidth(7).WithFace(side).WithOverlay(Anti(side)), container);
  Spend(*player, *held, container);
  return true;
}

// --- TNT

bool Actions::UseTNT(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                     IServiceLocator& container) {
  if (!player) return false;
  // Sneaking turns to the ordinary use before the hand is looked at, so a sneaking player does not
  // light the TNT here even with flint and steel.
  if (IsSneaking(*player)) return kind.UseOrdinary(player, dimension, at, normal, container);
  const ItemPtr held = player->ItemInHand();
  if (!held || held->ItemId != ItemId::Flint_and_Steel) return false;
  player->UseItemInHand(false, ItemAction::Using, BlockData());
  // The player is passed along, so the ignition can be traced to whoever lit it.
  Block::IgniteTNT(dimension, at, container, player);
  return true;
}

}  // namespace Qel::Quarvo
