// Values made on first read. One thread.
#pragma once

#include <functional>
#include <optional>
#include <tuple>
#include <utility>

namespace Qel::Core {

// Makes its value once, out of the arguments it keeps. When that fails, the first reader gets the exception and later
// ones an empty value: what could not be loaded is not tried again and again.
template <class T, class... TArg>
class DeferredContainer {
 public:
  using InitFunc = std::function<T(const TArg&...)>;

  explicit DeferredContainer(InitFunc initFunc, TArg... arg)
      : _arg(std::move(arg)...), _initFunc(std::move(initFunc)) {}

  const T& Value() {
    if (InitFunc init = std::exchange(_initFunc, nullptr)) _value = std::apply(init, _arg);
    return _value;
  }

 private:
  T _value{};
  std::tuple<TArg...> _arg;
  InitFunc _initFunc;
};

// Can be asked to make its value anew. When that fails, the next reader tries again.
template <class T>
class LateInit {
 public:
  explicit LateInit(std::function<T()> objResolver) : _objResolver(std::move(objResolver)) {}

  const T& Value() {
    if (!_value) _value = _objResolver();
    return *_value;
  }
  void Reset() { _value.reset(); }
  const T& Reinit() {
    Reset();
    return Value();
  }

 private:
  std::optional<T> _value;
  std::function<T()> _objResolver;
};

}  // namespace Qel::Core
