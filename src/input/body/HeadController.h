// The head of a player's body; see IHeadController. It turns as far as a neck can. Main thread.
#pragma once

#include <optional>

#include "entities/views/IHeadController.h"

namespace Qel::Quarvo {

class HeadController final : public IHeadController {
 public:
  explicit HeadController(Engine::ObjectRef body) : _body(body) {}

  void SetCamera(Engine::ObjectRef camera) override { _camera = camera; }
  void SetProxy(Proxy proxy) override {
    _proxy = proxy;
    _told.reset();
  }
  Engine::Vec3 LookAtPosition() const override;
  void SetPosition(Engine::Vec3 position) override { _lookAt = position; }
  bool InverseMode() const override { return _inverseMode; }
  void SetInverseMode(bool value) override { _inverseMode = value; }
  void Turn() override;

 private:
  Engine::ObjectRef _body, _camera;
  Proxy _proxy;
  std::optional<Engine::Vec3> _lookAt, _told;
  bool _inverseMode = false;
};

}  // namespace Qel::Quarvo
