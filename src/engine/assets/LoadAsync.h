// Loading while the game goes on: `TexturePtr picture = co_await Resources::LoadAsync<Texture>(path);` Main thread.
#pragma once
#include "engine/assets/Resources.h"
#include "engine/frame/Async.h"

namespace Qel::Engine {

namespace Resources {

namespace Detail {
void LoadAsync(std::type_index type, std::string_view path, std::function<void(std::shared_ptr<void>)> done);
}

// Loads as Resources::Load does, stand-ins included. Done at once when the asset is there already, or without an
// AssetLoader.
template <class T>
Async<std::shared_ptr<T>> LoadAsync(std::string_view path) {
  AsyncSource<std::shared_ptr<T>> source;
  Detail::LoadAsync(typeid(T), path, [source](std::shared_ptr<void> asset) mutable {
    source.Finish(std::static_pointer_cast<T>(std::move(asset)));
  });
  return source.Get();
}

}  // namespace Resources
}  // namespace Qel::Engine
