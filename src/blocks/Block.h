// What a kind of block is like and does. Everything that differs from block to block lies in its BlockData; a Block has
// no state of its own, so one object answers for all blocks of its kind, on every thread, as long as the program runs.
//
// Code that asks for every cell (light, meshes, movement) reads the answers from Traits(), see BlockTraitsTable.h.
// Those that concern looks and light are what is drawn there, and differ for some kinds: DrawnType is not BlockType().
#pragma once

#include <vector>

#include "blocks/BlockBox.h"
#include "blocks/BlockKind.h"

namespace Qel::Quarvo {

class Item;

// The state of the digging player that makes him faster or slower.
struct DiggingEffects {
  bool IsHeadInWater = false;
  bool AquaAffinity = false;  // water does not slow him down
  int DigMultiplayer = 0;     // added to the speed of the right tool
  float HasteFactor = 1;
};

// Something that a tap can use. The arguments are explained at BlockAction.
class IInteractable {
 public:
  virtual bool Use(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Engine::Vec3 normal,
                   IServiceLocator& container) const = 0;

 protected:
  ~IInteractable() = default;
};

class Block final : public IInteractable {
 public:
  explicit Block(const BlockKind& kind) : _kind(&kind), _isTransparent(kind.IsTransparent) {}

  bool IsCube() const { return _kind->IsCube; }
  bool IsCollider() const { return _kind->IsCollider; }
  bool IsTransparent() const { return _isTransparent; }
  bool IsTransparentForLight() const { return _kind->IsTransparentForLight; }
  bool IsLiquid() const { return _kind->IsLiquid; }
  bool IsDestroyable() const { return _kind->IsDestroyable; }
  bool CanEvolve() const { return _kind->CanEvolve; }

  float Hardness() const { return _kind->Hardness; }
  ToolSet HarvestTools() const { return _kind->Harvest.Tools; }
  WeaponSet HarvestWeapons() const { return _kind->Harvest.Weapons; }
  MaterialSet HarvestMaterials() const { return _kind->Harvest.Materials; }
  MaterialSet DiggingAccelerators() const { return _kind->Harvest.Accelerators; }

  KitloCore::SlabType SlabType() const { return _kind->SlabType; }
  bool IsSolid(Direction face) const { return _kind->SolidFaces >> int(face) & 1; }
  uint8_t SolidFaces() const { return _kind->SolidFaces; }  // a bit per Direction
  bool CanLevitate() const { return _kind->CanLevitate; }
  bool DestroyAfterFall() const { return _kind->DestroyAfterFall; }
  bool IsLikeVines() const { return _kind->IsLikeVines; }
  Native::BlockType BlockType() const { return _kind->BlockType; }
  int MaxDecorId() const { return _kind->MaxDecorId; }

  SoundDiggBlockType SoundWhenBlockIsDug() const { return _kind->SoundWhenBlockIsDug; }
  SoundDiggBlockType SoundStepBlock() const { return _kind->SoundStepBlock.value_or(_kind->SoundWhenBlockIsDug); }
  SoundDestroyBlockType SoundWhenBlockIsDestroyed() const { return _kind->SoundWhenBlockIsDestroyed; }
  SoundBuildBlockType SoundWhenBlockIsBuilt() const { return _kind->SoundWhenBlockIsBuilt; }
  SubmeshID SubMeshId() const { return _kind->SubMeshId; }

  int ExplosionPower() const { return _kind->ExplosionPower; }
  float BlastResistance() const { return _kind->BlastResistance; }
  float FireEncouragement() const { return _kind->FireEncouragement; }
  float Flammability() const { return _kind->Flammability; }
  bool CanGetFireFromLava() const { return _kind->CanGetFireFromLava; }
  bool SilkTouch() const { return _kind->SilkTouch; }
  int LightLevel() const { return _kind->LightLevel; }
  int SkyLightReduction() const { return _kind->SkyLightReduction; }
  int BlockLightReduction() const { return _kind->BlockLightReduction; }
  bool BuildProtectionEnable() const { return _kind->BuildProtectionEnable; }
  float BuildCooldown() const { return _kind->BuildCooldown; }
  bool CanBeIgnitedWithFlintAndSteel() const { return _kind->CanBeIgnitedWithFlintAndSteel; }
  bool CanRotate() const { return _kind->CanRotate; }
  int PowerLevel() const { return _kind->PowerLevel; }
  int TransmissionDelay() const { return _kind->TransmissionDelay; }

  // Digging. A hand or an item without a tool, weapon or material has None there.
  bool IsCanDropByType(ToolType tool, WeaponType weapon) const;
  bool IsCanDropByMaterial(ItemMaterial material) const;
  bool CanDrop(ToolType tool, WeaponType weapon, ItemMaterial material) const;  // it yields its loot
  bool CanDrop(const Item* itemInHand) const;                                   // null: the bare hand
  static float GetMultiplier(ToolType tool, WeaponType weapon, ItemMaterial material);
  // The time that digging takes, in seconds. Without effects it is that of nobody in particular.
  float DiggingTime(const DiggingEffects* effects, ToolType tool, WeaponType weapon, ItemMaterial material) const;
  bool IsBreakingInstantly(const DiggingEffects* effects, ToolType tool, WeaponType weapon,
                           ItemMaterial material) const;

  BlockBox GetBoundBox(BlockData data) const;  // what the block cursor draws

  // Placing: may the new kind take this cell, what will the block be, and write it. The arguments are explained at
  // BlockAction. The Ordinary forms are for kinds that only add to them.
  bool CanReplace(const BlockDataPosition& existing, ItemId newId, int newDecorId) const;
  std::optional<BlockData> Construct(const BlockDataPosition& position, Engine::Vec3 lookDirection, ItemId itemId,
                                     int decorId, Direction normalDirInv, const AABBRaycastResult* hit,
                                     IServiceLocator& container) const;
  bool Build(BlockData block, const BlockDataPosition& position, bool& sendChanges, IServiceLocator& container,
             const std::string& entityName, bool isPlayer, ITileEntity* tileEntity, bool checkOnly) const;
  bool Build(BlockData block, const BlockDataPosition& position, bool& sendChanges, IServiceLocator& container,
             bool isPlayer, ITileEntity* tileEntity, bool checkOnly) const {
    return Build(block, position, sendChanges, container, {}, isPlayer, tileEntity, checkOnly);
  }
  static bool CanReplaceOrdinary(const BlockDataPosition& existing, ItemId newId, int newDecorId);
  BlockData ConstructOrdinary(Engine::Vec3 lookDirection, ItemId itemId, int decorId) const;
  static bool BuildOrdinary(BlockData block, const BlockDataPosition& position, bool& sendChanges,
                            IServiceLocator& container, bool isPlayer, bool checkOnly);

  // What a tap does, and what fire does that is held to it. The arguments are explained at BlockAction.
  bool Use(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Engine::Vec3 normal,
           IServiceLocator& container) const override;
  bool Ignite(IPlayerController* player, BlockData block, DimensionType dimension, Vector3i worldPos,
              Engine::Vec3 normal, IServiceLocator& container) const;
  bool UseOrdinary(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Engine::Vec3 normal,
                   IServiceLocator& container) const;
  bool IgniteOrdinary(IPlayerController* player, BlockData block, DimensionType dimension, Vector3i worldPos,
                      Engine::Vec3 normal, IServiceLocator& container) const;
  // Lights the TNT at this place.
  static void IgniteTNT(DimensionType dimension, Vector3i worldPos, IServiceLocator& container,
                        IPlayerController* player);
  // Makes farmland of this block when the player holds a hoe and nothing lies on it.
  static bool Farm(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Engine::Vec3 normal,
                   IServiceLocator& container);

  static bool MayBeFurniture(ItemId id);  // may take part in a model that the player captures

  const BlockKind& Kind() const { return *_kind; }
  void SetIsTransparent(bool value) { _isTransparent = value; }  // for BlockSet alone; RebuildBlockTraits must follow

  // The mesh of a kind with a shape of its own. No kind has one.
  std::vector<Engine::Vec3> Vertices;
  std::vector<int32_t> Triangles;
  std::vector<Engine::Vec2> Uv;

 private:
  const BlockKind* _kind;
  bool _isTransparent;
};

}  // namespace Qel::Quarvo
