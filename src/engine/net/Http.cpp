/*
 * Sends web requests through libcurl on one transfer thread and tells the callers on the main
 * thread. Http::Send hands a call to HttpSystem::State, whose thread begins it, runs it to its
 * end, closes its handle and file and posts it to the frame loop, where Tell calls back. Calls
 * that need no network, such as packaged files, come back the same way. Lock guards the fresh
 * calls; the answer belongs to the transfer thread until the post. DropCalls ends the thread and
 * silences whoever has not been told yet.
 */
#include "engine/net/Http.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include <algorithm>
#include <atomic>
#include <cctype>
#include <condition_variable>
#include <fstream>
#include <mutex>
#include <new>
#include <stdexcept>
#include <thread>

#include "engine/base/Delegate.h"
#include "engine/base/Words.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine {

namespace {

// A long, since easy_setopt takes its value through variable arguments and reads a long for this
// option.
constexpr long MAX_REDIRECTS = 5;
constexpr int IDLE_MS = 1000;  // how long the transfer thread sleeps when nobody wakes it

// The library is loaded with the first call. That takes 10 ms, which a game without a service has no use for.
class Curl {
 public:
  static const Curl& Get() {
    static const Curl library;
    return library;
  }
  // Without the library the pointers below are null, so this must be asked before one of them is
  // called, as Send does.
  bool IsThere() const { return _library != nullptr; }

 private:
  template <class F>
  F Find(const char* name) const {
    return _library ? reinterpret_cast<F>(dlsym(_library, name)) : nullptr;
  }
  // Must stay above the pointers: members are initialized in the order of their declaration, and
  // Find reads this one.
  void* const _library = dlopen("libcurl.so.4", RTLD_NOW);

 public:
#define QEL_CURL(name) const decltype(&::curl_##name) name = Find<decltype(&::curl_##name)>("curl_" #name)
  QEL_CURL(easy_cleanup);
  QEL_CURL(easy_getinfo);
  QEL_CURL(easy_init);
  QEL_CURL(easy_setopt);
  QEL_CURL(easy_strerror);
  QEL_CURL(global_cleanup);
  QEL_CURL(global_init);
  QEL_CURL(multi_add_handle);
  QEL_CURL(multi_cleanup);
  QEL_CURL(multi_info_read);
  QEL_CURL(multi_init);
  QEL_CURL(multi_perform);
  QEL_CURL(multi_poll);
  QEL_CURL(multi_remove_handle);
  QEL_CURL(multi_wakeup);
  QEL_CURL(slist_append);
  QEL_CURL(slist_free_all);
#undef QEL_CURL
};

std::atomic<bool> isEnabled{false};
std::atomic<int> drops{0};  // how often DropCalls() was called

class Call final : public HttpCall {
 public:
  Call(HttpRequest request, std::function<void(const HttpResult&)> done)
      : Request(std::move(request)), _done(std::move(done)) {}

  bool IsDone() const override { return _isDone.load(std::memory_order_acquire); }
  void Abort() override;
  // Throws before the call is done, because the transfer thread may still be writing the answer.
  const HttpResult& Result() const override {
    if (!IsDone()) throw std::logic_error("The result of an unfinished call was read");
    return Answer;
  }
  float Progress() const override { return Share.load(std::memory_order_relaxed); }
  int64_t Received() const override { return Got.load(std::memory_order_relaxed); }

  bool IsAborted() const { return _isAborted.load(std::memory_order_acquire); }
  // An abort wins even over an answer that has arrived in full. The call counts as done before the
  // callback runs, so that this may read Result(). The callback is moved out first and destroyed
  // after its turn: one that holds its own call would otherwise keep both alive.
  void Tell() {  // main thread
    if (IsAborted()) {
      Answer = {.Outcome = HttpResult::End::Aborted, .Error = "aborted"};
      std::error_code ignored;
      // Only a file that this call has put there goes; an older one of that name stays if the
      // transfer never got so far.
      if (!Request.ToFile.empty() && _hasFile) std::filesystem::remove(Request.ToFile, ignored);
    }
    _isDone.store(true, std::memory_order_release);
    if (const auto done = std::exchange(_done, {})) done(Answer);
  }

  // The transfer thread has the fields below until the caller is told.
  const HttpRequest Request;
  HttpResult Answer;
  std::atomic<int64_t> Got{0};  // bytes of the answer, unpacked
  std::atomic<float> Share{0};
  std::ofstream File;
  std::filesystem::path Unfinished;  // beside the wanted file
  curl_slist* Head = nullptr;
  CURL* Handle = nullptr;

  // Renames the finished file to its wanted name, so that nobody finds half a file there. It
  // closes first, since the last bytes may fail only then. A 404 keeps its answer and just loses
  // the unfinished file; a 200 whose file cannot be written or renamed becomes a failure.
  void KeepFile() {
    if (Unfinished.empty()) return;
    File.close();
    std::error_code error;
    const bool isSent = Answer.Outcome == HttpResult::End::Answered && Answer.Status == 200 && !IsAborted();
    _hasFile = isSent && File;
    if (_hasFile) std::filesystem::rename(Unfinished, Request.ToFile, error);
    if (_hasFile &= !error) return;
    if (isSent) Answer = {.Outcome = HttpResult::End::NoConnection, .Error = "the file could not be written"};
    std::filesystem::remove(Unfinished, error);
  }

 private:
  std::function<void(const HttpResult&)> _done;
  std::atomic<bool> _isDone{false}, _isAborted{false};
  bool _hasFile = false;
};

using CallPtr = std::shared_ptr<Call>;

// Hands a call to the main thread, which then has the last hold on it, and on what its callbacks hold.
void Post(CallPtr call) {
  if (!Application::Exists()) return;
  // The number of drops is noted now and compared when the frame loop comes to it: posted at 3, a
  // call stays silent if DropCalls has made it 4 meanwhile.
  Application::Current().Frames().Post([call = std::move(call), known = drops.load()] {
    if (known == drops) call->Tell();
  });
}

size_t TakeBody(char* data, size_t size, size_t count, void* target) {
  Call& call = *static_cast<Call*>(target);
  const size_t length = size * count;
  call.Got += int64_t(length);
  // Exactly LargestSize bytes still pass. Got stays above the limit afterwards, by which SetResult
  // knows why the transfer has failed.
  if (call.Got > call.Request.LargestSize) return CURL_WRITEFUNC_ERROR;
  long status = 0;
  Curl::Get().easy_getinfo(call.Handle, CURLINFO_RESPONSE_CODE, &status);
  // Only the body of a 200 goes to the file; what a server says to an error lands in Answer.Body.
  if (status == 200 && call.File.is_open()) {
    call.File.write(data, std::streamsize(length));
    return call.File ? length : 0;
  }
  const auto* bytes = reinterpret_cast<const std::byte*>(data);
  // No exception may pass through libcurl, which is C code; the error value ends the transfer
  // instead.
  try {
    call.Answer.Body.insert(call.Answer.Body.end(), bytes, bytes + length);
  } catch (const std::bad_alloc&) {
    return CURL_WRITEFUNC_ERROR;
  }
  return length;
}

int TakeProgress(void* target, curl_off_t wanted, curl_off_t got, curl_off_t, curl_off_t) {
  Call& call = *static_cast<Call*>(target);
  // While the length is unknown, `wanted` is 0 and the share stays as it was.
  if (wanted > 0) call.Share.store(float(got) / float(wanted), std::memory_order_relaxed);
  // Anything but 0 makes libcurl break off the transfer.
  return call.IsAborted() ? 1 : 0;
}

bool IsHere(const std::string& host) { return host == "localhost" || host == "127.0.0.1" || host == "[::1]"; }

}  // namespace

// --- The transfers and their thread

struct HttpSystem::State {
  std::mutex Lock;
  std::vector<CallPtr> Fresh;    // not yet seen by the thread
  std::vector<CallPtr> Running;  // used by the transfer thread alone
  std::atomic<int> Open{0};
  bool IsEnding = false;
  CURLM* Multi = nullptr;
  std::thread Thread;

  void Add(const CallPtr& call) {
    std::lock_guard guard(Lock);
    if (IsEnding) return;
    ++Open;
    Fresh.push_back(call);
    // The first call starts the thread, as does the first after a Stop. Multi must exist before
    // that, because Run uses it without the lock.
    if (!Thread.joinable()) {
      Curl::Get().global_init(CURL_GLOBAL_DEFAULT);
      Multi = Curl::Get().multi_init();
      Thread = std::thread([this] { Run(); });
    }
    Curl::Get().multi_wakeup(Multi);
  }
  void Wake() {
    std::lock_guard guard(Lock);
    if (Multi) Curl::Get().multi_wakeup(Multi);
  }

  void Stop() {
    {
      std::lock_guard guard(Lock);
      if (!Thread.joinable()) return;
      IsEnding = true;
      Curl::Get().multi_wakeup(Multi);
    }
    // Joined without the lock, which Run needs to see IsEnding; holding it here would block both
    // for ever.
    Thread.join();
    std::vector<CallPtr> dropped[2];  // destroyed after the lock is released: what callbacks hold may call us
    // Declared after `dropped`, so that it is destroyed before it and the lock is free by then.
    std::lock_guard guard(Lock);
    Curl::Get().multi_cleanup(std::exchange(Multi, nullptr));
    Curl::Get().global_cleanup();
    Fresh.swap(dropped[0]);
    Running.swap(dropped[1]);
    Thread = {};
    Open = 0;
    IsEnding = false;
  }

  void Run() {
    for (;;) {
      std::vector<CallPtr> fresh;
      {
        std::lock_guard guard(Lock);
        if (IsEnding) break;
        fresh.swap(Fresh);
      }
      for (CallPtr& call : fresh) {
        Begin(*call);
        Running.push_back(std::move(call));
      }
      int count = 0;
      Curl::Get().multi_perform(Multi, &count);
      // A message does not outlive the removal of its handle, so its result is read before Finish
      // closes the call.
      for (int left = 0; const CURLMsg* message = Curl::Get().multi_info_read(Multi, &left);) {
        if (message->msg != CURLMSG_DONE) continue;
        const auto found =
            std::ranges::find_if(Running, [&](const CallPtr& each) { return each->Handle == message->easy_handle; });
        SetResult(**found, message->data.result);
        CallPtr call = std::move(*found);
        Running.erase(found);
        Finish(std::move(call));
      }
      // Picks up aborted calls for which libcurl has not reported an end. Their outcome is left to
      // Tell.
      const auto aborted = std::ranges::partition(Running, [](const CallPtr& call) { return !call->IsAborted(); });
      std::vector<CallPtr> gone(std::move_iterator(aborted.begin()), std::move_iterator(aborted.end()));
      Running.erase(aborted.begin(), aborted.end());
      for (CallPtr& call : gone) Finish(std::move(call));
      // Ends early when a socket is ready or somebody wakes it. A wakeup that comes before the
      // poll is kept, so a call added since the list was swapped does not wait a second.
      Curl::Get().multi_poll(Multi, nullptr, 0, IDLE_MS, nullptr);
    }
    for (const CallPtr& call : Running) Close(*call);
  }

  void Begin(Call& call) {
    const HttpRequest& request = call.Request;
    CURL* handle = call.Handle = Curl::Get().easy_init();
    auto set = [handle](CURLoption option, auto value) { Curl::Get().easy_setopt(handle, option, value); };
    // A request that began with https must not be redirected to plain http.
    const bool isSafe = request.Url.starts_with("https:");
    set(CURLOPT_URL, request.Url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, isSafe ? "https" : "http,https");
    set(CURLOPT_NOSIGNAL, 1L);
    // With SilenceSeconds a transfer may last as long as it likes while bytes arrive; otherwise
    // TimeoutSeconds limits the whole of it. At least 1 is set, since 0 would switch a limit off
    // or back to its default: 0.4 s of silence gives 400 ms for connecting and 1 s for the
    // transfer.
    if (request.SilenceSeconds > 0) {
      set(CURLOPT_CONNECTTIMEOUT_MS, std::max(1L, long(request.SilenceSeconds * 1000)));
      set(CURLOPT_LOW_SPEED_LIMIT, 1L);
      set(CURLOPT_LOW_SPEED_TIME, std::max(1L, long(request.SilenceSeconds)));
    } else {
      set(CURLOPT_TIMEOUT_MS, std::max(1L, long(request.TimeoutSeconds * 1000)));
    }
    set(CURLOPT_ACCEPT_ENCODING, "");
#if LIBCURL_VERSION_NUM >= 0x075700
    set(CURLOPT_QUICK_EXIT, 1L);  // nobody waits for a name server that is silent: neither other calls nor the end
#endif
    if (IsHere(Http::HostOf(request.Url))) set(CURLOPT_PROXY, "");
    if (request.Method == "GET") {
      set(CURLOPT_FOLLOWLOCATION, 1L);  // only GET follows: data that is sent along goes to no other address
      set(CURLOPT_MAXREDIRS, MAX_REDIRECTS);
    } else {
      set(CURLOPT_POST, 1L);
      set(CURLOPT_FRESH_CONNECT, 1L);  // on one used before, an unanswered call is sent again: a purchase is paid twice
      // Other methods send their body as POST does, and only the word in the request changes.
      // libcurl does not copy the body: it points into Request, which must live until Close.
      if (request.Method != "POST") set(CURLOPT_CUSTOMREQUEST, request.Method.c_str());
      set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.Body.size()));
      set(CURLOPT_POSTFIELDS, request.Body.data());
      // A head without a value removes it: libcurl then does not wait for the server's consent
      // before it sends a larger body.
      call.Head = Curl::Get().slist_append(call.Head, "Expect:");
    }
    // libcurl sends a head without a value only if it ends in a semicolon; with a colon it would
    // leave it out.
    for (const auto& [name, value] : request.Head)
      call.Head = Curl::Get().slist_append(call.Head, (name + (value.empty() ? ";" : ": " + value)).c_str());
    if (call.Head) set(CURLOPT_HTTPHEADER, call.Head);
    if (!request.ToFile.empty()) {
      call.Unfinished = Files::UnfinishedPath(request.ToFile);
      call.File.open(call.Unfinished, std::ios::binary | std::ios::trunc);
    }
    set(CURLOPT_WRITEFUNCTION, TakeBody);
    set(CURLOPT_WRITEDATA, &call);
    set(CURLOPT_XFERINFOFUNCTION, TakeProgress);
    set(CURLOPT_XFERINFODATA, &call);
    set(CURLOPT_NOPROGRESS, 0L);
    Curl::Get().multi_add_handle(Multi, handle);
  }

  // Any status counts as answered, also 404 or 500. A failure replaces the whole answer, and with
  // it the part of the body that has come.
  static void SetResult(Call& call, CURLcode code) {
    if (code == CURLE_OK) {
      long status = 0;
      Curl::Get().easy_getinfo(call.Handle, CURLINFO_RESPONSE_CODE, &status);
      call.Answer.Outcome = HttpResult::End::Answered;
      call.Answer.Status = int(status);
      return;
    }
    using End = HttpResult::End;
    if (call.Got > call.Request.LargestSize)
      call.Answer = {.Outcome = End::TooLarge, .Error = "the answer is too large"};
    else
      call.Answer = {.Outcome = code == CURLE_OPERATION_TIMEDOUT ? End::TimedOut : End::NoConnection,
                     .Error = Curl::Get().easy_strerror(code)};
  }

  // The handle goes before the list of heads, which it still points to, and before the file, into
  // which it writes.
  void Close(Call& call) {
    Curl::Get().multi_remove_handle(Multi, call.Handle);
    Curl::Get().easy_cleanup(std::exchange(call.Handle, nullptr));
    Curl::Get().slist_free_all(std::exchange(call.Head, nullptr));
    call.KeepFile();
  }
  void Finish(CallPtr call) {
    Close(*call);
    try {
      const bool isAnswer = call->Answer.Outcome == HttpResult::End::Answered;
      // Runs on the transfer thread, so that slow work on an answer does not hold up a frame; it
      // must not touch what belongs to the main thread.
      if (call->Request.Prepare && isAnswer) call->Request.Prepare(call->Answer);
    } catch (const std::exception& fault) {
      call->Answer = {.Outcome = HttpResult::End::NoConnection, .Error = fault.what()};
    }
    // Posted before Open falls, so that the busy test does not report rest while a callback is not
    // yet in the queue.
    Post(std::move(call));
    --Open;
  }

  // Only ever sets the flag, so that what other tests have found stays.
  void IsPending(bool& isPending) { isPending = isPending || Open > 0; }
};

namespace {

std::weak_ptr<HttpSystem::State> current;  // the HTTP system of the running program

}  // namespace

void Call::Abort() {
  // Only the first abort of an unfinished call does anything. The callback still comes, through
  // Tell; waking the thread spares it the rest of its sleep.
  if (IsDone() || _isAborted.exchange(true, std::memory_order_acq_rel)) return;
  if (const auto system = current.lock()) system->Wake();
}

HttpSystem::HttpSystem(Application& application) : _state(std::make_shared<State>()), _application(application) {
  current = _state;
  _application.Frames().AddBusyTest(Delegate<bool&>::Bind<&State::IsPending>(_state.get()));
  _application.AddCleanup(Application::Cleanup::Calls, Delegate<>::Bind<&HttpSystem::DropCalls>(this));
}
HttpSystem::~HttpSystem() {
  _application.RemoveCleanup(Application::Cleanup::Calls, Delegate<>::Bind<&HttpSystem::DropCalls>(this));
  // The test holds a bare pointer to the state, so it must go before the state does.
  _application.Frames().RemoveBusyTest(Delegate<bool&>::Bind<&State::IsPending>(_state.get()));
  DropCalls();
  Http::SetEnabled(false);
  current.reset();
}

void HttpSystem::DropCalls() {
  _state->Stop();
  // Counted after the thread has ended: whatever it has posted carries an older number.
  ++drops;
}

// --- What callers use

namespace Http {

namespace {

constexpr std::string_view PACKAGED = "file:";

// Reads at once, on the thread of the caller. A missing file gives 404, as does a name with a
// \"..\" part; one that cannot be copied to ToFile gives 500.
void ReadPackaged(Call& call) {
  const std::filesystem::path name(call.Request.Url.substr(PACKAGED.size()));
  const bool isInside = std::ranges::none_of(name, [](const auto& part) { return part == ".."; });
  // Without relative_path a name that begins with a slash would replace the assets folder instead
  // of being looked up in it.
  const auto file = isInside ? Files::Read(Paths::Assets() / name.relative_path()) : std::nullopt;
  call.Answer = {.Outcome = HttpResult::End::Answered, .Status = file ? 200 : 404};
  if (file && call.Request.ToFile.empty()) call.Answer.Body = *file;
  if (file && !call.Request.ToFile.empty() && !Files::Write(call.Request.ToFile, *file)) call.Answer.Status = 500;
}

}  // namespace

std::shared_ptr<HttpCall> Send(HttpRequest request, std::function<void(const HttpResult&)> done) {
  const auto call = std::make_shared<Call>(std::move(request), std::move(done));
  const auto system = current.lock();
  // Comes before the test for the network, so packaged files can be read while that is switched
  // off.
  if (call->Request.Url.starts_with(PACKAGED)) {
    ReadPackaged(*call);
    Post(call);
  } else if (!IsEnabled() || !system || !IsWebAddress(call->Request.Url)) {
    call->Answer.Error = IsEnabled() && system ? "this is no web address" : "the network is not used";
    Post(call);
  } else if (!Curl::Get().IsThere()) {
    call->Answer.Error = "libcurl is not installed";
    Post(call);
  } else {
    system->Add(call);
  }
  return call;
}

HttpRequest Form(std::string url, std::span<const FormField> fields) {
  std::string border = "----------------quarvo";  // must not occur in what is sent
  // Grows by one letter until no value contains it; this ends, as the values are finite.
  while (std::ranges::any_of(fields, [&](const FormField& f) { return f.Value.find(border) != std::string::npos; }))
    border += "x";
  // A quote or line break would end the name early, so a\"b becomes \"a%22b\" and line breaks are
  // left out.
  auto quoted = [](const std::string& text) {
    std::string safe;
    for (char c : text)
      if (c == '"')
        safe += "%22";
      else if (c != '\r' && c != '\n')
        safe += c;
    return "\"" + safe + "\"";
  };
  HttpRequest request{.Method = "POST", .Url = std::move(url)};
  request.Head = {{"Content-Type", "multipart/form-data; boundary=" + border}};
  for (const FormField& field : fields) {
    request.Body += "--" + border + "\r\nContent-Disposition: form-data; name=" + quoted(field.Name);
    if (!field.FileName.empty()) request.Body += "; filename=" + quoted(field.FileName);
    if (!field.ContentType.empty()) request.Body += "\r\nContent-Type: " + field.ContentType;
    request.Body += "\r\n\r\n" + field.Value + "\r\n";
  }
  request.Body += "--" + border + "--\r\n";
  return request;
}

// Only Send asks for this: calls that already run go on.
void SetEnabled(bool isOn) { isEnabled = isOn; }
bool IsEnabled() { return isEnabled; }

// Works byte by byte, so é in UTF-8 becomes %C3%A9 and a space %20. A slash is escaped, too: use
// it for parts of an address, not for a whole one.
std::string Escape(std::string_view text) {
  constexpr char DIGITS[] = "0123456789ABCDEF";
  std::string safe;
  for (unsigned char c : text)
    if (c < 0x80 && (std::isalnum(c) || std::string_view("-._~").find(char(c)) != std::string_view::npos))
      safe += char(c);
    else
      (((safe += '%') += DIGITS[c >> 4]) += DIGITS[c & 15]);
  return safe;
}

// The path is cut off first, so that an @ in it is not taken for the end of a user name:
// me@Host:80/x@y becomes me@Host:80, then Host:80, then host. An IPv6 host keeps its brackets, as
// IsHere expects; if the closing one is missing, the result is empty.
std::string HostOf(std::string_view address) {
  const size_t scheme = address.find("://");
  if (scheme == std::string_view::npos) return {};
  std::string_view rest = address.substr(scheme + 3);
  rest = rest.substr(0, rest.find_first_of("/?#\\"));
  if (const size_t user = rest.rfind('@'); user != std::string_view::npos) rest.remove_prefix(user + 1);
  rest = rest.substr(0, rest.starts_with('[') ? rest.find(']') + 1 : rest.find(':'));
  return ToLower(rest);
}

// The scheme must be in lower case. Spaces and control characters are refused wherever they stand.
bool IsWebAddress(std::string_view address) {
  const bool hasScheme = address.starts_with("https://") || address.starts_with("http://");
  return hasScheme && !HostOf(address).empty() &&
         std::ranges::none_of(address, [](unsigned char c) { return c <= ' ' || c == 0x7f; });
}

// Plain http passes only for this device itself.
bool IsTrustworthy(std::string_view address) {
  return IsWebAddress(address) && (address.starts_with("https://") || IsHere(HostOf(address)));
}

}  // namespace Http

}  // namespace Qel::Engine
