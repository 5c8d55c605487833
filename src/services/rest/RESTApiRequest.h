// One call to the online service, and the caller's hold on it. Main thread, except Read.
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

  // Makes of the text of an answer what is to be done with it. On the thread of the transfers; throws when the text has
  // no sense.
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

  void SetCall(const std::shared_ptr<Engine::HttpCall>& call) { _call = call; }  // it is on its way
  void Complete(const Answer& answer);
  void Fail(int64_t status, const ErrorViewModel& error = {});

  std::string Uri, Token;  // with which it was sent last

  // Sent after a login that was made for it: a second refusal is the caller's.
  bool HasLoggedIn = false;

 private:
  RestFailure _failed;
  std::weak_ptr<Engine::HttpCall> _call;  // which holds this request
  RestRequest _clone;  // goes on in its place
  bool _isDone = false, _isAborted = false;
};
using RESTApiRequestPtr = std::shared_ptr<RESTApiRequest>;

}  // namespace Qel::Quarvo
