/*
 * Ends a request at most once, by an answer or a failure: both endings pass through _isDone, and
 * the failure function is given up when it is used. Once cloned, a request hands its failure
 * function to the copy and forwards cancelling to it.
 */
#include "services/rest/RESTApiRequest.h"

#include <utility>

#include "core/DebugQel.h"
#include "core/ToStr.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"

namespace Qel::Quarvo {

void RESTApiRequest::Cancel() {
  if (_clone) return _clone->Cancel();
  if (_isDone || std::exchange(_isAborted, true)) return;
  if (const auto call = _call.lock()) return call->Abort();
  // There is no live call to abort, so the failure is posted instead; self keeps the request alive
  // until it runs.
  Engine::Application::Current().Frames().Post(
      [self = shared_from_this()] { self->Fail(IRestApiClient::AbortedErrorCode); });
}

RestRequest RESTApiRequest::Clone() {
  if (_clone) return _clone->Clone();
  if (_isDone || _isAborted) return nullptr;
  // The failure function moves to the copy, so the end of the aborted call reports nothing to the
  // caller.
  _clone = std::make_shared<RESTApiRequest>(Method, Path, Body, Read, std::exchange(_failed, {}));
  _isAborted = true;
  if (const auto call = _call.lock()) call->Abort();
  return _clone;
}

std::string RESTApiRequest::ToString() const {
  using Core::ToStr;
  return "request.Cached=" + ToStr(Cached()) + ", request.Request.IsDone=" + ToStr(IsDone()) +
         ", request.Request.IsAborted=" + ToStr(IsAborted()) + ", request.Request.Timeout=" + ToStr(TimeoutSeconds);
}

void RESTApiRequest::Complete(const Answer& answer) {
  if (std::exchange(_isDone, true)) return;
  try {
    answer();
    _failed = {};
  } catch (...) {
    Core::DebugQel::LogCaught("The answer to " + Uri + " could not be used", Core::DebugQel::LogCategory::RESTApi);
    // Reset first, as Fail does nothing on a finished request and the caller would not hear of the
    // error.
    _isDone = false;
    Fail(IRestApiClient::HttpErrorCode);
  }
}

void RESTApiRequest::Fail(int64_t status, const ErrorViewModel& error) {
  if (std::exchange(_isDone, true)) return;
  if (const RestFailure failed = std::exchange(_failed, {})) failed(status, error);
}

}  // namespace Qel::Quarvo
