// Sends the files of one shared item: packs it, asks the service for a place, posts file after file there, and tells
// the service that all have come. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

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
  using Initialized = std::function<void(const UploadInitializeViewModel*)>;  // null: refused

  std::function<int64_t()> Pack;                 // on a worker; bytes. Throws
  std::function<std::vector<Path>()> ListFiles;  // after that; the picture last, where there is one
  std::function<bool(const Path&)> IsScreenshot;
  std::function<RestRequest(int64_t size, Initialized)> Initialize;
  std::function<RestRequest(const std::string& id, const std::string& iconDigest, std::function<void(bool)>)> Complete;
  std::function<void()> CleanUp;  // however it has ended
  UploadStatePhaseComplete Callback;

  bool UseLoadingScreen = true;
  CancelStrategy StopUploading = CancelStrategy::None;
};

struct AbandonSendingData {
  bool RiseErrorEvent = false;      // the callback hears of a failure
  bool PreventShowMessage = false;  // which needs no words
  bool SkipAnalytics = false;
  bool Canceled = false;  // by the player
};

// --- One file, for whoever posts files by himself
// Where it is posted: at that server, else at the content server of the settings, else at the service itself.
std::string UploadAddress(IServiceLocator& container, const std::string& serverUrl);
Engine::HttpRequest MakeUpload(const std::string& address, std::string content, std::string fileName,
                               std::string folder);  // throws unless the address is safe to open
void CheckUpload(const Engine::HttpResult& answer);  // throws unless the server has taken it

class FolderUploads {  // one at a time
 public:
  explicit FolderUploads(IServiceLocator& container) : _container(container) {}
  ~FolderUploads();

  void Start(FolderUpload upload);  // one that is under way is abandoned
  void Abandon(AbandonSendingData how);
  bool IsUploading() const { return bool(_state); }

 private:
  struct State;
  using StatePtr = std::shared_ptr<State>;

  Engine::Routine Run(StatePtr state);
  Engine::Routine Send(StatePtr state);
  Engine::Routine Post(StatePtr state, std::filesystem::path file);
  void Report(State& state, bool success, bool preventShowMessage) const;
  void End(State& state);

  IServiceLocator& _container;
  StatePtr _state;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
