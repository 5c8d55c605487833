/*
 * Gives online calls a common way to report a failed connection, and passes a fetched balance on
 * to the coins controller.
 */
#include "ui/online/Requests.h"

#include <utility>

#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ShowNotConnected() { UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage); }

RestFailure TellNotConnected(Engine::ObjectRef screen) {
  return [screen](int64_t status, const ErrorViewModel&) {
    // Checked when the call fails, not when it starts: by then the screen may be gone or hidden.
    if (status != IRestApiClient::AbortedErrorCode && screen && screen->IsActiveInTree()) ShowNotConnected();
  };
}

void RequestBalance(IServiceLocator& container, RestFailure failed) {
  container.RestApiClient()->RequestCoins(
      [&container](int64_t, const CoinsViewModel& answer) {
        // Looked up when the answer arrives; without a controller the answer is dropped. The
        // container must outlive the call.
        if (container.CoinsController()) container.CoinsController()->SyncCoinsAmount(answer);
      },
      std::move(failed));
}

}  // namespace Qel::Quarvo
