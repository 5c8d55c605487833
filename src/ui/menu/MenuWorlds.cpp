/*
 * Carries out what the menu's screens ask for on a world: entering, creating, deleting, and giving
 * its picture and date. Entering and creating run inside Try, which turns an exception into a log
 * entry and a notice. Deleting and loading pictures are handed on as jobs and report through a
 * callback, so what a callback refers to must live until then. Whether an online service exists
 * decides how downloaded worlds are sorted and where their pictures come from.
 */
#include "ui/menu/MenuWorlds.h"

#include <algorithm>
#include <chrono>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Calendar.h"
#include "engine/text/UpperCase.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/CardPictures.h"

namespace Qel::Quarvo::MenuWorlds {

namespace {

// No network root at all counts as no service.
bool HasService(const IServiceLocator& container) { return container.NetRoot() && container.NetRoot()->HasService(); }

// Runs an action on a world. When it fails, the player is told, and the loading screen's blocker is taken away.
void Try(IServiceLocator& container, UIElement fault, const std::function<void()>& run) {
  try {
    run();
  } catch (const std::exception& failure) {
    Core::DebugQel::LogException(failure);
    // Without this the blocker would stay over the menu after a failure and the player could not
    // go on.
    container.LoadingScreen()->DropSteps({LoadingScreenType::Blocker});
    UIManager::Instance().ShowNotice(fault);
  }
}

}  // namespace

bool IsOwn(const IServiceLocator& container, const WorldData& world) {
  // A downloaded world with multiplayer type None is the player's own while there is no service,
  // and is not once there is one. With any other multiplayer type it stays out in both cases.
  return !world.SharedInfo.IsShared() || (world.MultiplayerType == MultiplayerType::None && !HasService(container));
}

void EnterSaved(IServiceLocator& container, const GameData& listed) {
  Try(container, UIElement::WorldNotOpened,
      [&] { WorldEntry::Enter(container, WorldEntry::ReadSaved(container, listed)); });
}

void EnterNew(IServiceLocator& container, WorldHelper::NewWorld wish, Analytics::CreateWorldSource source) {
  // While another switch is running the wish is dropped without a notice, so a double press does
  // not make two worlds.
  if (container.IsSwitching()) return;
  Try(container, UIElement::WorldNotSaved, [&] {
    // The world is made before it is entered, and reported last: if either step throws, no
    // creation is reported. A failure in any of the three shows the same notice.
    const std::shared_ptr<GameData> world = WorldEntry::MakeNew(container, std::move(wish));
    WorldEntry::Enter(container, world);
    container.AnalyticsReporter()->SendWorldCreated(*world, source);
  });
}

void AskToDelete(const GameData& world, std::function<void()> run, std::function<void()> stay) {
  Quarvo::AskToDelete(UIElement::DeleteTextWorld,
                      Engine::ToCapitals(PureWorldNameHelper::GetPureWorldName(world.WorldData)), std::move(run),
                      std::move(stay));
}

void Delete(IServiceLocator& container, const GameData& world, std::function<void()> done) {
  container.AnalyticsReporter()->SendWorldDeleted(world);  // while its size is known
  // Runs for success and failure alike. The cache is dropped first, so that `done` can read a list
  // without the world; the loading steps are closed before a notice or `done` shows anything.
  auto deleted = [&container, done = std::move(done)](bool isGone) {
    container.DataCache()->Invalidate();
    container.LoadingScreen()->DropSteps({LoadingScreenType::Blocker, LoadingScreenType::DeleteFile});
    if (!isGone) return UIManager::Instance().ShowNotice(UIElement::WorldNotDeleted);
    done();
  };
  WorldHelper::DeleteData(world.WorldData.WorldId, Core::ThreadProcessor::Instance(), container.LoadingScreen(),
                          container.LocalizationController()->GetDescription(UIElement::Deleting), std::move(deleted));
}

std::string WhenPlayed(int64_t localTicks) {
  using namespace std::chrono;
  // Rounds down, never up: 18:05:59 gives 18:05. Taking the whole days off leaves the time since
  // midnight, here 18 hours and 5 minutes.
  const auto time = floor<minutes>(Engine::Time::FromTicks(localTicks));
  const sys_days day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(time - day);
  return FillText("{0}-{1:D2}-{2:D2} {3:D2}:{4:D2}", {int(date.year()), unsigned(date.month()), unsigned(date.day()),
                                                      clock.hours().count(), clock.minutes().count()});
}

Core::JobRef LoadPicture(int worldId, int width, std::function<void(Engine::TexturePtr)> done) {
  // Collects one path for each known icon name, in the order of the names. Whether the files exist
  // is not checked here.
  std::vector<std::filesystem::path> files;
  for (const std::string_view name : PathHelper::IconsNames)
    files.push_back(PathHelper::WorldExtraFilePath(name, worldId, PathHelper::PathType::Screenshot));
  return Quarvo::LoadPicture(std::move(files), width, std::move(done));
}

Core::JobRef LoadPicture(IServiceLocator& container, const GameData& world, SharedWorldSortType category, int width,
                         std::function<void(Engine::TexturePtr)> done) {
  // The catalogue, if there is one, also has pictures for downloads of which none was taken here.
  const bool isHere = category == SharedWorldSortType::None || category == SharedWorldSortType::Upload ||
                      (category == SharedWorldSortType::MyDownloads && !HasService(container));
  // Null for pictures that are read from disk. A world in MyDownloads goes to the catalogue while
  // there is a service and to the disk otherwise; a catalogue that is null also leads to the disk.
  PregeneratedWorldsController* catalogue = isHere ? nullptr : container.Network()->PregeneratedWorlds();
  return catalogue ? catalogue->GetIconTexture(world, width, std::move(done))
                   : LoadPicture(world.WorldData.WorldId, width, std::move(done));
}

}  // namespace Qel::Quarvo::MenuWorlds
