// Sends the files of one shared item: packs it, asks the service for a place, posts file after file there, and tells
// the service that all have come. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "content/shared/IPregeneratedController.h"
#include "engine/frame/Async.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "engine/net/Http.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "shell/UIElement.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/PregeneratedWorldsController.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct FolderUpload {
  using Path = std::filesystem::path;
  using Initialized = std::function<void(const UploadInitializeViewModel*)>;  // null: the service has refused
  using Completed = std::function<void(std::optional<bool>)>;  // false: the service has refused; empty: no answer came

  std::function<int64_t()> Pack;                 // packs the item on a worker; gives its size in bytes. Throws
  std::function<std::vector<Path>()> ListFiles;  // the packed files; the picture last, if there is one
  std::function<bool(const Path&)> IsScreenshot;
  std::function<RestRequest(int64_t size, Initialized)> Initialize;
  std::function<RestRequest(const std::string& id, const std::string& iconDigest, Completed)> Complete;
  std::function<void()> CleanUp;  // runs however the upload has ended
  UploadStatePhaseCompleteDelegate Callback;

  bool UseLoadingScreen = true;
  CancelStrategy StopUploading = CancelStrategy::None;
};

// --- Posting one file, also without FolderUploads
struct FileToSend {
  std::string FileName, Data;
};
// The server for uploads when the service names none: the content server of the settings, else the service itself.
std::string DefaultUploadServerUrl(IServiceLocator& container);
// Throws unless the address is safe to open. An empty `serverUrl` stands for DefaultUploadServerUrl.
Engine::HttpRequest CreateWebRequest(IServiceLocator& container, std::string serverUrl, FileToSend file,
                                     std::string folder);
void CheckUpload(const Engine::HttpResult& answer);  // throws unless the server has taken it

class FolderUploads {  // one at a time
 public:
  explicit FolderUploads(IServiceLocator& container) : _container(container) {}
  ~FolderUploads();

  void Start(FolderUpload upload);  // abandons an upload that is under way
  void Abandon(AbandonSendingData how);
  std::string UploadId() const;  // of the one that runs, once the service has given it

 private:
  struct UploadState;
  using StatePtr = std::shared_ptr<UploadState>;

  Engine::Routine Run(StatePtr state);
  Engine::Routine PackAndStartSending(StatePtr state);
  static Engine::Async<bool> SetPackageSize(StatePtr state);
  Engine::Routine SendFilesRoutine(StatePtr state, std::vector<std::filesystem::path> files);
  Engine::Routine SendFileRoutine(StatePtr state, std::filesystem::path path);
  Engine::Routine SendFileByWebRoutine(StatePtr state, FileToSend file);
  Engine::Routine SendFinalMessage(StatePtr state);
  void BeginStep(const StatePtr& state, float timeout);
  Engine::Routine AbandonByTimeout(StatePtr state, KitloCore::Guid requestId, float timeout);
  void ShowLoadingScreenForSendingFiles(const UploadState& state, int count);
  void ProgressLoadingScreenForSendingFiles(const UploadState& state, UIElement text) const;
  void RaiseCallback(UploadState& state, bool success, bool preventShowMessage) const;
  void End(UploadState& state);

  IServiceLocator& _container;
  StatePtr _uploadState;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
