// Sets what a body's clips depend on; does nothing while the body has no animator. Main thread.
#pragma once

#include <functional>

#include "engine/anim/Animator.h"

namespace Qel::Quarvo {

class AnimatorUser {
 public:
  using Getter = std::function<Engine::Ref<Engine::Animator>()>;

  void Init(Getter getter) { _getter = std::move(getter); }
  void Dispose() { _getter = {}; }

  void SetBool(Engine::ParamId param, bool value) const {
    if (const auto animator = Get()) animator->SetBool(param, value);
  }
  void SetFloat(Engine::ParamId param, float value) const {
    if (const auto animator = Get()) animator->SetFloat(param, value);
  }
  void SetTrigger(Engine::ParamId param) const {
    if (const auto animator = Get()) animator->SetTrigger(param);
  }
  Engine::Ref<Engine::Animator> Get() const { return _getter ? _getter() : Engine::Ref<Engine::Animator>(); }

 private:
  Getter _getter;
};

}  // namespace Qel::Quarvo
