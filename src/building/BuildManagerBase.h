// The build service of a world; see IBuildManager. Uses small classes for single rules, such as Destruction and
// Placement, and reacts to changes of blocks. Main thread.
#pragma once

#include <vector>

#include "building/digging/Destruction.h"
#include "building/placing/PaintingController.h"
#include "building/placing/Placement.h"
#include "building/support/Support.h"
#include "core/signals/Subscriptions.h"
#include "shell/ports/IBuildManager.h"

namespace Qel::Quarvo {

class BlockChangedData;
// The underlying type is fixed here, so Refuse can take the enum by value without its full
// definition. It must match the type given in that definition.
enum class UIElement : int32_t;

class BuildManagerBase final : public IBuildManager {
 public:
  explicit BuildManagerBase(IServiceLocator& container);

  // Inside the class the method's name hides the type of the same name, so the type is written
  // with its namespace, here and at the field. The reference is good as long as the service lives.
  Quarvo::PaintingController& PaintingController() override { return _paintings; }

  void ProcessDestroy(const BlockDataPosition& place, IPlayerController* player, bool setAir, EvolvedBlocks& updated,
                      bool drop, bool ignoreCheckNeighbours) override;
  void ProcessDestroy(BlockData old, DimensionType dimension, Vector3i worldPos, IPlayerController* player, bool setAir,
                      EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) override;
  // Takes the same arguments as Destruction::ProcessDestroy. The old block is passed apart from
  // the place, because the cell may hold another block by the time of the call.
  void ProcessDestroy(const BlockDataPosition& place, BlockData old, IPlayerController* player, bool setAir,
                      EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) override;
  NetBuildResult Build(const AABBRaycastResult& hit, IPlayerController* player, Engine::Vec3 lookDirection,
                       ItemId itemId, uint8_t decorId, bool isBlock, const std::shared_ptr<Item>& item,
                       bool checkOnly) override;
  void Dig(DimensionType dimension, Vector3i worldPos, IPlayerController* player, bool ignoreCheckNeighbours) override;
  void Dig(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos, IPlayerController* player, bool drop,
           bool ignoreCheckNeighbours) override;
  void CheckGroundPtr(const VoxelPtr& ptr) override;
  bool CheckFallingBlock(const BlockDataPosition& place, bool checkVines) override;
  bool CheckFallingBlock(DimensionType dimension, Vector3i worldPos, bool checkVines) override;
  bool VinesHasTrunk(const BlockDataPosition& place, bool upIsFalling, bool checkUpper) override;
  // The arguments are ignored and the answer is false for every block. The class is final, so no
  // derived class can change that.
  bool Use(DimensionType, Vector3i, IPlayerController*, Engine::Vec3, IServiceLocator&) override { return false; }
  void CheckAndRemoveFire(DimensionType dimension, Vector3i worldPos) override;
  void RemoveFence(DimensionType dimension, Vector3i worldPos) override;
  void RemoveNeighborsFenceConnections(DimensionType dimension, Vector3i worldPos) override;
  void RemovePainting(const BlockDataPosition& place, BlockData part) override;
  // Destruction calls this for a removed collider, with air as the new block and both flags at the
  // end false.
  void TryUpdateNeighbors(Vector3i worldPos, Chunk& chunk, BlockData oldBlock, BlockData newBlock,
                          EvolvedBlocks& updated, bool isAddUpdatedBlock, bool checkOnly) override;

 private:
  void OnInjectedGame();
  // Names the cell by dimension and coordinates, not by a BlockDataPosition with its chunk
  // pointer, so the cell has to be looked up anew when the check is due.
  struct GroundCheck {
    DimensionType Dimension;
    Vector3i Place;
    int64_t Due;  // tick
  };

  // Unlike a GroundCheck, an entry carries no due tick.
  struct MushroomCheck {
    DimensionType Dimension;
    Vector3i Place;
  };

  void CheckGroundSoon(DimensionType dimension, Vector3i worldPos);
  void CheckMushrooms();
  void OnTick(int64_t tick);
  void OnBlockChanged(const BlockChangedData& data);
  void CheckPortals(const BlockChangedData& data);
  // Joins fences and the like to a changed block, which is joined itself when it has changed elsewhere. Mushrooms
  // beside it break when this device has changed it.
  void FitNeighbors(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock, EvolvedBlocks& updated,
                    bool isOurs);
  void AnnounceMushroomsAndRails(const EvolvedBlocks& reshaped) const;
  void PopLilyPad(const BlockDataPosition& place, bool drop);  // after the water below it has gone
  void OnLiquidBlockChanged(const BlockChangedData& changes);
  void OnNonSolidBlockDestroyedByWater(DimensionType dimension, Vector3i worldPos, BlockData old, bool drop);
  BlockDataPosition At(DimensionType dimension, Vector3i worldPos) const;
  void Refuse(UIElement why, bool checkOnly) const;

  IServiceLocator& _container;
  Quarvo::PaintingController _paintings;
  // Destruction keeps a reference to a Support. Fields are built in the order of their declaration
  // and destroyed in reverse, so this one has to stay above _destruction to outlive it.
  Support _support;
  Destruction _destruction;
  Placement _placement;
  std::vector<GroundCheck> _groundChecks;
  std::vector<MushroomCheck> _mushroomChecks;  // they wait for the light of what was built beside them
  // Declared last and therefore destroyed first, while the fields that handlers may use still
  // exist. Keep new fields above it.
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
