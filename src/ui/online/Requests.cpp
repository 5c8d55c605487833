#include "ui/online/Requests.h"

#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ShowNotConnected() {
  PopUpNotificationPanelOptions message;
  message.UiElement = UIElement::NotConnectedMessage;
  UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(message));
}

RestFailure TellNotConnected(Engine::ObjectRef screen) {
  return [screen](int64_t status, const ErrorViewModel&) {
    if (status != IRestApiClient::AbortedErrorCode && screen && screen->IsActiveInTree()) ShowNotConnected();
  };
}

}  // namespace Qel::Quarvo
