// The editor of maps for rounds; see ISetupMinigame.h. Marks go into the records of the loaded world, and stand in it
// as signs while one edits. Before a tool clears land, the world is kept as a copy, unless nothing was built since the
// last one. So nothing that somebody has built is lost. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <unordered_set>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "engine/scene/Ref.h"
#include "kitlo/math/Chunk2i.h"
#include "shell/ports/ISetupMinigame.h"

namespace Qel::Quarvo {

class Chunk;
class EntityGo;
class GameData;
class IServiceLocator;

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

  void SetMark(Vector3i place);
  void OnEjectedGame();

  // --- Signs, creatures and chests that show the marks
  void UpdateWorldObjects();
  void DisposeWorldObjects();
  void UpdateSign(const std::string& uniqueKey, const std::string& text, Vector3i place);
  void UpdateEntity(const std::string& uniqueKey, EntityId id, Vector3i place);
  void UpdateChest(Vector3i place);

  // --- Tools
  Engine::Routine RunTool(BlocksSetupActionKind tool);
  Engine::Routine SaveWorld();
  // Copies the saved world into a new one, whose files `prepare` may change on any thread.
  Engine::Routine CopyWorld(GamePtr copy, std::function<void(const std::filesystem::path&)> prepare);
  GamePtr MakeCopy(const std::string& nameEnd, int id) const;
  std::string Key(const char* what) const;
  void NoteCleared() const;
  bool IsKept() const;
  int MapId() const;
  void OnWorldDestroyed();
  void CleanUpLiving();
  void CleanUpColumn(Chunk& column, Vector3i player, int worldSize);
  Engine::Routine EndLandHere(std::unordered_set<Chunk2i> land);
  void CreatePlatform(Vector3i player);
  Engine::Routine Upload();

  IServiceLocator& _container;
  bool _editActive = false, _isWorking = false;
  std::map<std::string, Engine::ObjectRef> _signs;
  std::map<std::string, Engine::Ref<EntityGo>> _entities;
  Engine::Life _life;
  Core::Subscriptions _subscriptions, _travels;
};

}  // namespace Qel::Quarvo
