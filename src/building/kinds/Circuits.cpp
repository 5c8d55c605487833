// Buttons, levers, pressure plates, wires and other parts of circuits.
#include "building/kinds/Kinds.h"
#include "building/placing/NeighbourShapes.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "items/DropType.h"
#include "items/ItemSet.h"
#include "mechanics/circuits/RedstoneComponent.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "mechanics/circuits/TripwireHookManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr uint8_t FULL_POWER = 15;

// Blocks that cannot hold parts of circuits.
bool IsPoorAnchor(ItemId id) {
  using enum KitloCore::ItemId;
  // Shared by buttons, plates, repeaters and hooks. Plates and repeaters make exceptions for some
  // of these blocks, so a new entry here affects all four.
  return Is::PressurePlate(id) || Is::FenceWall(id) || Is::Crops(id) ||
         Is::OneOf<Flower_Pot_Block, Cake_Block, Cactus, Iron_Bars, Glowstone, Glass_Pane, Lily_Pad, Leaves, Farmland,
                   Piston_Head>(id);
}
// A further list for plates, repeaters and hooks. Buttons do not ask it; BuildButton has its own,
// shorter list that holds back levers only.
bool IsNoFloor(ItemId id) {
  using enum KitloCore::ItemId;
  return Is::Sign(id) || Is::Torch(id) || Is::OneOf<Shrub, Dead_Bush, Ladder, Vines, Lantern, Sugar_Canes>(id);
}
// Plants that must not be replaced by a part of a circuit. Ferns and tall grass do not count, so
// plates and repeaters may take their place.
bool IsPlanted(BlockData here) {
  return Is::Crops(here.ItemId()) || (Is::Flower(here.ItemId()) && !Is::FernOrTallGrass(here));
}

// Stairs and slabs hold buttons and levers only where their face is whole.
bool CanPlaceAtStairs(BlockData button, BlockData stairs) {
  // The overlay points from the button to the block that holds it. `Up` therefore means stairs
  // overhead, whose underside is whole unless they are upside down, and `Down` means stairs below,
  // whose top is whole only if they are. At the sides the stairs must face the same way as the
  // overlay.
  const Direction side = button.OverlayDirection();
  if (side == Direction::Up) return !Is::UpsideDown(stairs);
  return side == Direction::Down ? Is::UpsideDown(stairs) : side == stairs.FaceDirection();
}
bool CanPlaceAtSlab(BlockData button, BlockData slab) {
  // As with stairs, but the sides of a slab never hold anything: a button hangs under a lower slab
  // or stands on an upper one.
  const Direction side = button.OverlayDirection();
  if (side == Direction::Up) return !Is::SlabUpsideDown(slab);
  return side == Direction::Down && Is::SlabUpsideDown(slab);
}

// Switches a part of a circuit on or off, with its sound. False: there is no such part.
bool Switch(DimensionType dimension, Vector3i at, bool on, IServiceLocator& container) {
  IRedstoneManager* circuits = container.RedstoneManager();
  // A block may stand there without being known to the circuits; then nothing is heard or changed,
  // and the caller can pass the tap on.
  if (!circuits || !circuits->GetRedstone(dimension, at)) return false;
  const ItemId id = container.World()->GetBlock(dimension, at).ItemId();
  if (container.SoundsManager()) container.SoundsManager()->PlayRedstoneMechanismSound(id, ToV3(at), on);
  circuits->Activate(dimension, at, on ? FULL_POWER : uint8_t(0));
  return true;
}

// Changes the setting of a part, such as a repeater. `change` returns true if it sounds like switching on.
bool Adjust(DimensionType dimension, Vector3i at, IServiceLocator& container, bool (*change)(BlockData&)) {
  // `change` works on a copy, which reaches the world only through Apply. As a plain function
  // pointer it takes only lambdas that capture nothing, so all they know is the block itself.
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  if (!IsStable(place.Chunk)) return false;
  BlockData block = place.BlockData();
  const bool isOn = change(block);
  container.World()->Apply(BlockChangedDataItem(place, block));
  if (container.SoundsManager()) container.SoundsManager()->PlayRedstoneMechanismSound(block.ItemId(), ToV3(at), isOn);
  return true;
}

// Whether wire can be placed there on or against that block.
bool CanBuildOnBlockUnder(const BlockDataPosition& place, BlockData blockUnder) {
  using enum KitloCore::ItemId;
  // `here` is the content of the cell that the wire would take, `blockUnder` the block that it
  // would lie on or lean against. Both have to agree.
  const BlockData here = place.BlockData();
  // Exempts flowers with these two decors from the ban on flowers below, so wire may replace them.
  const bool isLow = here.DecorId() == 2 || here.DecorId() == 3;
  return !Is::OneOf<Cactus, Farmland>(blockUnder.ItemId()) && !Is::Crops(blockUnder.ItemId()) &&
         !(Is::Flower(here.ItemId()) && !isLow) && !Is::Crops(here.ItemId()) && !Is::Liquid(here.ItemId()) &&
         !Is::Mushroom(here.ItemId()) &&
         !Is::OneOf<Sapling, Sugar_Canes, Vines, Dead_Bush, Lily_Pad, Piston_Head>(here.ItemId());
}

}  // namespace

// --- Buttons and levers

// The first side where a block stands; `None` if there is none.
static Direction Check4Directions(const BlockDataPosition& place) {
  // The order decides where several blocks stand around: the four walls are tried before the
  // ceiling and the floor.
  for (Direction side :
       {Direction::South, Direction::East, Direction::North, Direction::West, Direction::Up, Direction::Down})
    if (place.Shift(side).BlockData().Block().IsCollider()) return side;
  return Direction::None;
}

std::optional<BlockData> Actions::ConstructButton(const Block&, const BlockDataPosition& place, Vec3 look, ItemId id,
                                                  uint8_t decor, Direction into, const AABBRaycastResult*,
                                                  IServiceLocator&) {
  Direction face = ToDirection6(look);
  // Fire gives no useful side to attach to, so the side that was tapped is ignored and both
  // directions point to the first solid neighbour.
  if (place.BlockData().ItemId() == ItemId::Fire) {
    face = into = Check4Directions(place);
  }
  // The overlay stores the side of the block that holds the button; BuildButton finds its anchor
  // by it.
  return BlockData(id, decor).WithHeight(2).WithWidth(6).WithFace(face).WithOverlay(into);
}

std::optional<BlockData> Actions::ConstructLever(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                 uint8_t decor, Direction into, const AABBRaycastResult*,
                                                 IServiceLocator&) {
  Direction face = ToDirection6(look);
  // Opposite directions look the same for a lever, so they are folded into one: East becomes West
  // and North becomes South.
  if (face == Direction::East || face == Direction::North) face = Anti(face);
  // A lever on a floor or ceiling is 7 high, one on a wall 15.
  const bool isFlat = into == Direction::Up || into == Direction::Down;
  return BlockData(id, decor).WithHeight(isFlat ? 7 : 15).WithFace(face).WithOverlay(into);
}

bool Actions::BuildButton(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                          const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  const BlockDataPosition wall = place.Shift(block.OverlayDirection());
  const BlockData anchor = wall.BlockData();
  const ItemId here = place.BlockData().ItemId();
  // Levers are stricter than buttons. These blocks are refused only if the block being placed is a
  // lever.
  const bool holdsLever = !Is::OneOf<Ladder, Sugar_Canes, Lantern>(anchor.ItemId()) && !Is::Sign(anchor.ItemId()) &&
                          !Is::Torch(anchor.ItemId());
  // The anchor must be in a loaded column, solid and whole on the side in question. The last
  // conditions concern the cell itself: carpets, snow and crops are not replaced.
  const bool mayHang = wall.Chunk && anchor.Block().IsCollider() && !IsPoorAnchor(anchor.ItemId()) &&
                       anchor.ItemId() != Snow && (!Is::Stairs(anchor.ItemId()) || CanPlaceAtStairs(block, anchor)) &&
                       (!Is::Slab(anchor.ItemId()) || CanPlaceAtSlab(block, anchor)) &&
                       (block.ItemId() != Lever || holdsLever) && !Is::OneOf<Carpet, Snow>(here) && !Is::Crops(here);
  return WriteIf(mayHang, block, place, checkOnly);
}

bool Actions::UseButton(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                        IServiceLocator& container) {
  const IRedstoneManager* circuits = container.RedstoneManager();
  // When the player means to build, the tap is refused so that it can go on to placing a block.
  if (IsBuildingInstead(player) || !circuits || !circuits->GetRedstone(dimension, at)) return false;
  // A button that is still pressed uses up the tap without a second sound or activation.
  return circuits->GetRedstone(dimension, at)->IsActive() ||  // it is still pressed
         Switch(dimension, at, true, container);
}

bool Actions::UseLever(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                       IServiceLocator& container) {
  // A lever has no time of its own: the new state is the reverse of the one stored in the block. A
  // button, in contrast, is only ever switched on by a tap.
  return !IsBuildingInstead(player) &&
         Switch(dimension, at, !container.World()->GetBlock(dimension, at).RedstoneActive(), container);
}

// --- Pressure plates

std::optional<BlockData> Actions::ConstructPlate(const Block&, const BlockDataPosition&, Vec3, ItemId id, uint8_t decor,
                                                 Direction into, const AABBRaycastResult*, IServiceLocator&) {
  // Face and overlay are the same side, unlike for buttons, as the look does not matter for a
  // plate.
  return BlockData(id, decor).WithHeight(2).WithFace(into).WithOverlay(into);
}

bool Actions::BuildPlate(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                         const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  // The anchor is the block that was tapped and the floor the one underneath. They differ if a
  // side was tapped, and each has to pass its own tests.
  const BlockData anchor = place.Shift(block.OverlayDirection()).BlockData(), floor = place.Down().BlockData();
  const BlockData here = place.BlockData();
  const ItemId id = anchor.ItemId();
  // Piston heads and the fences and walls of Is::FenceWall are poor anchors for buttons, but they
  // do hold plates, so they are taken out of that list again.
  const bool mayLie = !(IsPoorAnchor(id) && id != Piston_Head && !Is::FenceWall(id)) && !IsNoFloor(id) &&
                      !Is::OneOf<Cobweb, Cauldron>(id) && !IsLowShape(anchor) && !IsLowShape(floor) &&
                      floor.ItemId() != Air && here.ItemId() != Carpet && !IsPlanted(here);
  return WriteIf(mayLie, block, place, checkOnly);
}

// --- Repeaters and comparators

std::optional<BlockData> Actions::ConstructRepeater(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                    uint8_t decor, Direction into, const AABBRaycastResult*,
                                                    IServiceLocator&) {
  // Repeaters lie only on a floor; an empty result means that there is no block to place.
  if (into != Direction::Down) return {};
  // The face is the reverse of the look, rounded to one of four directions.
  return BlockData(id, decor).WithHeight(2).WithFace(Anti(ToDirection4(look))).WithOverlay(Direction::Down);
}

bool Actions::BuildRepeater(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                            const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockData floor = place.Down().BlockData();
  const BlockData here = place.BlockData();
  const ItemId id = floor.ItemId();
  // These have a whole top although they are no cubes, so they are let through by the shape test
  // below.
  const bool isUpper = (Is::Stairs(id) && Is::UpsideDown(floor)) || (Is::Slab(id) && Is::SlabUpsideDown(floor));
  // The floor must be solid with a whole top. A piston head is accepted again here, but fences and
  // walls are not, unlike for plates.
  const bool mayLie = floor.Block().IsCollider() && (floor.Block().IsCube() || isUpper) &&
                      !(IsPoorAnchor(id) && id != ItemId::Piston_Head) && !IsNoFloor(id) &&
                      here.ItemId() != ItemId::Carpet && !IsPlanted(here);
  return WriteIf(mayLie, block, place, checkOnly);
}

bool Actions::UseRepeater(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  // As a constant expression this can be read in the lambda without a capture, which Adjust could
  // not accept.
  constexpr int LONGEST = 3;
  return !IsBuildingInstead(player) && Adjust(dimension, at, container, [](BlockData& block) {
    // Each tap lengthens the delay by a step and starts again after the longest: 0, 1, 2, 3, 0. A
    // stored value above 3 also goes back to 0. The result is true each time, so all steps sound
    // alike.
    const int delay = block.AdditionalData();
    block.SetAdditionalData(delay < LONGEST ? uint8_t(delay + 1) : uint8_t(0));
    return true;
  });
}

bool Actions::UseComparator(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                            IServiceLocator& container) {
  return !IsBuildingInstead(player) && Adjust(dimension, at, container, [](BlockData& block) {
    // Flips the lowest bit and leaves the others: 2 becomes 3, then 2 again. The sound follows the
    // new bit, so 3 sounds like switching on and 2 like switching off.
    block.SetAdditionalData(block.AdditionalData() ^ 1);
    return (block.AdditionalData() & 1) != 0;
  });
}

// --- Wire

std::optional<BlockData> Actions::ConstructWire(const Block&, const BlockDataPosition& place, Vec3 look, ItemId id,
                                                uint8_t decor, Direction into, const AABBRaycastResult*,
                                                IServiceLocator&) {
  if (place.BlockData().ItemId() == ItemId::Fire) {  // wire that is placed into fire only puts it out
    // This already writes to the world, although the function otherwise only describes a block.
    // The empty result then keeps wire from being placed.
    place.SetBlock(BlockData(), true, true);
    return {};
  }
  // A floor is left to BuildWire, which makes the same test there. Against a wall or ceiling it
  // has to be made now, as BuildWire looks only at the block below.
  if (into != Direction::Down && !CanBuildOnBlockUnder(place, place.Shift(into).BlockData())) return {};
  BlockData wire = BlockData(id, decor).WithHeight(1).WithFace(Anti(ToDirection4(look)));
  wire.SetContentData(128);
  return wire;
}

bool Actions::BuildWire(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                        const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockData floor = place.Down().BlockData();
  // The first test asks whether that floor can carry wire at all, the second also whether the
  // present content of the cell may be replaced.
  const bool mayLie = RedstoneSet::CouldWireBePlacedAbove(floor) && CanBuildOnBlockUnder(place, floor);
  return WriteIf(mayLie, block, place, checkOnly);
}

// --- Sensors and observers

std::optional<BlockData> Actions::ConstructSensor(const Block&, const BlockDataPosition&, Vec3, ItemId id,
                                                  uint8_t decor, Direction, const AABBRaycastResult*,
                                                  IServiceLocator&) {
  return BlockData(id, decor).WithHeight(6);
}

bool Actions::UseSensor(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                        IServiceLocator& container) {
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  // The column must be loaded, since the changed block is written back to this place.
  if (IsBuildingInstead(player) || !place.Chunk) return false;
  BlockData sensor = place.BlockData();
  // The exclusive or swaps each decor with its partner, 0 with 1, so a second tap restores the
  // first state. The rest of the block is kept, as it is a changed copy.
  sensor.SetDecorId(sensor.DecorId() ^ 1);  // between day and night
  container.World()->Apply(BlockChangedDataItem(place, sensor));
  return true;
}

std::optional<BlockData> Actions::ConstructObserver(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                    uint8_t decor, Direction, const AABBRaycastResult*,
                                                    IServiceLocator&) {
  // All six directions are possible, so an observer may also look up or down; repeaters and wire
  // have only four.
  return BlockData(id, decor).WithFace(ToDirection6(look));
}

// --- Tripwire

std::optional<BlockData> Actions::ConstructTripwire(const Block&, const BlockDataPosition&, Vec3 look, ItemId, uint8_t,
                                                    Direction, const AABBRaycastResult*, IServiceLocator&) {
  // The given id and decor are ignored, since the item in the hand is not the block that is
  // placed.
  return BlockData(ItemId::Tripwire, 0)
      .WithHeight(1)
      .WithWidth(0)
      .WithFace(Anti(ToDirection4(look)))
      .WithOverlay(Direction::Down);
}

bool Actions::BuildTripwire(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                            IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockData floor = place.Down().BlockData();
  // A tripwire is accepted as a floor although it is not solid.
  if (!floor.Block().IsCollider() && floor.ItemId() != ItemId::Tripwire) return false;
  // Must come before Build, which changes the world. A check therefore covers the floor only, and
  // Build may still refuse afterwards.
  if (checkOnly) return true;
  EvolvedBlocks updated;
  if (!TripwireBuilder::Build(updated, block, place, true)) return false;
  // Announced once, after all cells are written; if Build refuses, nothing is announced.
  container.World()->RaiseUpdatedBlockEvents(updated);
  return true;
}

// Shears cut a tripwire. The tap then still does what else it can.
bool Actions::UseTripwire(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  // Stays null without a player or when he means to build, so the next test covers these cases
  // together with an empty hand.
  const ItemPtr held = player && !IsBuildingInstead(player) ? player->ItemInHand() : nullptr;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  if (!held || held->ItemId != ItemId::Shears || !place.Chunk) return false;
  // The manager is told while the wire still stands; only then is the block removed.
  if (container.TripwireHookManager()) container.TripwireHookManager()->CutWire(dimension, at);
  container.World()->Apply(BlockChangedDataItem(place, BlockData()));
  // Only survival gives the string back.
  if (container.GameData()->IsSurvival() && container.DropManager())
    container.DropManager()->Drop(dimension, ToV3(at), ItemSet::GetItemClone(ItemId::String, 0),
                                  DropType::InstantPlace);
  return false;
}

std::optional<BlockData> Actions::ConstructHook(const Block&, const BlockDataPosition&, Vec3, ItemId id, uint8_t decor,
                                                Direction wall, const AABBRaycastResult*, IServiceLocator&) {
  // Hooks hang on walls only, so a floor or ceiling yields no block.
  if (wall == Direction::Up || wall == Direction::Down) return {};
  return BlockData(id, decor).WithWidth(8).WithOverlay(wall);
}

bool Actions::BuildHook(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                        const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  const BlockDataPosition wall = place.Shift(block.OverlayDirection());
  const BlockData anchor = wall.BlockData(), here = place.BlockData();
  const ItemId id = anchor.ItemId();
  // Stairs hold a hook only if they face the same way as the overlay, which is the rule for the
  // sides in CanPlaceAtStairs.
  const bool isTurned = Is::Stairs(id) && anchor.FaceDirection() != block.OverlayDirection();
  // Slabs are refused in either half, since a hook hangs at the side. Ferns and tall grass are
  // named separately because IsPlanted lets them pass.
  const bool mayHang = wall.Chunk && !IsPoorAnchor(id) && !IsNoFloor(id) && !isTurned && !Is::Slab(id) &&
                       !Is::OneOf<Ice, Packed_Ice, Tripwire_Hook>(id) && !Is::OneOf<Carpet, Snow>(here.ItemId()) &&
                       !IsPlanted(here) && !Is::FernOrTallGrass(here);
  return WriteIf(mayHang, block, place, checkOnly);
}

}  // namespace Qel::Quarvo
