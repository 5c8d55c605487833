// The portals between the dimensions, and the creatures that wait inside them. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/base/Event.h"
#include "native/BlockData.h"
#include "shell/records/PortalData.h"

namespace Qel::Quarvo {

class GameData;
class IPlayerController;
class IServiceLocator;

struct PortalResult {
  static const PortalResult IsNotFound;

  bool PortalIsFound = false;
  Quarvo::PortalData PortalData;
  int Index = 0;  // in the registry
};
inline const PortalResult PortalResult::IsNotFound;
struct BlockDataExt {  // a block and its place
  DimensionType Dimension = DimensionType::Upper;
  Vector3i Pos;
  Quarvo::BlockData BlockData;
};
struct PortalPair {      // of one journey
  PortalResult In, Out;  // Out not found: where the exit has to be built
};

class PortalManager {
 public:
  explicit PortalManager(IServiceLocator& container) : _container(container) {}

  Engine::Event<> PortalsCountChanged;
  Engine::Event<const PortalData&, const PortalResult&> PortalCreated;  // the entrance, and its new exit

  IServiceLocator& Container() const { return _container; }

  // --- Frames in the world
  bool ActivatePortal(IPlayerController* player, DimensionType dimension, Vector3i blockWorldPos);  // false: no frame
  void DestroyPortal(const BlockDataExt& lost);                             // when that block was part of one
  void CreatePortal(Vector3i desiredPosition, const PortalData& inPortal);  // its exit; PortalCreated tells
  static bool PortalIsRemovedCondition(BlockData oldBlock, BlockData newBlock) {
    return oldBlock.ItemId() == ItemId::Portal && newBlock.ItemId() != ItemId::Portal;
  }
  static bool PortalIsCreatedCondition(BlockData oldBlock, BlockData newBlock) {
    return oldBlock.ItemId() != ItemId::Fire && newBlock.ItemId() == ItemId::Fire;
  }

  // --- The registry
  const std::vector<PortalData>& Portals() const;
  void AddPortal(const PortalData& portal);  // replaces its former record
  bool RemovePortal(Vector3i portalPos, DimensionType dimension);
  PortalResult Find(DimensionType dimension, Vector3i pos);  // the portal that a place belongs to
  // The nearest to that place, within 128 blocks.
  PortalResult FindOrCreateNew(Vector3i desiredPosition, DimensionType dimension) const;
  // Where a player comes out. `cameFrom`: the place beside the portal by which he came into his dimension.
  PortalResult FindExit(const PortalData& inPortal, Vector3i cameFrom) const;
  PortalResult FindClosestFromPos(Vector3i pos, DimensionType dimension) const;
  static PortalData TranslateCoordinates(Vector3i inPos, DimensionType inDimension);  // to the other dimension
  bool CheckPortalData(PortalData& portal, bool checkPlayerPos);  // is it still there? Brings the record up to date
  void CheckPortals(GameData& gameData);

  // --- Creatures that have gone in. They wait in the registry's record alone, until somebody comes out on the other
  // side; they are never lost with their portal.
  bool AddPortalEntity(const PortalData& portal, const EntityData& entity);
  bool RemovePortalEntity(const PortalData& portal, const EntityData& entity);
  void SpawnPortalEntities(const PortalData& inPortal, const PortalData& outPortal);

  // The block there; one that has just been lost counts until its portal is gone.
  BlockData GetBlockData(DimensionType dimension, Vector3i pos) const;

 private:
  std::vector<PortalData>& Registry() const;
  std::vector<PortalData> Take(const std::function<bool(const PortalData&)>& isMeant);  // out of the registry
  PortalData* FindPortal(Vector3i position, DimensionType dimension) const;
  bool ComeOut(const EntityData& creature, const PortalData& where);  // false: refused
  bool IsFrameCloser(const PortalData& wanted, const PortalResult& nearest) const;
  std::optional<Vector3i> FindFrame(Vector3i place, DimensionType dimension);
  void BuildExit(Vector3i desiredPosition, const PortalData& inPortal);
  void TearDown(const BlockDataExt& lost);

  IServiceLocator& _container;
  std::vector<BlockDataExt> _portalsIsBeingDestroyed;
  const BlockDataExt* _fakeBlock = nullptr;
  const std::shared_ptr<char> _life = std::make_shared<char>();  // lets queued jobs notice that the world was left
};

}  // namespace Qel::Quarvo
