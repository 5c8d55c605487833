// Messages to the player when a download from the catalogue has failed. Main thread.
#pragma once

#include <stdexcept>
#include <utility>

#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

inline void TellOfFailedDownload(const IServiceLocator& container, DownloadResult result) {
  UIManager& screens = UIManager::Instance();
  if (result == DownloadResult::Failed) {
    const INetRoot* net = container.NetRoot();
    const bool isConnected = net && net->HasInternetConnection();  // then what has arrived is damaged
    return screens.ShowNotice(isConnected ? UIElement::DownloadFailed : UIElement::NotConnectedMessage);
  }
  if (result != DownloadResult::FailedNotEnoughFreeSpace)
    throw std::logic_error("A download has ended without a result");
  OneButtonPanelOptions message;
  message.MessageText = container.LocalizationController()->GetDescription(UIElement::NotEnoughFreeSpace);
  message.OkButtonText = "OK";
  screens.Show(PanelType::DialogPanel, std::move(message));
}

}  // namespace Qel::Quarvo
