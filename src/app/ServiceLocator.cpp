/*
 * Makes and destroys the services in phases: common ones for the whole run, and one set each for
 * the menu and for a world. Changing scenes is a coroutine that waits for jobs and saves,
 * announces the end of a phase, releases its services and loads the next scene, whose Register
 * call makes the new ones. `_isSwitching` is set from the start of such a change until the new
 * services are there, which keeps a second change from starting. Quitting waits for a change under
 * way, saves and then closes everything through CleanAll().
 */
#include "app/ServiceLocator.h"

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/Scenes.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Constants.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IMeshBuilderUpdater.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Routine;

namespace {

constexpr double REPORT_WAITING = 10;  // s
constexpr int MAX_SAVES = 3;           // when leaving

// Waits until no job is waiting or running.
Routine TasksDone() {
  // The callback holds its own share of the flag, so it may still be called when this coroutine no
  // longer exists.
  auto isDone = std::make_shared<bool>(false);
  Core::ThreadProcessor::Instance().WaitForTasksCompletion([isDone] { *isDone = true; });
  // There is no time limit. A long wait is only reported, after 10 s, 20 s and so on.
  for (double report = Engine::Time::Real() + REPORT_WAITING; !*isDone;) {
    co_await Engine::NextFrame();
    if (Engine::Time::Real() < report) continue;
    report += REPORT_WAITING;
    Engine::Log::Warning("The next scene still waits for jobs");
  }
}

// Takes entries from the back one by one, since std::vector does not promise the order in which
// clear() destroys them.
template <class T>
void DestroyInReverse(std::vector<T>& all) {
  while (!all.empty()) all.pop_back();
}

// Runs one step of leaving a world. A failure is logged, so that the player still gets to the menu.
template <class F>
void Try(const char* what, F step) {
  // What follows the failure inside `step` is skipped. Things that must be attempted in any case
  // therefore get a Try of their own.
  try {
    step();
  } catch (...) {
    Core::DebugQel::LogCaught(what);
  }
}

}  // namespace

ServiceLocator::ServiceLocator(Engine::Application& application, ServiceTable table, bool hasPlayer)
    : _application(application),
      _table(std::move(table)),
      _hasPlayer(hasPlayer),
      _noInput(std::make_unique<InputControllerStub>()) {
  Instance = this;
  _subscriptions.Add<&ServiceLocator::OnPauseChanged>(_application.PauseChanged, this);
  _subscriptions.Add<&ServiceLocator::OnApplicationClosed>(_application.Quitting, this);
  _subscriptions.Add<&ServiceLocator::ReleaseMemoryOnOSWarning>(_application.LowMemory, this);
  _application.Frames().SetSlot(Engine::Slot::Changes, Delegate<>::Bind<&ServiceLocator::RunChanges>(this));
}

// The services end while Instance still points here, so their destructors can look up others. The
// slot is emptied because its delegate points to this object.
ServiceLocator::~ServiceLocator() {
  CleanAll();
  _application.Frames().SetSlot(Engine::Slot::Changes, {});
  Instance = nullptr;
}

// --- Phases: which services exist when

void Detail::SetSlot(ServiceLocator& locator, const std::function<void(IServiceLocator::Services&)>& set) {
  set(locator.All());
}

// Steps run in the order of the table. One that gives no owner leaves nothing to release. If a
// step throws, the services made before it stay in `phase` and are released with it.
void ServiceLocator::Run(const std::vector<ServiceStep>& steps, Phase& phase) {
  for (const ServiceStep& step : steps)
    if (step.Make)
      if (std::shared_ptr<void> owner = step.Make(*this)) phase.push_back({step.Name, std::move(owner), step.IsKept});
}

// Goes from the newest service to the oldest. With A, B and C, of which B is kept, C is destroyed,
// B moves to `_kept` and A is destroyed.
void ServiceLocator::Release(Phase& phase) {
  for (; !phase.empty(); phase.pop_back())
    if (phase.back().IsKept) _kept.push_back(std::move(phase.back()));
}

// After CleanAll no phase begins, even if frames go on and scenes start.
void ServiceLocator::RegisterCommonComponents() {
  if (!_isClosed) Run(_table.Common, _common);
}

void ServiceLocator::RegisterMenuComponents(bool mock) {
  if (_isClosed) return;
  try {
    // Comes before the steps, and the mock world is written into it. The data also outlives the
    // menu: the world that is entered next reads its id from it.
    SetGameData(std::make_shared<Quarvo::GameData>());
    Run(_table.Menu, _menu);
    if (SaveManager()) SaveManager()->SetSaveSettings(true, true, true);
    if (mock) SaveMockWorld();
  } catch (...) {
    _isSwitching = false;  // so that the player can still quit
    throw;
  }
  _isSwitching = false;
  // Set before the signal, so that listeners who ask already find the menu there.
  _isMenuInjected.store(true, std::memory_order_release);
  InjectedMenu.FireGuarded();
  // Left behind by AbandonLoading(). The exchange shows the notice once, and it has to wait until
  // here because the panels belong to the menu that was just made.
  if (std::exchange(_hasFailedToEnter, false) && UIManager::Instance().Has(PanelType::PopUpNotificationPanel))
    UIManager::Instance().ShowNotice(UIElement::WorldNotOpened);
}

void ServiceLocator::SaveMockWorld() {
  GameData()->WorldData.WorldName = std::to_string(Core::RandomManager::Next(0, 1000000));
  GameData()->WorldData.WorldSpawnPosition = {8, 100, 8};
  GameData()->GetPlayerData("")->SaturationLevel = 20;
  if (SaveManager()) SaveManager()->SerializeWorld(*GameData());
}

void ServiceLocator::RegisterGameComponents() {
  if (_isClosed) return;
  // Services kept by Release() have outlived the change of scenes. They go before the steps make
  // new ones.
  DestroyInReverse(_kept);
  PathHelper::SetLoadedWorld(_gameData->WorldData.WorldId);
  Run(_table.Game, _game);
  _isSwitching = false;
  _isGameInjected.store(true, std::memory_order_release);
  InjectedGame.FireGuarded();
}

void ServiceLocator::ResetGameSettings() { GameSettings()->Reset(); }

void ServiceLocator::SetGameData(std::shared_ptr<Quarvo::GameData> gameData) {
  // The plain pointer changes first, so nobody finds the old data through it while the assignment
  // below destroys them.
  _services.GameData = gameData.get();
  _gameData = std::move(gameData);
}

bool ServiceLocator::InMultiplayerWorld() const {
  return GameData() && GameData()->WorldData.MultiplayerType != MultiplayerType::None;
}

// Does not give null: without a world, a local player or a controller of his, callers get the
// stub, which they can ask like a real one. The network is looked up only when a world's services
// are there.
IInputController* ServiceLocator::InputController() const {
  auto* player =
      GameInjected() ? dynamic_cast<IClientPlayerController*>(Network()->PlayerManager().GetLocalPlayer()) : nullptr;
  IInputController* input = player ? player->InputController() : nullptr;
  return input ? input : _noInput.get();
}

void ServiceLocator::RunChanges() {
  if (!World()) return;
  World()->RunChanges();
  if (!RedstoneManager()) return;
  RedstoneManager()->RunTick();  // sees all changes up to this game tick
  // Applies what the circuits have just changed, instead of leaving it for the next call.
  World()->RunChanges();
}

// --- Changing scenes

bool ServiceLocator::IsSwitching() const { return _isSwitching || _application.IsQuitting(); }
// The assignment is meant: the first caller gets true and holds the switch, later ones get false
// until the new scene's services are registered. While the application quits, nobody gets it.
bool ServiceLocator::BeginSwitch() { return !IsSwitching() && (_isSwitching = true); }

void ServiceLocator::Start(Routine routine) { _application.Routines().Start(std::move(routine), _life.Ref()); }

void ServiceLocator::LoadGame() {
  // BeginSwitch() must be the last condition, as it sets the flag. If another one failed after it,
  // no change would follow to clear the flag again.
  if (MenuInjected() && BeginSwitch()) Start(EnterWorld());
}

// Waits twice. The first time, the menu's jobs end while its services still exist; the second time
// is for jobs that listeners of EjectedMenu may have started. Only then are the services released.
Routine ServiceLocator::EnterWorld() {
  co_await TasksDone();
  RiseMenuEjected();
  co_await TasksDone();
  CleanMenuLeftovers();
  Engine::Scenes::Load(Constants::SCENE_MAIN);
  Start(DeepCleaningDelayed());
}

void ServiceLocator::ReportLeaving(bool isDone) {
  using Analytics::LoadingStepName;
  if (AnalyticsReporter())
    AnalyticsReporter()->SendLoadingStageLoading(Analytics::LoadingType::MainMenu,
                                                 isDone ? LoadingStepName::End : LoadingStepName::Start);
}

void ServiceLocator::LeaveWorldRequest() {
  if (!GameInjected() || IsSwitching()) return;
  ReportLeaving(false);
  IMultiplayerMode* server = Network()->MultiplayerManager();
  // Sent before the question, which is why closing the question counts as an answer when there is
  // a server.
  if (server) server->SendDisconnectMessage();
  const ClientSharedWorldInfo& shared = GameData()->WorldData.SharedInfo;
  if (!shared.IsShared() || !shared.NeedReview || !CanAsk()) return OnLeaveWorld();
  TwoButtonPanelOptions question;
  question.MessageText = LocalizationController()->GetDescription(UIElement::DoYouLikeThisWorldMessage);
  question.OkButtonText = LocalizationController()->GetDescription(UIElement::Yes);
  question.CancelButtonText = LocalizationController()->GetDescription(UIElement::No);
  // The id is copied, because `shared` refers to the world's data, which may be gone when the
  // player answers.
  question.OkButtonAction = [this, id = shared.UniqeId] {
    RestApiClient()->WorldLiked(id, {});
    OnLeaveWorld();
  };
  question.CancelButtonAction = [this] { OnLeaveWorld(); };
  question.DismissingIsAnswer = server != nullptr;  // otherwise, closing the question keeps the player in the world
  UIManager::Instance().Show(PanelType::DialogPanel, question);
}

void ServiceLocator::OnLeaveWorld() {
  // Checked again, since the question may have been open for a while and the world may be on its
  // way out already.
  if (!GameInjected() || !BeginSwitch()) return;
  Try("Leaving the world", [this] {
    WorldData& world = GameData()->WorldData;
    LoadingScreen()->Open({.ScreenType = LoadingScreenType::LoadMenu,
                           .Count = 1,
                           .Text = LocalizationController()->GetDescription(UIElement::LeavingWorld),
                           .ShowHint = HintType::Any});
    if (AdvertisingController())
      AdvertisingController()->ShowWithTimeCheckInterstitial(KitloCore::IsMinigameWorld(world.MultiplayerType), {});
    World()->OnGameQuit();
    TakePicture();
    // Here the world itself is not saved, so the fact that the player was asked is stored
    // separately. With NeedReview false, LeaveWorldRequest() does not ask again.
    if (SaveManager() && !SaveManager()->SaveWorld() && world.SharedInfo.NeedReview && !GameData()->IsPeer2Peer()) {
      world.SharedInfo.IsReviewed = true;
      world.SharedInfo.NeedReview = false;
      SaveManager()->SerializeMinigameWorld(*GameData());
    }
  });
  Start(LeaveWorld());
}

void ServiceLocator::TakePicture() {
  auto* player = dynamic_cast<IClientPlayerController*>(Network()->PlayerManager().GetLocalPlayer());
  if (player && RulesOf(*this).TakesPictures &&
      GameData()->WorldData.SharedInfo.SharingType != SharedWorldSortType::EditorsChoice)
    player->TakeAutoScreenshot();
}

void ServiceLocator::LoadMenu() {
  // Looks at the list and not at GameInjected(), so that a world whose services were made only in
  // part can be left too.
  if (!_game.empty() && BeginSwitch()) Start(LeaveWorld());
}

void ServiceLocator::RaiseGameSceneLoadingCancelled() {
  if (GameInjected()) LoadMenu();
}

void ServiceLocator::EmergencyPostPlayerExit() {
  Try("Leaving the lost game", [this] {
    LoadingScreen()->OpenBlocker(LocalizationController()->GetDescription(UIElement::Disconnect));
    Peer2PeerManager& friends = *Network()->Peer2PeerManager();
    if (NetworkPlayerProxy* proxy = friends.GetPlayer(friends.UserId())) friends.RemovePlayer(*proxy);
  });
  _isSwitching = true;
  Start(LeaveWorld());
}

void ServiceLocator::AbandonLoading() {
  // BeginSwitch() would refuse here, because the change begun by LoadGame() is still under way.
  // The first flag makes the menu tell the player that the world did not open.
  _hasFailedToEnter = _isSwitching = true;
  Start(LeaveWorld());
}

// Waits for a purchase that has not been answered yet, so that the goods are saved with the backpack. At most as long
// as one request may take.
Routine ServiceLocator::PurchasesDone() {
  if (!GameInjected() || !CoinsController() || !RestApiClient()) co_return;
  const double end = Engine::Time::Real() + RestApiClient()->RequestTimeout();
  while (CoinsController()->PurchaseInProgress() && Engine::Time::Real() < end) co_await Engine::NextFrame();
}

// The chunks are destroyed after SavesDone(), since another try at saving still needs them.
// World() may be missing if loading was given up. As in EnterWorld(), jobs are awaited before and
// after the announcement.
Routine ServiceLocator::LeaveWorld() {
  co_await PurchasesDone();
  FinishGameActivities();
  co_await SavesDone();
  Try("Unloading the world", [this] {
    if (World()) World()->DestroyAllChunk();
  });
  co_await TasksDone();
  RiseGameEjected();
  co_await TasksDone();
  CleanGameLeftovers();
  Engine::Scenes::Load(Constants::SCENE_MENU);
  ReportLeaving(true);
  Start(DeepCleaningDelayed());
}

// Ends a shared game before the world is saved: water and circuits go on then, and a guest's state still reaches the
// host.
void ServiceLocator::StopSharing() {
  Try("Ending the shared game", [this] {
    if (Network() && Network()->Peer2PeerManager()) Network()->Peer2PeerManager()->Stop();
  });
}

// Three separate attempts: if ending the shared game or stopping the world fails, the world is
// still saved.
void ServiceLocator::FinishGameActivities() {
  StopSharing();
  Try("Stopping the world", [this] {
    if (VantorEvents()) VantorEvents()->StopEvents();
    if (MeshUpdater()) MeshUpdater()->StopRunning();
    if (IEntityLifeCycleSystem* creatures = EntityLifeCycleSystem()) {
      creatures->DisablePopulateWorld();
      creatures->Stop();
    }
  });
  Try("Saving the world", [this] {
    // A guest does not save the shared world. Without a save manager nothing forbids saving, so
    // World() is asked to.
    const bool isSaved = !GameData()->IsPeer2PeerClient && (!SaveManager() || SaveManager()->SaveWorld());
    if (GameInjected() && World() && isSaved) World()->SaveWorld({}, true);
  });
}

// False without a player or without the panel. Waiting for an answer would then not end.
bool ServiceLocator::CanAsk() const { return _hasPlayer && UIManager::Instance().Has(PanelType::DialogPanel); }

// Waits until the world is saved, and tries again after failures. After every third one the player may leave without
// his last changes. If nobody can answer, the program's exit code tells of the loss.
Routine ServiceLocator::SavesDone() {
  // Whether a save has failed is known once its jobs are done, so each round waits before the
  // condition is read.
  co_await TasksDone();
  for (int tries = 1; GameInjected() && SaveManager() && SaveManager()->HasFailed(); ++tries) {
    // The first save and two more tries have failed when `tries` is 3. If the player wants to go
    // on, he is asked again at 6 and at 9.
    if (tries % MAX_SAVES == 0) {
      // Starts as true if nobody can be asked, which gives up at this point without a question.
      auto mayLeave = std::make_shared<bool>(!CanAsk());
      if (!*mayLeave) co_await AskToLeaveUnsaved(mayLeave);
      if (*mayLeave) {
        _hasLostChanges = true;
        Engine::Log::Error("The world could not be saved: its last changes are lost");
        co_return;
      }
    }
    Try("Saving the world again", [this] { World()->SaveWorld({}, _isSwitching); });
    co_await TasksDone();
  }
}

Routine ServiceLocator::AskToLeaveUnsaved(std::shared_ptr<bool> mayLeave) {
  TwoButtonPanelOptions question;  // if closed without an answer, saving is tried again
  question.MessageText = LocalizationController()->GetDescription(UIElement::LeaveWithoutSaving);
  question.OkButtonText = LocalizationController()->GetDescription(UIElement::Reload);
  // Closes the dialog and leaves `mayLeave` false, so SavesDone() saves again.
  question.OkButtonAction = [] { UIManager::Instance().RaiseBackClicked(); };
  question.CancelButtonText = LocalizationController()->GetDescription(UIElement::LeaveAnyway);
  question.CancelButtonAction = [mayLeave] { *mayLeave = true; };
  question.DismissingIsAnswer = false;
  question.ComesByItself = true;
  UIManager::Instance().Show(PanelType::DialogPanel, question);
  const Panel* dialog = UIManager::Instance().ActivePanel();
  while (dialog->IsOpen()) co_await Engine::NextFrame();
}

void ServiceLocator::OnSavingFailed(bool isDiskFull) {
  Engine::Log::Error(isDiskFull ? "The world cannot be saved: the disk is full" : "The world cannot be saved");
  // During a change of scenes or while quitting, SavesDone() deals with the failure and asks the
  // player if needed.
  if (IsSwitching() || !UIManager::Instance().Has(PanelType::PopUpNotificationPanel)) return;
  UIManager::Instance().ShowNotice(isDiskFull ? UIElement::NotEnoughMemory : UIElement::WorldNotSaved);
}

// The flag falls after the signal, so that listeners still find the menu's services while they say
// goodbye.
void ServiceLocator::RiseMenuEjected() {
  InjectedMenu.ResetSignalState();
  EjectedMenu.FireGuarded();
  _isMenuInjected.store(false, std::memory_order_release);
}

void ServiceLocator::RiseGameEjected() {
  InjectedGame.ResetSignalState();
  EjectedGame.FireGuarded();
  _isGameInjected.store(false, std::memory_order_release);
}

void ServiceLocator::CleanMenuLeftovers() { Release(_menu); }

void ServiceLocator::CleanGameLeftovers() {
  // The services go before the world's data, which they may still use while they are destroyed.
  Release(_game);
  SetGameData(nullptr);
  PathHelper::SetLoadedWorld(-1);
}

Routine ServiceLocator::DeepCleaningDelayed() {
  // Requests that arrive while one is pending are covered by it.
  if (std::exchange(_isCleaningPending, true)) co_return;
  co_await Engine::NextFrame();  // until the new scene has started
  DeepCleaningInstant();
  _isCleaningPending = false;
}

void ServiceLocator::DeepCleaningInstant() { Engine::Resources::ReleaseUnused(); }

void ServiceLocator::ReleaseMemoryOnOSWarning() { DeepCleaningInstant(); }

// --- Pausing and quitting

void ServiceLocator::OnPauseChanged(bool isPaused) {
  // Tests `_isSwitching` and not IsSwitching(), which is also true while quitting: the save on
  // quitting has to get through.
  if (!isPaused || !GameInjected() || _isSwitching) return;
  if (_application.IsQuitting()) StopSharing();  // before the save; in a minimised window friends play on
  // A world that is still being built is neither saved nor pictured.
  if (!World()->WasWorldBuilded()) return;
  World()->SaveWorld({});
  if (_application.IsQuitting()) Try("Taking the world's picture", [this] { TakePicture(); });  // no save waits for it
}

void ServiceLocator::OnApplicationClosed() {
  // Keeps frames coming while Quit() waits for jobs and saves, which take several of them.
  _quitHold = _application.KeepAlive("the game to be left");
  Start(Quit());
}

// A change under way ends first. No new one can begin through BeginSwitch(), as the application is
// quitting.
Routine ServiceLocator::Quit() {
  while (_isSwitching) co_await Engine::NextFrame();
  if (GameInjected() && CoinsController() && CoinsController()->PurchaseInProgress()) {
    co_await PurchasesDone();
    OnPauseChanged(true);  // saves again, since the purchases ended after the first save
  }
  if (VantorEvents()) {
    Try("Quitting", [this] { VantorEvents()->ApplicationQuit.Raise(); });
    VantorEvents()->StopEvents();
  }
  co_await SavesDone();
  if (MenuInjected()) RiseMenuEjected();
  if (GameInjected()) RiseGameEjected();
  co_await TasksDone();
  CleanAll();
  // Last, because the application may end as soon as nothing holds it.
  _quitHold.Release();
}

void ServiceLocator::CleanAll() {
  // Quit(), Game::Close() and the destructor all come here; the first call does the work. The flag
  // is set before anything is destroyed, so no phase can begin in between.
  if (std::exchange(_isClosed, true)) return;
  if (MenuInjected()) RiseMenuEjected();
  if (GameInjected()) RiseGameEjected();
  CleanMenuLeftovers();
  CleanGameLeftovers();
  DestroyInReverse(_kept);
  // Fired while the common services still exist, since they are released last and its listeners
  // may need them.
  ApplicationClosed.FireGuarded();
  ApplicationClosed.Clear();
  Release(_common);
}

}  // namespace Qel::Quarvo
