// One call to the online service, which its caller can cancel. Main thread, except Read.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "shell/ports/IRestApiClient.h"

namespace Qel::Engine {
class HttpCall;
}

namespace Qel::Quarvo {

class RESTApiRequest final : public IRESTApiRequest, public std::enable_shared_from_this<RESTApiRequest> {
 public:
  using Answer = std::function<void()>;

  // Reads the text of an answer and returns a function that handles it on the main thread. Runs on the thread of the
  // transfers; throws when the text is invalid.
  using Reader = std::function<Answer(int64_t status, std::string_view text)>;

  RESTApiRequest(std::string method, std::string path, std::string body, Reader read, RestFailure failed)
      : Method(std::move(method)),
        Path(std::move(path)),
        Body(std::move(body)),
        Read(std::move(read)),
        _failed(std::move(failed)) {}

  const std::string Method, Path, Body;
  const Reader Read;

  void Cancel() override;
  bool IsDone() const override { return _clone ? _clone->IsDone() : _isDone; }
  RestRequest Clone() override;
  bool IsAborted() const { return _isAborted; }
  std::string ToString() const;  // how far it is, for the log

  void UpdateToken(const std::string& bearerToken) {  // an empty one changes nothing
    if (!bearerToken.empty()) Token = bearerToken;
  }
  void SetCall(const std::shared_ptr<Engine::HttpCall>& call) { _call = call; }  // when the call has been sent
  void Complete(const Answer& answer);
  void Fail(int64_t status, const ErrorViewModel& error = {});

  std::string Uri, Token;     // address and token of the last attempt
  float TimeoutSeconds = -1;  // of the last attempt

  // True after one new login for this request: a second refusal goes to the caller.
  bool HasLoggedIn = false;

 private:
  RestFailure _failed;
  std::weak_ptr<Engine::HttpCall> _call;  // the call keeps this request alive
  RestRequest _clone;                     // the repeated request, which takes the place of this one
  bool _isDone = false, _isAborted = false;
};
using RESTApiRequestPtr = std::shared_ptr<RESTApiRequest>;

}  // namespace Qel::Quarvo
