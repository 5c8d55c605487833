// Turns the head of a body to what it looks at. Hangs on the joint of the neck. Main thread.
#pragma once

#include "engine/base/Delegate.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"
#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

class IHeadController : public Engine::Component {
 public:
  using Proxy = Engine::Delegate<Engine::Vec3>;  // gets the point at which the head looks, at first and when it changes

  virtual void SetCamera(Engine::ObjectRef camera) = 0;  // along which it looks; none: to the point that was set
  virtual void SetProxy(Proxy proxy) = 0;
  virtual Engine::Vec3 LookAtPosition() const = 0;  // in the world
  virtual void SetPosition(Engine::Vec3 position) = 0;
  virtual bool InverseMode() const = 0;
  virtual void SetInverseMode(bool value) = 0;  // the camera faces the body: it looks the other way
  virtual void Turn() = 0;                      // every frame, once body and camera stand
};

}  // namespace Qel::Quarvo
