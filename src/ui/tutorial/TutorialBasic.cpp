#include "ui/tutorial/TutorialBasic.h"

#include <algorithm>

#include "building/BuildManager.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "helpers/game/LocalPlayer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/settings/GameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "simulation/weather/WeatherController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

IClientPlayerController* LocalPlayer() { return LocalPlayer(*IServiceLocator::Instance); }

void TutorialBasic::OnCreate() {
  TutorialStageBase::OnCreate();
  ChooseSteps();
  Restrict(true);
  UIManager::Instance().SetBeside(Engine::ObjectRef(&Object()));

  if (const Engine::ObjectRef skip = Engine::FindPart(Engine::ObjectRef(&Object()), "Skip"))
    _events.push_back(skip->Find<Engine::Button>()->Clicked.Subscribe([this] { Finish(true, true); }));
  const auto fly = [](TutorialStepBase&) {
    if (IClientPlayerController* player = LocalPlayer()) player->EnableFly(true);
  };
  if (const Step step = Find("StepDoubleClickJump")) _events.push_back(step->Finished.Subscribe(fly));
  // With keys the player may have ended his flight before: he flies again, so that there is something to end.
  if (const Step step = Find("StepDoubleClickFly")) _events.push_back(step->Started.Subscribe(fly));
  GuardFlight();
}

// Keeps hasty taps between the steps from ending the flight: the buttons that end it work only while a step asks for
// it.
void TutorialBasic::GuardFlight() {
  const auto allow = [this](bool on) { return [this, on](TutorialStepBase&) { AllowLanding(on); }; };
  for (const char* name : {"StepDoubleClickJump", "StepUp"})
    if (const Step step = Find(name)) _events.push_back(step->Finished.Subscribe(allow(false)));
  for (const char* name : {"StepUp", "StepDoubleClickFly"})
    if (const Step step = Find(name)) _events.push_back(step->Started.Subscribe(allow(true)));
  if (const Step stage = Find("StageFly")) _events.push_back(stage->Finished.Subscribe(allow(true)));
  if (IClientPlayerController* player = LocalPlayer())
    _events.push_back(player->FlyActivated.Subscribe([this](bool flies) {
      if (!flies) OnLanded();
    }));
}

// Pressing down on the ground also ends a flight, and the buttons for rising and sinking go with it: the lessons on
// these begin another one. The lesson on landing is learned then.
void TutorialBasic::OnLanded() {
  const Step stage = Find("StageFly");
  TutorialStepBase* step = stage ? dynamic_cast<TutorialStageBase&>(*stage).CurrentStep() : nullptr;
  if (!step) return;
  const std::string& name = step->Object().Name;
  if (name == "StepUp" || name == "StepDown") LocalPlayer()->EnableFly(true);
  if (name == "StepDoubleClickFly" && step->Object().IsActive()) step->Finish(true, false);
}

void TutorialBasic::AllowLanding(bool on) {
  if (const Step step = Find("StepDoubleClickFly")) dynamic_cast<TutorialStepClick&>(*step).SetInteractable(on);
}

// Drops steps that the player does not need: whoever has played a survival world knows how to walk.
void TutorialBasic::ChooseSteps() {
  const auto drop = [this](auto isDropped) {
    std::erase_if(_steps, [&](const Step& s) { return isDropped(s->Object().Name); });
  };
  if (IServiceLocator::Instance->GameData()->IsSurvival())
    return drop([](std::string_view name) { return name == "StageFly" || name == "StageWeather"; });
  if (PrefsManager::I().TutorialBasicSurvivalPassed.Get())
    drop([](std::string_view name) {
      return name != "StageFly" && name != "StageWeather" && name != "StepTutorialFinish";
    });
  const bool hasWeather = IServiceLocator::Instance->GameSettings()->GetPerformance() == DevicePerformance::High;
  if (!hasWeather) drop([](std::string_view name) { return name == "StageWeather"; });
}

void TutorialBasic::Restrict(bool on) {
  IServiceLocator& services = *IServiceLocator::Instance;
  if (auto* settings = dynamic_cast<GameSettings*>(services.GameSettings())) settings->SetSimplified(on);
  if (IAdvertisingController* adverts = services.AdvertisingController()) adverts->SetForceDisableInterstitial(on);
  IClientPlayerController* player = LocalPlayer();
  if (player && player->BuildManager()) player->BuildManager()->DisableBuilding(on);
}

void TutorialBasic::OnDestroy() {
  if (IsFinished() || !IServiceLocator::Instance) return;  // without services, the program has ended during a lesson
  AllowLanding(true);
  Restrict(false);
}

void TutorialBasic::OnStepStarted(TutorialStepBase& step) {
  const std::string& name = step.Object().Name;
  if (name == "StepJump" || name == "StageFly") {
    if (IClientPlayerController* player = LocalPlayer()) player->EnableFly(false);
  } else if (name == "StageWeather") {
    IServiceLocator::Instance->WeatherController()->EnableWeather(false);
  }
  if (IInputController* input = IServiceLocator::Instance->InputController()) input->ResetInput();
}

void TutorialBasic::Finish(bool notifyFinish, bool isSkipped) {
  if (IsFinished()) return;
  TutorialStageBase::Finish(notifyFinish, isSkipped);
  Restrict(false);
  PrefsManager& prefs = PrefsManager::I();
  const bool isCreative = IServiceLocator::Instance->GameData()->IsCreative();
  (isCreative ? prefs.TutorialBasicCreativePassed : prefs.TutorialBasicSurvivalPassed).Set(true);
  Engine::Destroy(Engine::ObjectRef(&Object()));
}

}  // namespace Qel::Quarvo
