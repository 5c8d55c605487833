#include "content/transfer/FolderUpload.h"

#include "content/shared/SharedContent.h"
#include "content/transfer/OnWorker.h"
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

namespace Qel::Quarvo {

using Path = std::filesystem::path;

namespace {

constexpr float POST_TIMEOUT = 30, ANSWER_TIMEOUT = 30;  // s of real time

}  // namespace

struct FolderUploads::UploadState {
  FolderUpload What;
  std::string Id, FolderName, ServerUrl, IconDigest;
  UploadSharedWorldPhase Phase = UploadSharedWorldPhase::Initial;
  bool IsDropped = false;
  int64_t Size = 0;  // bytes of the pack
  int SentFilesCount = 0;
  RestRequest Request;
  std::shared_ptr<Engine::HttpCall> Post;

  std::string ToString() const {  // for logs
    return "Id=" + Id + ", Phase=" + KitloCore::ToString(Phase) + ", Size=" + std::to_string(Size) +
           ", SentFilesCount=" + std::to_string(SentFilesCount) + ", FolderName=" + FolderName +
           ", ServerUrl=" + ServerUrl + ", IconDigest=" + IconDigest;
  }
};

std::string FolderUploads::UploadId() const { return _state ? _state->Id : ""; }

FolderUploads::~FolderUploads() {
  Abandon({.RiseErrorEvent = true, .PreventShowMessage = true, .SkipAnalytics = true});
}

void FolderUploads::RaiseCallback(UploadState& state, bool success, bool preventShowMessage) const {
  if (state.What.Callback) state.What.Callback(state.Phase, success, preventShowMessage, state.Id);
}

void FolderUploads::Start(FolderUpload upload) {
  Abandon({.RiseErrorEvent = true, .PreventShowMessage = true});
  const auto state = _state = std::make_shared<UploadState>();
  state->What = std::move(upload);
  if (state->What.UseLoadingScreen)
    _container.LoadingScreen()->OpenBlocker(
        _container.LocalizationController()->GetDescription(UIElement::PackingFiles));
  Engine::Application::Current().Routines().StartNextFrame(Run(state), _life.Ref());
}

void FolderUploads::Abandon(AbandonSendingData how) {
  const StatePtr state = _state;
  if (!state) return;
  End(*state);
  if (state->Request) state->Request->Cancel();
  if (state->Post) state->Post->Abort();
  if (how.Canceled || how.RiseErrorEvent) RaiseCallback(*state, false, how.PreventShowMessage);
}

void FolderUploads::End(UploadState& state) {
  state.IsDropped = true;
  _state = nullptr;
  using enum LoadingScreenType;
  if (state.What.UseLoadingScreen && _container.LoadingScreen())
    _container.LoadingScreen()->DropSteps({Blocker, SendFile});
}

Engine::Routine FolderUploads::Run(StatePtr state) {
  std::string fault;
  try {
    const Engine::Routine sent = PackAndStartSending(state);
    co_await sent;
  } catch (const std::exception& error) {
    fault = error.what();
  }
  if (state->What.CleanUp) Core::ThreadProcessor::Instance().AddTask(state->What.CleanUp, Core::Priority::Medium);
  if (state->IsDropped) co_return;
  if (!fault.empty()) {
    Core::DebugQel::LogWarning("Nothing was uploaded: " + fault + " (" + state->ToString() + ")");
    Abandon({.RiseErrorEvent = true});
    co_return;
  }
  End(*state);
  RaiseCallback(*state, true, false);
}

Engine::Routine FolderUploads::PackAndStartSending(StatePtr state) {
  const Engine::Async<bool> packed = RunOnWorker([state] { state->Size = state->What.Pack(); }, Core::Priority::Medium);
  co_await packed;
  if (state->IsDropped) co_return;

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
  ILoadingScreen* screen = state->What.UseLoadingScreen ? _container.LoadingScreen() : nullptr;
  const ILocalizationController& texts = *_container.LocalizationController();
  if (screen) {
    screen->SetCancelHandler(state->What.StopUploading, [this] {
      Abandon({.PreventShowMessage = true, .Canceled = true});
      return true;
    });
    screen->Open({.ScreenType = LoadingScreenType::SendFile,
                  .Count = int(files.size()) + 1,
                  .Text = texts.GetDescription(UIElement::SendingName),
                  .ShowHint = HintType::Any,
                  .CancelStrategy = state->What.StopUploading,
                  .RemoveBlocker = true});
  }
  RaiseCallback(*state, true, false);

  for (const Path& file : files) {
    if (state->IsDropped) co_return;
    const bool isPicture = state->What.IsScreenshot(file);
    if (screen)
      screen->Advance(LoadingScreenType::SendFile,
                      texts.GetDescription(isPicture ? UIElement::SendingScreenshot : UIElement::SendingFile));
    state->Phase = isPicture ? UploadSharedWorldPhase::UploadingScreenshot : UploadSharedWorldPhase::UploadingWorld;
    const Engine::Routine posted = SendFileRoutine(state, file);
    co_await posted;
    if (state->IsDropped) co_return;
    RaiseCallback(*state, true, false);
  }

  if (state->IsDropped) co_return;
  if (screen) screen->Advance(LoadingScreenType::SendFile, texts.GetDescription(UIElement::SendingFinalMessage));
  const Engine::Routine closed = SendFinalMessage(state);
  co_await closed;
}

Engine::Routine FolderUploads::SendFinalMessage(StatePtr state) {
  state->Phase = UploadSharedWorldPhase::Final;
  const auto isDone = std::make_shared<std::optional<bool>>();
  state->Request = state->What.Complete(state->Id, state->IconDigest, [isDone](bool success) { *isDone = success; });
  const double asked = Engine::Time::Real();
  while (!*isDone) {
    if (Engine::Time::Real() - asked > ANSWER_TIMEOUT) throw FailedOperationException("the service is silent");
    co_await Engine::NextFrame();
  }
  if (!state->IsDropped && !**isDone) throw FailedOperationException("the service does not take it");
}

std::string UploadAddress(IServiceLocator& container, const std::string& serverUrl) {
  INetRoot& net = *container.NetRoot();
  std::string server = serverUrl.empty() ? net.Settings().ContentServer : serverUrl;
  if (server.empty() && net.HostResolver()) server = net.HostResolver()->IP();
  return PathHelper::CombineUri(server, "cgi-bin/upload.cgi");
}

Engine::HttpRequest MakeUpload(const std::string& address, std::string content, std::string fileName,
                               std::string folder) {
  if (!Engine::Http::IsTrustworthy(address)) throw FailedOperationException(address + " is not safe to open");
  const Engine::Http::FormField fields[] = {{.Name = "file",
                                             .Value = std::move(content),
                                             .FileName = std::move(fileName),
                                             .ContentType = "application/octet-stream"},
                                            {.Name = "folder", .Value = std::move(folder)}};
  Engine::HttpRequest request = Engine::Http::Form(address, fields);
  request.TimeoutSeconds = POST_TIMEOUT;
  request.LargestSize = 1 << 20;
  return request;
}

void CheckUpload(const Engine::HttpResult& answer) {
  if (answer.Outcome == Engine::HttpResult::End::TimedOut) throw FailedOperationException("Web request timeout!");
  if (answer.Outcome != Engine::HttpResult::End::Answered) throw FailedOperationException(answer.Error);
  if (!answer.IsOk() || !answer.Text().starts_with("OK")) throw FailedOperationException("Invalid web response!");
}

Engine::Routine FolderUploads::SendFileRoutine(StatePtr state, Path file) {
  ++state->SentFilesCount;
  std::optional<std::string> content = Engine::Files::ReadText(file);
  if (!content) throw FailedOperationException(file.string() + " cannot be read");
  if (state->Phase == UploadSharedWorldPhase::UploadingScreenshot)
    state->IconDigest = KitloCore::EncryptionLib::GetDigestAsString(*content);
  state->Post = Engine::Http::Send(MakeUpload(UploadAddress(_container, state->ServerUrl), std::move(*content),
                                              file.filename().string(), state->FolderName));
  while (!state->Post->IsDone()) co_await Engine::NextFrame();
  if (!state->IsDropped) CheckUpload(state->Post->Result());
}

}  // namespace Qel::Quarvo
