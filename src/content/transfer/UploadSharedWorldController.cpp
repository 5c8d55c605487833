/*
 * Uploads a world, if need be after saving it, and prepares the record of a map for rounds. Upload
 * either goes straight to UploadInternal of the base class or waits for the save and continues in
 * its callback. The base class then calls Initialize before the files are sent and Complete after
 * them.
 */
#include "content/transfer/UploadSharedWorldController.h"

#include "helpers/paths/PathHelper.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void CompleteMinigameWorldData(GameData& world, MultiplayerType type) {
  using enum MultiplayerType;
  WorldData& record = world.WorldData;
  record.DataVersion = WorldSerializer::DATA_VERSION;
  record.LoadWholeWorld = false;
  record.MultiplayerType = type;
  // The type decides the game type for these four; with another type the record keeps the one it
  // had.
  if (type == EggWars || type == BedWars || type == SkyWars) record.GameType = GameType::Survival;
  if (type == SnowballFight) record.GameType = GameType::Creative;
  world.ClearPlayers();
}

void UploadSharedWorldController::Upload(const std::shared_ptr<GameData>& data, bool needSave,
                                         UploadStatePhaseCompleteDelegate onComplete) {
  if (!data) return Refuse(onComplete);
  const MultiplayerType type = data->WorldData.MultiplayerType;
  const bool isMap = type == MultiplayerType::EggWars || type == MultiplayerType::BedWars;
  // Saving first needs three things: the caller asks for it, the type is neither EggWars nor
  // BedWars, and a world is loaded. Otherwise the upload starts at once.
  if (!needSave || isMap || !Container.World()) return UploadInternal(*data, std::move(onComplete));
  const UploadTask task{*this, data, std::move(onComplete)};
  Container.World()->SaveWorld(
      [this, life = _life.Ref(), task] {
        // Must stay the first check: the save can end after this controller is gone, and both
        // `this` and the task's reference to it would then dangle.
        if (life.IsOver()) return;
        if (Container.SaveManager()->HasFailed()) return Refuse(task.Callback);  // the files are older than the world
        task.Execute();
      },
      UploadTask::ShowLoadingScreen);
}

RestRequest UploadSharedWorldController::Initialize(const GameData& data, int32_t size, Initialized done) {
  return Container.RestApiClient()->UploadSharedWorldInitialize(
      {.Name = PureWorldNameHelper::GetPureWorldName(data.WorldData),
       .Size = size,
       .ChangedBlocksCount = data.WorldData.ChangedBlocksCount},
      [done](int64_t, const UploadSharedWorldInitializeViewModel& place) { done(&place); },
      [done](int64_t, const ErrorViewModel&) { done(nullptr); });
}

RestRequest UploadSharedWorldController::Complete(const std::string& id, const std::string& iconDigest,
                                                  Completed done) {
  return Container.RestApiClient()->UploadSharedWorldComplete(
      {.Id = id, .IconDigest = iconDigest},
      [this, done](int64_t) {
        Container.RestApiClient()->InvalidateCache();
        done(true);
      },
      [done](int64_t status, const ErrorViewModel&) { done(FailureOf(status)); });
}

// Several files can match, since there is a list of names; they all go last and keep their order
// among themselves.
bool UploadSharedWorldController::IsScreenshot(const Path& file) const {
  return std::ranges::find(PathHelper::IconsNames, file.filename().string()) != std::end(PathHelper::IconsNames);
}

}  // namespace Qel::Quarvo
