/*
 * Hands out requests that can only fail: the failure is posted to the frame queue, and a Cancel()
 * that comes earlier reports an abort instead.
 */
#include "tests/support/game/NoRestApiClient.h"

#include <utility>

#include "engine/frame/Application.h"

namespace Qel::Quarvo {

namespace {

class RefusedRequest final : public IRESTApiRequest {
 public:
  explicit RefusedRequest(RestFailure failed) : _failed(std::move(failed)) {}
  void Cancel() override { Fail(IRestApiClient::AbortedErrorCode); }
  bool IsDone() const override { return _isDone; }
  void Fail(int64_t status) {
    // Marked as done before the callback runs, so that it is called once at most, even if it
    // cancels the request itself.
    if (std::exchange(_isDone, true)) return;
    if (RestFailure failed = std::exchange(_failed, {})) failed(status, {});
  }

 private:
  RestFailure _failed;
  bool _isDone = false;
};

}  // namespace

RestRequest NoRestApiClient::Refuse(RestFailure failed) {
  auto request = std::make_shared<RefusedRequest>(std::move(failed));
  // The posted function shares ownership, so the failure arrives even if the caller drops the
  // request.
  Engine::Application::Current().Frames().Post([request] { request->Fail(IRestApiClient::HttpErrorCode); });
  return request;
}

}  // namespace Qel::Quarvo
