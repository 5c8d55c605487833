#include "ui/online/Requests.h"

#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ShowNotConnected() { UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage); }

RestFailure TellNotConnected(Engine::ObjectRef screen) {
  return [screen](int64_t status, const ErrorViewModel&) {
    if (status != IRestApiClient::AbortedErrorCode && screen && screen->IsActiveInTree()) ShowNotConnected();
  };
}

}  // namespace Qel::Quarvo
