// Uploads shared items of one kind, one at a time. The kind makes the two calls to the service, and says in which order
// its files go. Main thread.
#pragma once

#include <algorithm>

#include "content/shared/SharedContent.h"
#include "content/transfer/FolderUpload.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {

template <ICopy Item>
class UploadSharedControllerBase : public IUploadController<Item> {
 public:
  using Path = std::filesystem::path;
  using Initialized = FolderUpload::Initialized;
  using Completed = FolderUpload::Completed;

  UploadSharedControllerBase(IServiceLocator& container, IPackController<Item>& packs)
      : Container(container), PackController(packs), _uploads(container) {}

  void StopUploading() override { AbandonSending({.PreventShowMessage = true, .Canceled = true}); }
  void AbandonSending(AbandonSendingData how) override { _uploads.Abandon(how); }

 protected:
  struct UploadTask {                                // an upload that begins when the item has been saved
    static constexpr bool ShowLoadingScreen = true;  // while it is saved

    UploadSharedControllerBase& Controller;
    std::shared_ptr<Item> Data;
    UploadStatePhaseCompleteDelegate Callback;

    void Execute() const { Controller.UploadInternal(*Data, Callback); }
  };

  // Answers an upload that cannot begin. The one that runs goes on.
  void Refuse(const UploadStatePhaseCompleteDelegate& onComplete) const {
    if (onComplete) onComplete(UploadSharedWorldPhase::Initial, false, false, _uploads.UploadId());
  }
  // Uploads a copy of the item, so later changes of `data` do not matter.
  void UploadInternal(const Item& data, UploadStatePhaseCompleteDelegate onComplete) {
    const auto copy = std::make_shared<Item>(data.Copy());
    const Path folder = PackController.GetPakDirectoryPath(*copy, false);
    FolderUpload upload;
    upload.Pack = [&packs = PackController, copy] { return packs.Pack(*copy, false, false).Size; };
    upload.ListFiles = [this, folder] {
      std::vector<Path> files;
      for (const std::string& name : Engine::Files::List(folder))
        if (std::filesystem::is_regular_file(folder / name)) files.push_back(folder / name);
      std::ranges::stable_partition(files, [this](const Path& file) { return !IsScreenshot(file); });
      return files;
    };
    upload.IsScreenshot = [this](const Path& file) { return IsScreenshot(file); };
    upload.Initialize = [this, copy](int64_t size, Initialized done) {
      return Initialize(*copy, int32_t(size), std::move(done));
    };
    upload.Complete = [this](const std::string& id, const std::string& iconDigest, Completed done) {
      return Complete(id, iconDigest, std::move(done));
    };
    if (IsPackTemporary()) upload.CleanUp = [folder] { Engine::Files::DeleteTree(folder); };
    upload.Callback = std::move(onComplete);
    upload.UseLoadingScreen = UseLoadingScreen();
    upload.StopUploading = StopUploadStrategy();
    _uploads.Start(std::move(upload));
  }

  // --- Requests to the service, before and after the files are sent
  virtual RestRequest Initialize(const Item& data, int32_t size, Initialized done) = 0;
  virtual RestRequest Complete(const std::string& id, const std::string& iconDigest, Completed done) = 0;
  static std::optional<bool> FailureOf(int64_t status) {
    return status == IRestApiClient::HttpErrorCode ? std::nullopt : std::optional(false);
  }

  virtual bool IsScreenshot(const Path& file) const = 0;  // the picture is sent last
  virtual bool IsPackTemporary() const { return false; }  // deletes the pack's folder after the upload
  virtual bool UseLoadingScreen() const { return true; }
  virtual CancelStrategy StopUploadStrategy() const = 0;

  IServiceLocator& Container;
  IPackController<Item>& PackController;

 private:
  FolderUploads _uploads;
};

}  // namespace Qel::Quarvo
