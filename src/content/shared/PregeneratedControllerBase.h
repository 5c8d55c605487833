// The catalogue of one kind of shared items: lists them page by page, and hands all else to the four controllers that
// the kind has made. Lives as long as the program. Main thread.
#pragma once

#include <memory>
#include <utility>

#include "content/shared/IPregeneratedController.h"
#include "core/signals/Subscriptions.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

template <class Item, class Info>
class PregeneratedControllerBase : public IPregeneratedController<Item, Info> {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  using typename IPregeneratedController<Item, Info>::Listed;
  using typename IPregeneratedController<Item, Info>::NotListed;

  struct UserRequest {
    Quarvo::SortingData SortingData;
    int ServerPageStartIndex = 0, ServerPageEndIndex = 0;  // of the pages at the service that hold them
    int UserPageStartIndex = 0, UserPageEndIndex = 0;      // of those that the player wants to see
    bool IsMultiplayer = false;
  };

  PregeneratedControllerBase(IServiceLocator& container, KitloCore::DataType dataType)
      : Container(container), DataType(dataType) {
    _subscriptions.template Add<&PregeneratedControllerBase::OnEjectedMenu>(container.EjectedMenu, this);
    _subscriptions.template Add<&PregeneratedControllerBase::OnApplicationClosed>(container.ApplicationClosed, this);
  }

  RestRequest GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer, const SortingData& sorting,
                      Listed onComplete, NotListed onFail) override {
    _request = {sorting, pageStartIndex, pageEndIndex, pageStartIndex, pageEndIndex, isMultiplayer};
    return SendRequest(UserRequest(_request), std::move(onComplete), std::move(onFail));
  }

  bool Download(ItemPtr data, const Info& dataInfo, std::function<void(DownloadResult, ItemPtr)> onComplete,
                DownloadOptions options = {}) {
    return DownloadController->Download(std::move(data), dataInfo, std::move(onComplete), options);
  }
  void Upload(const ItemPtr& data, bool needSave, UploadStatePhaseCompleteDelegate onComplete) {
    UploadController->Upload(data, needSave, std::move(onComplete));
  }
  bool StopDownloading() { return DownloadController && DownloadController->StopDownloading(); }
  bool StopUnpacking() {
    return DownloadController && !DownloadController->DownloadingForCaching() && PackController->StopUnpacking();
  }
  void StopUploading() {
    if (UploadController) UploadController->StopUploading();
  }
  void ErrorFromServer(bool preventShowMessage) {
    if (UploadController)
      UploadController->AbandonSending({.RiseErrorEvent = true, .PreventShowMessage = preventShowMessage});
  }

  IServiceLocator& Container;
  const KitloCore::DataType DataType;

  // Made by the derived class. UploadController is null for items that are not uploaded this way.
  std::unique_ptr<IPackController<Item>> PackController;
  std::unique_ptr<IIconController<Item>> IconController;
  std::unique_ptr<IDownloadController<Item, Info>> DownloadController;
  std::unique_ptr<IUploadController<Item>> UploadController;

 protected:
  virtual RestRequest SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) = 0;

  virtual void OnApplicationClosed() {  // the controllers are not used any more
    UploadController.reset();
    DownloadController.reset();
    IconController.reset();
    PackController.reset();
  }

 private:
  void OnEjectedMenu() {
    if (IconController) IconController->ClearIconCache();
  }

  UserRequest _request;  // the last one
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
