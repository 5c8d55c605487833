// Sends the files of one shared item: packs it, asks the service for a place, posts file after file there, and tells
// the service that all have come. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "content/shared/IPregeneratedController.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "engine/net/Http.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/PregeneratedWorldsController.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct FolderUpload {
  using Path = std::filesystem::path;
  using Initialized = std::function<void(const UploadInitializeViewModel*)>;  // null: the service has refused

  std::function<int64_t()> Pack;                 // packs the item on a worker; gives its size in bytes. Throws
  std::function<std::vector<Path>()> ListFiles;  // the packed files; the picture last, if there is one
  std::function<bool(const Path&)> IsScreenshot;
  std::function<RestRequest(int64_t size, Initialized)> Initialize;
  std::function<RestRequest(const std::string& id, const std::string& iconDigest, std::function<void(bool)>)> Complete;
  std::function<void()> CleanUp;  // runs however the upload has ended
  UploadStatePhaseComplete Callback;

  bool UseLoadingScreen = true;
  CancelStrategy StopUploading = CancelStrategy::None;
};

// --- Posting one file, also without FolderUploads
// The address for uploads: at `serverUrl`, else at the content server of the settings, else at the service itself.
std::string UploadAddress(IServiceLocator& container, const std::string& serverUrl);
Engine::HttpRequest MakeUpload(const std::string& address, std::string content, std::string fileName,
                               std::string folder);  // throws unless the address is safe to open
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
  Engine::Routine SendFileRoutine(StatePtr state, std::filesystem::path file);
  Engine::Routine SendFinalMessage(StatePtr state);
  void RaiseCallback(UploadState& state, bool success, bool preventShowMessage) const;
  void End(UploadState& state);

  IServiceLocator& _container;
  StatePtr _state;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
