// The catalogue of one kind of shared items: lists them page by page, and hands all else to the four controllers that
// the kind has made. Lives as long as the program. Main thread.
#pragma once

#include <memory>
#include <utility>

#include "content/shared/IconsControllerBase.h"
#include "content/shared/SharedContent.h"
#include "content/transfer/DownloadControllerBase.h"
#include "content/transfer/UploadSharedControllerBase.h"
#include "core/signals/Subscriptions.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

template <class Item, class Info>
class PregeneratedControllerBase : public IDataController<Item, Info> {
 public:
  using typename IDataController<Item, Info>::ItemPtr;
  using ItemList = std::vector<ItemPtr>;
  using Listed = std::function<void(ItemList items, int64_t status)>;
  using NotListed = std::function<void(int64_t status)>;

  struct UserRequest {
    int PageStartIndex = 0, PageEndIndex = 0;  // pages count from 1; both included
    bool IsMultiplayer = false;
    SortingData Sorting;
  };

  PregeneratedControllerBase(IServiceLocator& container, KitloCore::DataType dataType)
      : Container(container), DataType(dataType) {
    _subscriptions.template Add<&PregeneratedControllerBase::OnEjectedMenu>(container.EjectedMenu, this);
    _subscriptions.template Add<&PregeneratedControllerBase::OnApplicationClosed>(container.ApplicationClosed, this);
  }

  // Asks for pages of the catalogue. Null: there is no service to ask. An answer may come inside the call.
  RestRequest GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer, const SortingData& sorting,
                      Listed onComplete, NotListed onFail) {
    return SendRequest({pageStartIndex, pageEndIndex, isMultiplayer, sorting}, std::move(onComplete),
                       std::move(onFail));
  }

  bool Download(ItemPtr data, const Info& dataInfo, std::function<void(DownloadResult, ItemPtr)> onComplete,
                DownloadOptions options = {}) {
    return DownloadController->Download(std::move(data), dataInfo, std::move(onComplete), options);
  }
  void Upload(const ItemPtr& data, bool needSave, UploadStatePhaseComplete onComplete) {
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
  std::unique_ptr<IconsControllerBase<Item, Info>> IconController;
  std::unique_ptr<DownloadControllerBase<Item, Info>> DownloadController;
  std::unique_ptr<UploadSharedControllerBase<Item>> UploadController;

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

  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
