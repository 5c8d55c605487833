// The editor of maps for rounds; see ISetupMinigame.h. Marks go into the records of the loaded world, and stand in it
// as signs while one edits. Before a tool clears land, the world is kept as a copy, unless nothing was built since the
// last one. So nothing that somebody has built is lost. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/records/MinigameMap.h"
#include "native/BlockData.h"
#include "shell/ports/ISetupMinigame.h"

namespace Qel::Quarvo {

class Chunk;
class EntityGo;
class GameData;
class IServiceLocator;
struct TileOperation;

class SetupMinigameManager final : public ISetupMinigame {
 public:
  explicit SetupMinigameManager(IServiceLocator& container);
  ~SetupMinigameManager() override;

  bool EditActive() const override { return _editActive; }
  void Setup() override;
  void Dispose() override;
  void HandleBuild(Vector3i blockPosition) override;
  void HandleSelectedAction() override;
  void UploadWorld() override;

 private:
  using GamePtr = std::shared_ptr<GameData>;

  void OnEjectedGame();
  Vector3i GetPlayerPos() const;

  // --- Marks. Each takes the place of the one like it.
  void SetWorldSpawnPosition(Vector3i position);
  void SetTeamSpawnPoint(Team team, Vector3i position);
  void SetTeamSacredObjectPoint(Team team, Vector3i position);
  DistributorData& RenewDistributor(EntityId id, uint8_t tier);
  void SetDistributor(EntityId id, uint8_t tier, Vector3i position);
  void SetDistributorDropPoint(EntityId id, uint8_t tier, Vector3i dropPoint);
  void SetTrader(EntityId id, Vector3i position, Team team);
  void SetChest(Vector3i position, ChestRarity rarity);
  void SetDropPoint(Team team, Vector3i position);

  // --- Signs, creatures and chests that show the marks
  void UpdateWorldObjects();
  void UpdateWorldSpawnPointWorldObject(Vector3i position);
  void UpdateTeamSpawnPointWorldObject(Team team, Vector3i position);
  void UpdateTeamSacredObjectWorldObject(Team team, Vector3i position);
  void UpdateDistributorWorldObject(const DistributorData& distributor);
  void UpdateTraderWorldObject(const TraderData& trader);
  void UpdateChestWorldObject(Vector3i position, ChestRarity rarity);
  void UpdateDropPointWorldObject(const DropPointData& point);
  Engine::SceneObject& GetSignGO(const std::string& uniqueKey);
  void UpdateSign(const std::string& uniqueKey, const std::string& signText, Vector3i position);
  void UpdateEntity(const std::string& uniqueKey, EntityId id, Vector3i position);
  void UpdateBlock(Vector3i position, ItemId itemId, uint8_t decorId);
  void DisposeWorldObjects();

  // --- Tools
  Engine::Routine CleanUpWorld(BlocksSetupActionKind tool);
  Engine::Routine SaveWorld();
  // Copies the saved world into a new one, whose files `prepare` may change on any thread.
  Engine::Routine CopyWorld(GamePtr copy, std::function<void(const std::filesystem::path&)> prepare);
  GamePtr MakeCopy(const std::string& nameEnd, int id) const;
  std::string Key(const char* what) const;
  void NoteCleared();
  void WatchContents();
  void OnOperationDone(const TileOperation&) { ForgetCleared(); }
  void ForgetCleared();
  bool IsKept() const;
  int MapId() const;
  void OnWorldDestroyed();
  void CleanUpEntities();
  void CleanUpDrop();
  void CleanUpWorldGeneration();
  Engine::Routine CleanUpLeastChunks(std::vector<Chunk2i> land, int worldSize, std::shared_ptr<bool> isDone);
  void CleanUpColumn(Chunk& column, Vector3i player, int worldSize);
  Engine::Routine EndLandHere(std::vector<Chunk2i> land);
  void CreatePlatform(BlockData block, Vector3i origin, Vector3i size);
  Engine::Routine Upload();

  IServiceLocator& _container;
  bool _editActive = false, _isWorking = false;
  std::map<std::string, Engine::ObjectRef> _signs;
  std::map<std::string, Engine::Ref<EntityGo>> _entities;
  Engine::Life _life;
  Core::Subscriptions _subscriptions, _travels, _contents;
};

}  // namespace Qel::Quarvo
