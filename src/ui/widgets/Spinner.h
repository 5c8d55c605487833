// The turning sign for "please wait", in a banner or a screen. On an object with the children "Sign" and, for trying
// again, "Retry". Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/SceneObject.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class Spinner : public Engine::Component {
 public:
  enum class VisibilityMode { Fullscreen, WithUnblockedHeader };  // the header of the screen stays usable

  // Turns until the request has ended in any way. After `timeout` s the sign stops and offers to send the request
  // again.
  void Init(RestRequest request, float timeout);
  void SetMode(VisibilityMode mode);
  void SetState(bool shown);  // shows or hides the sign, also in a recycled cell
  void Rotate();
  void Idle();  // stands still
  void StartRotateCor(float seconds);
  void Dispose();

  Engine::Event<> Ended;  // the request of Init has ended

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Turn(float seconds);
  Engine::Routine Watch(float timeout);

  RestRequest _request;
  float _timeout = 0;
  Engine::RunRef _turning, _watching;
  Engine::Subscription _click;
};

}  // namespace Qel::Quarvo
