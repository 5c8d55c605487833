// Things that are found by a key, and one thing found by several kinds of keys. One thread.
#pragma once

#include <functional>
#include <tuple>
#include <vector>

namespace Qel::Core {

// A class may be indexable by several kinds of keys: it then derives from this once for each.
template <class T, class TIndex>
class IIndexable {
 public:
  using Visitor = std::function<void(const TIndex& key, const T& value)>;

  virtual ~IIndexable() = default;
  virtual T IndexGet(const TIndex& key) const = 0;
  virtual void Walk(const Visitor& visit) const = 0;
};

// Refers to something that is indexable by each of these keys; counts and walks by the last one.
template <class T, class... TIndex>
class IndexContainer {
 public:
  using Key = std::tuple_element_t<sizeof...(TIndex) - 1, std::tuple<TIndex...>>;

  template <class Wrapped>
  explicit IndexContainer(const Wrapped& wrapped) : _wrapped(static_cast<const IIndexable<T, TIndex>*>(&wrapped)...) {}

  template <class K>
  T operator[](const K& key) const {
    return std::get<const IIndexable<T, K>*>(_wrapped)->IndexGet(key);
  }
  int Count() const { return static_cast<int>(AllData<T>().size()); }
  void Walk(const typename IIndexable<T, Key>::Visitor& visit) const { WithKeyAs<Key>()->Walk(visit); }

  // The thing by another kind of key; null when it has none of that kind.
  template <class TCast>
  const IIndexable<T, TCast>* WithKeyAs() const {
    return dynamic_cast<const IIndexable<T, TCast>*>(std::get<sizeof...(TIndex) - 1>(_wrapped));
  }
  template <class TCast>
  std::vector<TCast> AllData() const {
    std::vector<TCast> all;
    Walk([&](const Key&, const T& value) { all.push_back(static_cast<TCast>(value)); });
    return all;
  }

 private:
  std::tuple<const IIndexable<T, TIndex>*...> _wrapped;
};

}  // namespace Qel::Core
