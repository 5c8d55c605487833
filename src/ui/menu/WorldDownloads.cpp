/*
 * Both ways in make a record with a fresh world id, put up a loading screen and leave the long
 * work to callbacks, which either enter the world or clear away what was made under that id. The
 * copying way lists the files first, copies them off the main thread into a work folder, and moves
 * that folder into place once its record is written. When any of this fails, it falls back on the
 * download. The container and its loading screen are held by reference or pointer, so they must
 * outlive the work.
 */
#include "ui/menu/WorldDownloads.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/widgets/FailedDownload.h"

namespace Qel::Quarvo::WorldDownloads {

namespace {

namespace fs = std::filesystem;

// Makes the record of a copied world, with a free id.
std::shared_ptr<GameData> GameDataCopy(IServiceLocator& container, const GameData& source, bool isForOne) {
  auto copy = std::make_shared<GameData>(source.Copy());
  WorldData& world = copy->WorldData;
  // The pure name is read before the id and the name are replaced below. The copy's name is then
  // built from it and the new id, so it differs from the source's.
  const std::string name = PureWorldNameHelper::GetPureWorldName(world);
  // The mark is taken from the saved worlds, not from the source: one saved copy with the same
  // shared id that is marked is enough, and with none the new record is unmarked.
  world.SharedInfo.IsReviewed = !container.DataCache()
                                     ->GetGameDatas([&](const GameData& saved) {
                                       return saved.WorldData.SharedInfo.UniqeId == world.SharedInfo.UniqeId &&
                                              saved.WorldData.SharedInfo.IsReviewed;
                                     })
                                     .empty();
  world.WorldId = WorldHelper::NewWorldId();
  world.WorldName = PathHelper::GetComplexDirName(name, world.WorldId);
  if (isForOne) world.MultiplayerType = MultiplayerType::None;
  return copy;
}

// Serves both ways, so it drops the steps of either loading screen. The result of the deletion is
// ignored, since a failure may come before anything was written under this id.
void OnDownloadAborted(IServiceLocator& container, int worldId) {
  WorldHelper::DeleteNow(worldId);
  container.DataCache()->Invalidate(worldId);
  container.LoadingScreen()->DropSteps({LoadingScreenType::Blocker, LoadingScreenType::CopyFile});
}

// A failed deletion is only logged, because the new world is already there and is still entered.
void DeleteOutdated(IServiceLocator& container, int worldId) {
  if (!WorldHelper::DeleteNow(worldId))
    Core::DebugQel::LogError("Could not delete old pregenerated world! Message: it is still there");
  container.DataCache()->Invalidate(worldId);
}

}  // namespace

void DownloadData(IServiceLocator& container, const GameData& shown, GameMode mode, std::optional<int> outdated) {
  if (UIManager::Instance().IsCovered()) return;
  PregeneratedWorldsController* catalogue = container.Network()->PregeneratedWorlds();
  if (!catalogue) return UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage);
  // The id is chosen before the download begins, so the callback knows what to delete when it
  // fails.
  const auto copy = GameDataCopy(container, shown, mode == GameMode::Singleplayer);
  container.LoadingScreen()->OpenBlocker(
      container.LocalizationController()->GetDescription(UIElement::DownloadingWorld));
  catalogue->Download(*copy, [&container, copy, outdated, started = Engine::Time::Now()](
                                 DownloadResult result, std::shared_ptr<GameData> downloaded) {
    const WorldData& world = copy->WorldData;
    // Both are needed: the way of success reads the downloaded record, so a null one is treated as
    // a failure.
    const bool isDone = result == DownloadResult::Succeeded && downloaded;
    container.LoadingScreen()->Advance(LoadingScreenType::Blocker);
    container.AnalyticsReporter()->SendWorldDownload(
        isDone ? *downloaded : *copy, KitloCore::ToString(world.SharedInfo.SharingType), world.SharedInfo.Size,
        float(Engine::Time::Now() - started), KitloCore::ToString(result), world.SharedInfo.Online);
    if (isDone) {
      Engine::Files::DeleteTree(PathHelper::WorldExtraDirectoryPath(world.WorldId, PathHelper::PathType::Pack));
      container.DataCache()->Invalidate(world.WorldId);
      // The older copy goes only now. A download that fails or is aborted leaves it as it was.
      if (outdated) DeleteOutdated(container, *outdated);
      return MenuWorlds::EnterSaved(container, *downloaded);
    }
    OnDownloadAborted(container, world.WorldId);
    // An aborted download is cleaned up like a failed one, but without a message.
    if (result != DownloadResult::Aborted) TellOfFailedDownload(container, result);
  });
}

void CopySingleplayerWorld(IServiceLocator& container, const GameData& local, const GameData& shown) {
  if (UIManager::Instance().IsCovered()) return;
  container.AdvertisingController()->ShowInterstitial(false);
  const auto copy = GameDataCopy(container, local, true);
  // The files gather in a work folder and reach the target by one move at the end, so the world's
  // own folder does not fill up piece by piece.
  const fs::path source = PathHelper::WorldPath({}, local.WorldData.WorldId),
                 target = PathHelper::WorldPath({}, copy->WorldData.WorldId),
                 unfinished = PathHelper::NewWorkPath("copy");
  // The list is made first because the screen needs the count. A source that cannot be opened
  // gives an empty list here instead of an exception, and the job then reports that it has no
  // files.
  std::vector<fs::path> files;
  std::error_code unreadable;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(source, unreadable))
    if (entry.is_regular_file(unreadable)) files.push_back(entry.path().lexically_relative(source));
  ILoadingScreen* screen = container.LoadingScreen();
  screen->Open({.ScreenType = LoadingScreenType::CopyFile,
                .Count = int(files.size()),
                .Text = container.LocalizationController()->GetDescription(UIElement::DownloadingWorld)});

  // Runs off the main thread and returns the fault as text, where empty means success. The first
  // file that fails ends it. The screen is reached only through the main thread, one step a file:
  // 3 files make a count of 3 and 3 steps.
  auto copyFiles = [source, unfinished, files = std::move(files), screen]() -> std::string {
    for (const fs::path& file : files) {
      if (!Engine::Files::CreateFolder((unfinished / file).parent_path()) ||
          !Engine::Files::Copy(source / file, unfinished / file, true))
        return "cannot copy " + file.string();
      Core::ScheduleToMainThread([screen] { screen->Advance(LoadingScreenType::CopyFile); });
    }
    return files.empty() ? "it has no files" : "";
  };
  // The shown world is copied into the callback, since the caller's reference may be gone when the
  // files are done.
  auto enter = [&container, copy, unfinished, target,
                shown = std::make_shared<GameData>(shown.Copy())](std::string fault) {
    container.LoadingScreen()->DropSteps({LoadingScreenType::CopyFile});
    try {
      // The fault becomes an exception so that copying, writing the record and moving share one
      // way of cleaning up.
      if (!fault.empty()) throw std::runtime_error(fault);
      const ClientSharedWorldInfo& info = copy->WorldData.SharedInfo;
      // The record is written into the work folder before the move, so the world arrives in its
      // place with its own record.
      const auto game = WorldHelper::UpdateDownloadedGameData(*copy, info, info.IsReviewed, unfinished);
      WorldHelper::SerializeWorld(*game, unfinished);
      if (!Engine::Files::Move(unfinished, target)) throw std::runtime_error("cannot move the copy into place");
      container.DataCache()->Invalidate(copy->WorldData.WorldId);
      return MenuWorlds::EnterSaved(container, *game);
    } catch (const std::exception& failure) {
      Core::DebugQel::LogError(std::string("Could not copy pregenerated world! Message: ") + failure.what());
    }
    // The failure may have come before or after the move, so both the work folder and the new id
    // are cleared. The download then starts with no older copy named, and the local world stays.
    Engine::Files::DeleteTree(unfinished);
    OnDownloadAborted(container, copy->WorldData.WorldId);
    DownloadData(container, *shown, GameMode::Singleplayer);
  };
  Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(copyFiles), std::move(enter));
}

}  // namespace Qel::Quarvo::WorldDownloads
