/*
 * Uploads one packed item at a time: it packs on a worker, asks the service for a place, posts the
 * files one after another and then tells the service that they are complete. Start creates an
 * UploadState that the routines share, and `_uploadState` points to it while it is current.
 * Abandon and End mark it as dropped; the routines look at that mark after waiting and leave
 * quietly, since the outcome has been told already. Each step gets a new RequestId, by which older
 * timers notice that they are out of date. CreateWebRequest and CheckUpload also serve single
 * files outside such an upload.
 */
#include "content/transfer/FolderUpload.h"

#include <algorithm>

#include "content/shared/SharedContent.h"
#include "content/transfer/OnWorker.h"
#include "content/transfer/PutInPlace.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/EncryptionLib.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IHostResolver.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

using Path = std::filesystem::path;

namespace {

// The first limits each post by itself. The other two are for steps watched by AbandonByTimeout.
constexpr float POST_TIMEOUT = 30, FIRST_FILE_TIMEOUT = 15, ANSWER_TIMEOUT = 30;  // s of real time

FileToSend GetFile(const Path& path) {
  std::optional<std::string> content = Engine::Files::ReadText(path);
  if (!content) throw FailedOperationException(path.string() + " cannot be read");
  return {path.filename().string(), std::move(*content)};
}

// The place of the first picture. Pictures are the last files.
int GetScreenshotIndex(const FolderUpload& upload, const std::vector<Path>& files) {
  // Without a picture this is the number of files, an index that no file reaches.
  return int(std::ranges::find_if(files, upload.IsScreenshot) - files.begin());
}

}  // namespace

struct FolderUploads::UploadState {
  FolderUpload What;
  std::string Id, FolderName, ServerUrl, IconDigest;
  UploadSharedWorldPhase Phase = UploadSharedWorldPhase::Initial;
  // Set once in End and not taken back. Code that has waited must check it before it goes on with
  // the state.
  bool IsDropped = false;
  int64_t Size = 0;  // bytes of the pack
  int SentFilesCount = 0;
  KitloCore::Guid RequestId;  // another one for each step
  RestRequest Request;
  std::shared_ptr<Engine::HttpCall> Post;

  std::string ToString() const {  // for logs
    return "Id=" + Id + ", Phase=" + KitloCore::ToString(Phase) + ", Size=" + std::to_string(Size) +
           ", SentFilesCount=" + std::to_string(SentFilesCount) + ", FolderName=" + FolderName +
           ", ServerUrl=" + ServerUrl + ", IconDigest=" + IconDigest;
  }
};

std::string FolderUploads::UploadId() const { return _uploadState ? _uploadState->Id : ""; }

FolderUploads::~FolderUploads() {
  Abandon({.RiseErrorEvent = true, .PreventShowMessage = true, .SkipAnalytics = true});
}

// Reports the phase that the state is in now, so Phase has to be set before the step that it
// describes.
void FolderUploads::RaiseCallback(UploadState& state, bool success, bool preventShowMessage) const {
  if (state.What.Callback) state.What.Callback(state.Phase, success, preventShowMessage, state.Id);
}

// An upload still under way is ended first, and its callback hears of a failure. The new state is
// current at once, but its Id stays empty until the service has answered.
void FolderUploads::Start(FolderUpload upload) {
  Abandon({.RiseErrorEvent = true, .PreventShowMessage = true});
  const auto state = _uploadState = std::make_shared<UploadState>();
  state->What = std::move(upload);
  if (state->What.UseLoadingScreen)
    _container.LoadingScreen()->OpenBlocker(
        _container.LocalizationController()->GetDescription(UIElement::PackingFiles));
  Engine::Application::Current().Routines().StartNextFrame(Run(state), _life.Ref());
}

void FolderUploads::Abandon(AbandonSendingData how) {
  const StatePtr state = _uploadState;
  if (!state) return;
  // The state is dropped before its calls are cancelled, so whatever wakes up through that already
  // finds the mark. The local `state` keeps it alive, and the callback comes last, when a new
  // upload can be started.
  End(*state);
  if (state->Request) state->Request->Cancel();
  if (state->Post) state->Post->Abort();
  if (how.Canceled || how.RiseErrorEvent) RaiseCallback(*state, false, how.PreventShowMessage);
}

// Shared by success and abandonment. The mark also ends the timer of the current step.
void FolderUploads::End(UploadState& state) {
  state.IsDropped = true;
  _uploadState = nullptr;
  using enum LoadingScreenType;
  if (state.What.UseLoadingScreen && _container.LoadingScreen())
    _container.LoadingScreen()->DropSteps({Blocker, SendFile});
}

Engine::Routine FolderUploads::Run(StatePtr state) {
  OperationResult end;
  bool isDiskFull = false;
  try {
    const Engine::Routine sent = PackAndStartSending(state);
    co_await sent;
    end.SetSuccess(true);
  } catch (const std::exception& error) {
    end.SetErrorMessage(error.what());
    isDiskFull = IsDiskFull();  // asked before the pack is deleted
  }
  // Comes before the check for a dropped upload, because the packed files must go in that case
  // too.
  if (state->What.CleanUp) Core::ThreadProcessor::Instance().AddTask(state->What.CleanUp, Core::Priority::Medium);
  if (state->IsDropped) co_return;
  if (!end.Success()) {
    Core::DebugQel::LogWarning("Nothing was uploaded: " + end.ErrorMessage() + " (" + state->ToString() + ")");
    if (isDiskFull && _container.UIManager()) _container.UIManager()->ShowNotice(UIElement::NotEnoughFreeSpace);
    // The notice about the full disk has already been shown, so the callback is asked not to add a
    // message.
    Abandon({.RiseErrorEvent = true, .PreventShowMessage = isDiskFull});
    co_return;
  }
  // Ended before the callback, which may then start the next upload without this one being
  // reported as failed.
  End(*state);
  RaiseCallback(*state, true, false);
}

// Leaves without throwing when the upload has been dropped; Run checks the mark itself. Other
// failures are thrown.
Engine::Routine FolderUploads::PackAndStartSending(StatePtr state) {
  const Engine::Async<bool> packed = SetPackageSize(state);
  co_await packed;
  if (state->IsDropped) co_return;

  // The outer optional tells whether an answer has come, the inner value whether it was a yes. The
  // loop below tests the first, the throw after it the second.
  const auto answer = std::make_shared<std::optional<bool>>();
  // The request belongs to the state, so its answer must not keep the state alive.
  const std::weak_ptr<UploadState> known = state;
  state->Request = state->What.Initialize(state->Size, [known, answer](const UploadInitializeViewModel* place) {
    *answer = place != nullptr;
    const StatePtr state = known.lock();
    if (!state || !place) return;
    state->Id = place->Id;
    state->FolderName = place->FolderName;
    state->ServerUrl = place->ServerUrl;
  });
  while (!*answer) co_await Engine::NextFrame();
  if (state->IsDropped) co_return;
  if (!**answer) throw FailedOperationException("the service refuses it");

  const std::vector<Path> files = state->What.ListFiles();
  if (files.empty()) throw FailedOperationException("its files are gone");
  // One step more than there are files, for the final message: three files make four steps.
  ShowLoadingScreenForSendingFiles(*state, int(files.size()) + 1);
  BeginStep(state, FIRST_FILE_TIMEOUT);
  // The phase is still Initial here, so this tells that packing and the request for a place have
  // succeeded.
  RaiseCallback(*state, true, false);
  const Engine::Routine sent = SendFilesRoutine(state, files);
  co_await sent;
  if (state->IsDropped) co_return;
  const Engine::Routine closed = SendFinalMessage(state);
  co_await closed;
}

// Packs the item on a worker.
Engine::Async<bool> FolderUploads::SetPackageSize(StatePtr state) {
  return RunOnWorker([state] { state->Size = state->What.Pack(); }, Core::Priority::Medium);
}

void FolderUploads::ShowLoadingScreenForSendingFiles(const UploadState& state, int count) {
  if (!state.What.UseLoadingScreen) return;
  // A cancel by the player raises the callback with `success` false and asks for no message.
  _container.LoadingScreen()->SetCancelHandler(state.What.StopUploading, [this] {
    Abandon({.PreventShowMessage = true, .Canceled = true});
    return true;
  });
  _container.LoadingScreen()->Open({.ScreenType = LoadingScreenType::SendFile,
                                    .Count = count,
                                    .Text = _container.LocalizationController()->GetDescription(UIElement::SendingName),
                                    .ShowHint = HintType::Any,
                                    .CancelStrategy = state.What.StopUploading,
                                    .RemoveBlocker = true});
}

void FolderUploads::ProgressLoadingScreenForSendingFiles(const UploadState& state, UIElement text) const {
  if (state.What.UseLoadingScreen)
    _container.LoadingScreen()->Advance(LoadingScreenType::SendFile,
                                        _container.LocalizationController()->GetDescription(text));
}

Engine::Routine FolderUploads::SendFilesRoutine(StatePtr state, std::vector<Path> files) {
  const int firstPicture = GetScreenshotIndex(state->What, files);
  for (const Path& file : files) {
    if (state->IsDropped) co_return;
    // SentFilesCount is raised in SendFileRoutine, so here it is still the index of this file.
    // With two packs and one picture, firstPicture is 2 and the third file, at count 2, is the
    // picture.
    const bool isPicture = state->SentFilesCount >= firstPicture;
    ProgressLoadingScreenForSendingFiles(*state, isPicture ? UIElement::SendingScreenshot : UIElement::SendingFile);
    state->Phase = isPicture ? UploadSharedWorldPhase::UploadingScreenshot : UploadSharedWorldPhase::UploadingWorld;
    const Engine::Routine posted = SendFileRoutine(state, file);
    co_await posted;
    if (state->IsDropped) co_return;
    RaiseCallback(*state, true, false);
  }
}

// Not a coroutine itself: the file is read and its digest taken during the call, and a read error
// is thrown straight into SendFilesRoutine.
Engine::Routine FolderUploads::SendFileRoutine(StatePtr state, Path path) {
  ++state->SentFilesCount;
  // The new id ends the timer of the step before. No other is started, as the post has its own
  // time limit.
  state->RequestId = KitloCore::Guid::NewGuid();
  FileToSend file = GetFile(path);
  // With several pictures the digest of the last one remains and goes into the final message.
  if (state->Phase == UploadSharedWorldPhase::UploadingScreenshot)
    state->IconDigest = KitloCore::Encryption::GetDigestAsString(file.Data);
  return SendFileByWebRoutine(std::move(state), std::move(file));
}

Engine::Routine FolderUploads::SendFileByWebRoutine(StatePtr state, FileToSend file) {
  // Kept in the state so that Abandon can abort it. The result of a dropped upload is not checked
  // below.
  state->Post = Engine::Http::Send(CreateWebRequest(_container, state->ServerUrl, std::move(file), state->FolderName));
  while (!state->Post->IsDone()) co_await Engine::NextFrame();
  if (!state->IsDropped) CheckUpload(state->Post->Result());
}

// Tells the service that all files have come. When no answer comes it may have listed the upload all the same, so it is
// told again: the same id is listed once.
Engine::Routine FolderUploads::SendFinalMessage(StatePtr state) {
  constexpr int TRIES = 3;
  constexpr float PAUSE = 1;  // s
  ProgressLoadingScreenForSendingFiles(*state, UIElement::SendingFinalMessage);
  state->Phase = UploadSharedWorldPhase::Final;
  struct Reply {
    bool HasEnded = false;
    std::optional<bool> Success;
  };
  std::shared_ptr<Reply> reply;
  // An empty Success means that no answer came, and leads to another try. A clear no ends the loop
  // just as a yes does.
  for (int i = 0; i < TRIES && !(reply && reply->Success); ++i) {
    if (i > 0) co_await Engine::RealSeconds(PAUSE);
    if (state->IsDropped) co_return;
    BeginStep(state, ANSWER_TIMEOUT);
    // A fresh reply for each try, so a late answer to an earlier request cannot be taken for this
    // one's.
    reply = std::make_shared<Reply>();
    state->Request = state->What.Complete(state->Id, state->IconDigest, [reply](std::optional<bool> success) {
      *reply = {true, success};
    });
    while (!reply->HasEnded) co_await Engine::NextFrame();
  }
  // Three tries without an answer count as a refusal.
  if (!state->IsDropped && !reply->Success.value_or(false))
    throw FailedOperationException("the service does not take it");
}

// From here on the upload has so much time until its next step.
void FolderUploads::BeginStep(const StatePtr& state, float timeout) {
  // Timers are not cancelled. Changing the id is enough, because each one compares it with the id
  // it was started with.
  state->RequestId = KitloCore::Guid::NewGuid();
  Engine::Application::Current().Routines().StartNextFrame(AbandonByTimeout(state, state->RequestId, timeout),
                                                           _life.Ref());
}

// Ends the upload when a step of it takes too long.
Engine::Routine FolderUploads::AbandonByTimeout(StatePtr state, KitloCore::Guid requestId, float timeout) {
  // Real time, as for the other limits here. The state and its id are looked at once per frame.
  const double begun = Engine::Time::Real();
  while (Engine::Time::Real() - begun <= timeout) {
    if (state->IsDropped || state->RequestId != requestId) co_return;
    co_await Engine::NextFrame();
  }
  Core::DebugQel::LogWarning("The service is silent (" + state->ToString() + ")");
  Abandon({.RiseErrorEvent = true});
}

// --- Posting one file

std::string DefaultUploadServerUrl(IServiceLocator& container) {
  // The configured server takes precedence. The resolver is asked when none is configured, and
  // without a resolver the empty setting is returned.
  INetRoot& net = *container.NetRoot();
  if (!net.Settings().ContentServer.empty() || !net.HostResolver()) return net.Settings().ContentServer;
  return net.HostResolver()->IP();
}

Engine::HttpRequest CreateWebRequest(IServiceLocator& container, std::string serverUrl, FileToSend file,
                                     std::string folder) {
  // "//host/a" becomes "host/a". Text of nothing but slashes is erased completely, as npos removes
  // the rest, and then the default server is used.
  serverUrl.erase(0, serverUrl.find_first_not_of('/'));
  if (serverUrl.empty()) serverUrl = DefaultUploadServerUrl(container);
  const std::string address = PathHelper::CombineUri(serverUrl, "cgi-bin/upload.cgi");
  if (!Engine::Http::IsTrustworthy(address)) throw FailedOperationException(address + " is not safe to open");
  const Engine::Http::FormField fields[] = {{.Name = "file",
                                             .Value = std::move(file.Data),
                                             .FileName = std::move(file.FileName),
                                             .ContentType = "application/octet-stream"},
                                            {.Name = "folder", .Value = std::move(folder)}};
  Engine::HttpRequest request = Engine::Http::Form(address, fields);
  request.TimeoutSeconds = POST_TIMEOUT;
  // Limits the server's answer to 1 MiB, not the file that is sent.
  request.LargestSize = 1 << 20;
  return request;
}

// A timeout gets its own message, other broken calls the one from the engine. A good status is not
// enough: the text must begin with "OK", so an error page delivered with status 200 counts as a
// failure.
void CheckUpload(const Engine::HttpResult& answer) {
  if (answer.Outcome == Engine::HttpResult::End::TimedOut) throw FailedOperationException("Web request timeout!");
  if (answer.Outcome != Engine::HttpResult::End::Answered) throw FailedOperationException(answer.Error);
  if (!answer.IsOk() || !answer.Text().starts_with("OK")) throw FailedOperationException("Invalid web response!");
}

}  // namespace Qel::Quarvo
