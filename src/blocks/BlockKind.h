// One row of the block tables under blocks/kinds: everything in which a kind differs from an ordinary block. What a row
// does not name keeps the value given here. Rows are constant; Block answers from them.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "blocks/BlockSounds.h"
#include "blocks/EnumSet.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "native/BlockType.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class ITileEntity;
struct AABBRaycastResult;
struct BlockDataPosition;

using ToolSet = EnumSet<ToolType>;
using WeaponSet = EnumSet<WeaponType>;
using MaterialSet = EnumSet<ItemMaterial>;

// The ids that a kind serves: all variants of an id, or a range of them.
struct BlockSlots {
  struct Slot {
    KitloCore::ItemId Id = ItemId::Air;
    uint8_t FirstDecor = 0, LastDecor = 0;

    constexpr Slot() = default;
    constexpr Slot(KitloCore::ItemId id) : Id(id) {}
    constexpr Slot(KitloCore::ItemId id, uint8_t decor) : Slot(id, decor, decor) {}
    constexpr Slot(KitloCore::ItemId id, uint8_t first, uint8_t last) : Id(id), FirstDecor(first), LastDecor(last) {}
  };
  std::array<Slot, 8> Slots;
  int Count = 0;

  constexpr BlockSlots(std::initializer_list<Slot> slots) {
    for (const Slot& slot : slots) Slots[size_t(Count++)] = slot;
  }
  constexpr const Slot* begin() const { return Slots.data(); }
  constexpr const Slot* end() const { return Slots.data() + Count; }
};

// Faces on which other blocks may stand or hang: a bit per Direction.
namespace Solid {
inline constexpr uint8_t Nowhere = 0;
inline constexpr uint8_t Sides = 0x3F;       // the six faces
inline constexpr uint8_t Everywhere = 0xFF;  // the six faces, and Direction::Default and None
constexpr uint8_t AllBut(Direction face) { return uint8_t(Everywhere & ~(1 << int(face))); }
}  // namespace Solid

// The tools that get the loot out of a block, and those that dig it fast.
struct HarvestRule {
  ToolSet Tools{ToolType::None};  // None: the bare hand
  WeaponSet Weapons{WeaponType::None};
  MaterialSet Materials{ItemMaterial::None};  // None: any
  MaterialSet Accelerators{ItemMaterial::None};
};

// Functions for the odd behaviour of a kind. A row without one behaves like an ordinary block.
namespace BlockAction {
using BoundBox = BlockBox(BlockData);
using CanReplace = bool(const Block&, const BlockDataPosition& existing, ItemId newId, uint8_t newDecorId);
// `normalDirInv` points from the new cell to the block that was tapped. Without a hit (console, prepared maps) it is
// null. Nothing: the block can't be placed so.
using Construct = std::optional<BlockData>(const Block&, const BlockDataPosition&, Engine::Vec3 lookDirection, ItemId,
                                           uint8_t decorId, Direction normalDirInv, const AABBRaycastResult* hit,
                                           IServiceLocator&);
// `sendChanges` false: the kind has told the world itself. `checkOnly` writes nothing.
using Build = bool(const Block&, BlockData, const BlockDataPosition&, bool& sendChanges, IServiceLocator&,
                   const std::string& entityName, bool isPlayer, ITileEntity*, bool checkOnly);
// A tap on the block, or fire held to it; `normal` is that of the face. Without a player a machine or a projectile does
// it. True when that was all the tap should do.
using Use = bool(const Block&, IPlayerController*, DimensionType, Vector3i blockWorldPos, Engine::Vec3 normal,
                 IServiceLocator&);
using Ignite = bool(const Block&, IPlayerController*, BlockData, DimensionType, Vector3i blockWorldPos,
                    Engine::Vec3 normal, IServiceLocator&);
}  // namespace BlockAction

struct BlockKind {
  BlockSlots Ids;

  bool IsCube = true;                  // drawn and bounded as a whole cube
  bool IsCollider = true;              // bodies and rays stop here
  bool IsTransparent = false;          // rain, beacons and looks pass
  bool IsTransparentForLight = false;  // grass lives below it
  bool IsTransparentOnFastDevices = false;
  bool IsLiquid = false;
  bool IsDestroyable = true;
  bool CanEvolve = false;  // random ticks may change it, whatever is around

  float Hardness = 2;
  HarvestRule Harvest;
  bool NeverDrops = false;
  float SwordSpeed = 0, ShearsSpeed = 0;  // how many times faster than by hand; 0: like any tool

  KitloCore::SlabType SlabType = SlabType::None;
  uint8_t SolidFaces = Solid::Sides;
  bool CanLevitate = true;  // stays with nothing below it
  bool DestroyAfterFall = false;
  bool IsLikeVines = false;  // hangs on the block beside it
  Native::BlockType BlockType = BlockType::Regular;
  uint8_t MaxDecorId = 0;

  SoundDiggBlockType SoundWhenBlockIsDug = SoundDiggBlockType::None;
  std::optional<SoundDiggBlockType> SoundStepBlock;  // none: the sound of digging it
  SoundDestroyBlockType SoundWhenBlockIsDestroyed = SoundDestroyBlockType::Default;
  SoundBuildBlockType SoundWhenBlockIsBuilt = SoundBuildBlockType::Default;
  SubmeshID SubMeshId = SubmeshID::Cutout;

  uint8_t ExplosionPower = 0;
  float BlastResistance = 0;
  float FireEncouragement = 1;
  float Flammability = 0;
  bool CanGetFireFromLava = false;
  bool SilkTouch = false;  // a tool enchanted so gets the block itself

  uint8_t LightLevel = 0;  // emitted, 0 to 15
  uint8_t SkyLightReduction = 0, BlockLightReduction = 0;

  bool BuildProtectionEnable = false;
  float BuildCooldown = 0;  // seconds
  bool CanBeIgnitedWithFlintAndSteel = true;
  bool CanRotate = false;  // faces the player who places it
  uint8_t PowerLevel = 0;  // of circuits
  uint8_t TransmissionDelay = 0;

  BlockAction::BoundBox* GetBoundBox = nullptr;
  BlockAction::CanReplace* CanReplace = nullptr;
  BlockAction::Construct* Construct = nullptr;
  BlockAction::Construct* ConstructWithoutHit = nullptr;
  BlockAction::Build* Build = nullptr;
  BlockAction::Use* Use = nullptr;
  BlockAction::Ignite* Ignite = nullptr;
};

}  // namespace Qel::Quarvo
