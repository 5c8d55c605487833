// Banners of the menu that are used again each time their screen opens. While no screen shows them, they lie under the
// containers of WorldObjects. Main thread.
//
// T is the component of a banner on a Toggle; T::KIND is its template, T::CONTAINER where it lies.
#pragma once

#include "core/pools/Pooled.h"
#include "engine/scene/Template.h"
#include "engine/ui/Toggle.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/pools/IPoolManager.h"

namespace Qel::Quarvo {

template <class T>
class PooledBanner {
 public:
  ~PooledBanner() {
    if (_object) Engine::Destroy(_object);
  }

  static void Register(IServiceLocator& container) { container.PoolManager()->Register<PooledBanner>(PoolPhase::Menu); }
  static Core::Pooled<PooledBanner> Take(IServiceLocator& container, const Engine::ObjectRef& parent) {
    Core::Pooled<PooledBanner> banner = container.PoolManager()->Get<PooledBanner>();
    if (banner->_object) {
      banner->_object->SetParent(parent, false);
      banner->_object->SetActive(true);
    } else {  // new, or gone with the screen that had it
      banner->_object = Engine::Instantiate(*container.WorldObjects()->Get(T::KIND), parent);
      banner->_banner = banner->_object->template Add<T>();
    }
    return banner;
  }

  const Engine::Ref<T>& Get() const { return _banner; }

  void OnPutToPool() {
    if (!_object || !IServiceLocator::Instance || !IServiceLocator::Instance->WorldObjects()) return;
    _object->SetActive(false);
    _object->SetParent(IServiceLocator::Instance->WorldObjects()->Container(T::CONTAINER), false);
    _object->template Find<Engine::Toggle>()->SetSilently(false);
  }

 private:
  Engine::ObjectRef _object;
  Engine::Ref<T> _banner;
};

}  // namespace Qel::Quarvo
