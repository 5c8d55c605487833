/*
 * Connects the menu over the world: Resume goes back, Leave asks the container to leave the world,
 * and Return presses Resume while no other button is marked.
 */
#include "ui/screens/PlayScreens.h"

#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "ui/UIManager.h"
#include "ui/screens/ScreenKeys.h"

namespace Qel::Quarvo {

void GameMenuScreen::OnMade() {
  Engine::Ref<Engine::Button> resume, leave;
  Engine::Bind(Root(), "Frame/Buttons/Resume", resume);
  Engine::Bind(Root(), "Frame/Buttons/Leave", leave);
  _buttons.push_back(resume->Clicked.Subscribe([] { UIManager::Instance().RaiseBackClicked(); }));
  _buttons.push_back(leave->Clicked.Subscribe([this] { _container.LeaveWorldRequest(); }));
  Root()->Add<ScreenKeys>(*this)->SetMain(resume);
}

}  // namespace Qel::Quarvo
