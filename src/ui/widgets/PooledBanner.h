// Banners and cells that are used again each time a screen opens, as long as the menu or the world lasts. While no
// screen shows them, they lie under the containers of WorldObjects. Main thread.
//
// T is the component of a banner; T::KIND is its template, which also tells the phase, T::CONTAINER where it lies.
#pragma once

#include "core/pools/Pooled.h"
#include "engine/scene/Template.h"
#include "engine/ui/RecyclingGrid.h"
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

  static void Register(IServiceLocator& container) {
    constexpr bool IS_OF_MENU = std::is_same_v<std::remove_const_t<decltype(T::KIND)>, MenuObject>;
    container.PoolManager()->Register<PooledBanner>(IS_OF_MENU ? PoolPhase::Menu : PoolPhase::Game);
  }
  static Core::Pooled<PooledBanner> Take(IServiceLocator& container, const Engine::ObjectRef& parent) {
    Core::Pooled<PooledBanner> banner = container.PoolManager()->Get<PooledBanner>();
    if (banner->_object) {
      banner->_object->SetParent(parent, false);
      banner->_object->SetActive(true);
    } else {  // the pool has none, or its object was destroyed with its screen
      banner->_object = Engine::Instantiate(*container.WorldObjects()->Get(T::KIND), parent);
      banner->_banner = banner->_object->template Find<T>();
      if (!banner->_banner) banner->_banner = banner->_object->template Add<T>();
    }
    return banner;
  }

  // Takes a banner as a cell of a grid.
  static Engine::RecyclingGrid::PooledCell TakeCell(const Engine::ObjectRef& parent) {
    Core::Pooled<PooledBanner> banner = Take(*IServiceLocator::Instance, parent);
    const Engine::ObjectRef object = banner->_object;
    return {object, std::move(banner)};
  }

  const Engine::Ref<T>& Get() const { return _banner; }

  void OnPutToPool() {
    if (!_object || !IServiceLocator::Instance || !IServiceLocator::Instance->WorldObjects()) return;
    _object->SetActive(false);
    _object->SetParent(IServiceLocator::Instance->WorldObjects()->Container(T::CONTAINER), false);
    if constexpr (requires { _banner->OnPutToPool(); }) _banner->OnPutToPool();
    if (const auto toggle = _object->template Find<Engine::Toggle>()) toggle->SetSilently(false);
  }

 private:
  Engine::ObjectRef _object;
  Engine::Ref<T> _banner;
};

}  // namespace Qel::Quarvo
