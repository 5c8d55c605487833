// Calls to web servers. Any thread; answers come on the main thread.
//
// Off until an address is configured: every call then ends as NoConnection in the next frame, no name is looked up, no
// socket is opened and no thread runs.
//
//   Http::Send({.Url = address}, [](const HttpResult& result) {
//     if (result.IsOk()) Show(result.Text());
//   });
#pragma once
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Qel::Engine {

class Application;
struct HttpResult;

struct HttpRequest {
  using Headers = std::vector<std::pair<std::string, std::string>>;

  std::string Method = "GET", Url;  // http and https; file: names a packaged file
  Headers Head;
  std::string Body;
  float TimeoutSeconds = 15;       // for everything together, in real time
  float SilenceSeconds = 0;        // if above 0, it may take any time, but not so long without a byte
  std::filesystem::path ToFile;    // what the server sends with status 200 goes there instead of into the result
  int64_t LargestSize = 64 << 20;  // bytes of an answer, as they are unpacked; a larger one ends as TooLarge
  // Works on an answer before it is told, on the thread of the transfers: reading long texts, for example.
  std::function<void(const HttpResult&)> Prepare;
};

struct HttpResult {
  enum class End : uint8_t { Answered, NoConnection, TimedOut, Aborted, TooLarge };

  End Outcome = End::NoConnection;  // Answered with any HTTP status, also an error
  int Status = 0;
  std::vector<std::byte> Body;
  std::string Error;  // why there is no answer

  bool IsOk() const { return Outcome == End::Answered && Status == 200; }
  std::string_view Text() const { return {reinterpret_cast<const char*>(Body.data()), Body.size()}; }
};

class HttpCall {
 public:
  virtual ~HttpCall() = default;
  virtual bool IsDone() const = 0;               // from then on there is a result
  virtual void Abort() = 0;                      // drops an answer that has come but is not reported yet
  virtual const HttpResult& Result() const = 0;  // main thread, after the end
  virtual float Progress() const = 0;            // 0 to 1 of what the server sends; 0 while it does not say how much
  virtual int64_t Received() const = 0;          // bytes of the answer so far, unpacked
};

namespace Http {

// `done` runs once, in the Events step of a frame, never inside the call; not at all when the program ends before.
std::shared_ptr<HttpCall> Send(HttpRequest request, std::function<void(const HttpResult&)> done = {});

struct FormField {
  std::string Name, Value;
  std::string FileName, ContentType;  // for a field that is a file
};
HttpRequest Form(std::string url, std::span<const FormField> fields);

void SetEnabled(bool isOn);
bool IsEnabled();

std::string Escape(std::string_view text);     // for one part of a path, or a value after the question mark
bool IsWebAddress(std::string_view address);   // http or https, with a host
bool IsTrustworthy(std::string_view address);  // https, or http on this machine: secrets may go there
std::string HostOf(std::string_view address);  // in small letters, without the port; empty: no address

}  // namespace Http

// Owns the transfers of a program and their thread, which starts with the first call. Main thread.
class HttpSystem {
 public:
  explicit HttpSystem(Application& application);
  ~HttpSystem();
  HttpSystem(const HttpSystem&) = delete;

  void DropCalls();  // forgets all calls without telling anybody

  struct State;

 private:
  const std::shared_ptr<State> _state;
  Application& _application;
};

}  // namespace Qel::Engine
