// Owns the services and changes the scenes; see IServiceLocator. Made before the first scene, destroyed after the last.
#pragma once

#include <string>

#include "app/ServiceTable.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Hold.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "shell/IServiceLocator.h"
#include "shell/records/OnlineSettings.h"

namespace Qel::Engine {
class Application;
}

namespace Qel::Quarvo {

class ServiceLocator final : public IServiceLocator {
 public:
  explicit ServiceLocator(Engine::Application& application, ServiceTable table = StandardServices(),
                          bool hasPlayer = false);
  ~ServiceLocator() override;

  Engine::Application& App() { return _application; }
  Services& All() { return _services; }  // for ServiceTable and tests
  OnlineSettings Online;                 // to be set before RegisterCommonComponents

  void RegisterCommonComponents() override;
  void RegisterMenuComponents(bool mock) override;
  // If a service fails, the later ones are not made, and the exception goes to the caller.
  void RegisterGameComponents() override;
  void ResetGameSettings() override;
  void SetGameData(std::shared_ptr<Quarvo::GameData> gameData) override;

  void LoadGame() override;
  void LeaveWorldRequest() override;
  void LoadMenu() override;
  void RaiseGameSceneLoadingCancelled() override;
  void CleanAll() override;
  bool IsSwitching() const override;

  // Back to the menu from a world that could not be entered, where a notice tells of it.
  void AbandonLoading();
  void EmergencyPostPlayerExit();  // back to the menu for a guest whose game of friends is over
  void OnSavingFailed(bool isDiskFull);
  bool HasLostChanges() const { return _hasLostChanges; }  // a world was left although it could not be saved

  bool InMultiplayerWorld() const override;
  IInputController* InputController() const override;

 private:
  struct Made {
    std::string_view Name;
    std::shared_ptr<void> Owner;
    bool IsKept;
  };
  using Phase = std::vector<Made>;

  void Run(const std::vector<ServiceStep>& steps, Phase& phase);
  void Release(Phase& phase);  // destroys the services in reverse order
  void SaveMockWorld();
  void ReportLeaving(bool isDone);
  void OnLeaveWorld();
  bool BeginSwitch();
  void Start(Engine::Routine routine);

  Engine::Routine EnterWorld();
  Engine::Routine LeaveWorld();
  Engine::Routine PurchasesDone();
  Engine::Routine SavesDone();
  Engine::Routine AskToLeaveUnsaved(std::shared_ptr<bool> mayLeave);
  bool CanAsk() const;
  Engine::Routine Quit();
  Engine::Routine DeepCleaningDelayed();
  void DeepCleaningInstant();

  void StopSharing();
  void FinishGameActivities();
  void RiseMenuEjected();
  void RiseGameEjected();
  void CleanMenuLeftovers();
  void CleanGameLeftovers();
  void RunChanges();
  void TakePicture();  // of the world, for the list of worlds
  void OnPauseChanged(bool isPaused);
  void OnApplicationClosed();
  void ReleaseMemoryOnOSWarning();

  Engine::Application& _application;
  const ServiceTable _table;
  const bool _hasPlayer;
  const std::unique_ptr<IInputController> _noInput;
  Phase _common, _menu, _game, _kept;
  std::shared_ptr<Quarvo::GameData> _gameData;
  Engine::Life _life;
  Engine::Hold _quitHold;
  bool _isSwitching = false, _isCleaningPending = false, _isClosed = false, _hasLostChanges = false;
  bool _hasFailedToEnter = false;  // the player is told in the menu
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
