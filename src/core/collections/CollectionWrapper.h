// Other faces of a collection that belongs to somebody else. One thread.
#pragma once

#include <algorithm>
#include <iterator>
#include <span>
#include <stdexcept>
#include <utility>

#include "core/collections/InMemoryHashSet.h"

namespace Qel::Core {

// Passes everything on to a list or set of the standard library. Derived classes change what they need to.
template <class Collection>
class CollectionWrapper {
 public:
  using T = typename Collection::value_type;
  using Walk = typename Collection::const_iterator;

  explicit CollectionWrapper(Collection& decoratedCollection) : _collection(decoratedCollection) {}
  virtual ~CollectionWrapper() = default;

  virtual int Count() const { return static_cast<int>(std::size(_collection)); }
  virtual bool IsReadOnly() const { return false; }
  virtual void Add(T item) { _collection.insert(_collection.end(), std::move(item)); }
  virtual void Clear() { _collection.clear(); }
  virtual bool Contains(const T& item) const { return std::ranges::find(_collection, item) != _collection.end(); }
  virtual void CopyTo(std::span<T> array, int index) const {  // std::out_of_range when there is no room
    if (index < 0 || array.size() < size_t(index) + std::size(_collection)) throw std::out_of_range("index");
    std::ranges::copy(_collection, array.begin() + index);
  }
  virtual bool Remove(const T& item) {  // the first one
    const auto found = std::ranges::find(_collection, item);
    if (found == _collection.end()) return false;
    _collection.erase(found);
    return true;
  }
  virtual Walk begin() const { return _collection.begin(); }
  virtual Walk end() const { return _collection.end(); }

 protected:
  Collection& _collection;
};

// Shows a collection to code that must not change it: that ends in a std::logic_error.
template <class Collection>
class QuarvoReadOnlyCollection final : public CollectionWrapper<Collection> {
 public:
  using typename CollectionWrapper<Collection>::T;
  using CollectionWrapper<Collection>::CollectionWrapper;

  bool IsReadOnly() const override { return true; }
  void Add(T) override { Refuse(); }
  void Clear() override { Refuse(); }
  bool Remove(const T&) override { Refuse(); }

 private:
  [[noreturn]] static void Refuse() { throw std::logic_error("The collection is read-only"); }
};

// A read-only view of a set with pending changes, as whoever walks over it sees it.
template <class T>
class ReadOnlyInMemoryHashSet {
 public:
  explicit ReadOnlyInMemoryHashSet(const InMemoryHashSet<T>& decoratedCollection) : _set(decoratedCollection) {}

  int Count() const { return _set.Count(); }
  bool Contains(const T& item) const { return _set.Contains(item); }
  auto Members() const { return _set.Members(); }

 private:
  const InMemoryHashSet<T>& _set;
};

}  // namespace Qel::Core
