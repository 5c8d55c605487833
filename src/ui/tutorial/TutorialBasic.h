// The tutorial of a player's first world: looking, walking, jumping, flying, the weather, the backpack and building.
// While it runs it is day, nothing attacks, the controls lie as its cards say, and only what it asks for can be built.
// All of that ends with it, or with the world. Main thread.
#pragma once

#include "ui/tutorial/TutorialSteps.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class TutorialBasic final : public TutorialStageBase {
 public:
  void Finish(bool notifyFinish, bool isSkipped) override;

 protected:
  void OnCreate() override;
  void OnDestroy() override;
  void OnStepStarted(TutorialStepBase& step) override;

 private:
  void ChooseSteps();
  void GuardFlight();
  void AllowLanding(bool on);
  void OnLanded();
  void Restrict(bool on);  // true: simplified settings, no adverts, no building

  std::vector<Engine::Subscription> _events;
};

IClientPlayerController* LocalPlayer();  // null: he has gone

}  // namespace Qel::Quarvo
