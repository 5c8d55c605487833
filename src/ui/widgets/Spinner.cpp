/*
 * Shows a turning sign while a request runs and raises Ended when it is over. Init stores the
 * request and starts two routines: Turn moves the sign, Watch checks the request once a frame and
 * offers "Retry" after the timeout. A press on "Retry" goes through Init again with a clone. Both
 * a finished request and a direct call end in Dispose, which hides the object.
 */
#include "ui/widgets/Spinner.h"

#include <cmath>

#include "engine/frame/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/RectNode.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

constexpr float STEPS = 8, STEPS_PER_SECOND = 10;  // steps in a full turn of the sign
constexpr float HEADER = 160;                      // units that stay free at the upper edge

}  // namespace

void Spinner::OnCreate() {
  const Engine::ObjectRef retry = Object().Child("Retry");
  const auto button = retry ? retry->Find<Engine::Button>() : nullptr;
  if (!button) return;
  retry->SetActive(false);
  _click = button->Clicked.Subscribe([this] {
    if (!_request) return;
    const RestRequest again = _request->Clone();
    if (again) IServiceLocator::Instance->RestApiClient()->ProcessRequest(again);
    // Without a clone the spinner goes on waiting for the old request. Either way Init hides the
    // button and starts the timeout anew.
    Init(again ? again : _request, _timeout);
  });
}

void Spinner::Init(RestRequest request, float timeout) {
  _request = std::move(request);
  _timeout = timeout;
  if (const Engine::ObjectRef button = Object().Child("Retry")) button->SetActive(false);
  // Ended is raised inside this call if the request is already done, so listeners subscribe before
  // Init.
  if (_request && _request->IsDone()) return Dispose();
  // Comes before Rotate, which starts no routine on an inactive object.
  SetState(true);
  Rotate();
  _watching.Stop();
  if (_request) _watching = StartRoutine(Watch(timeout));
}

void Spinner::SetMode(VisibilityMode mode) {
  Engine::RectNode& node = Engine::RectNode::Of(Object());
  node.SetOffsets({0, 0}, {0, mode == VisibilityMode::Fullscreen ? 0 : -HEADER});
}

void Spinner::SetState(bool shown) {
  if (Object().IsActive() != shown) Object().SetActive(shown);
}

void Spinner::Rotate() { StartRotateCor(INFINITY); }
void Spinner::Idle() { _turning.Stop(); }

void Spinner::StartRotateCor(float seconds) {
  _turning.Stop();
  if (IsActive()) _turning = StartRoutine(Turn(seconds));
}

Engine::Routine Spinner::Turn(float seconds) {
  const Engine::ObjectRef sign = Object().Child("Sign");
  for (float time = 0; sign && time < seconds; time += Engine::Time::Delta()) {
    // Jumps in steps of 45 degrees: after 0.25 s, 2.5 steps are floored to 2, which gives -90. A
    // full turn takes 0.8 s.
    sign->Pose.SetLocalEuler({0, 0, -std::floor(std::fmod(time * STEPS_PER_SECOND, STEPS)) * 360 / STEPS});
    co_await Engine::NextFrame();
  }
}

Engine::Routine Spinner::Watch(float timeout) {
  const double end = Engine::Time::Real() + double(timeout);
  while (_request && !_request->IsDone()) {
    const Engine::ObjectRef retry = Object().Child("Retry");
    // The check for an inactive button makes this happen once per timeout. The loop goes on
    // afterwards, so a late answer still ends the spinner.
    if (retry && !retry->IsActive() && Engine::Time::Real() >= end) {
      Idle();
      retry->SetActive(true);
    }
    co_await Engine::NextFrame();
  }
  Dispose();
}

void Spinner::Dispose() {
  // Emptied first, so that a second Dispose finds no request and does not raise Ended again.
  const bool hadRequest = std::exchange(_request, nullptr) != nullptr;
  const Engine::Ref<Spinner> self(this);
  SetState(false);
  // Raised last, so a handler may call Init without the spinner being hidden after it. `self` is
  // empty if hiding has destroyed the spinner.
  if (hadRequest && self) Ended.Raise();
}

}  // namespace Qel::Quarvo
