// A table with pending changes: while it is walked, entries can be marked deleted or given new values; Save applies
// them after the walk. The "clear" questions answer as if Save had run.
#pragma once

#include <mutex>
#include <optional>
#include <stdexcept>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace Qel::Core {

template <class TKey, class TValue>
class InMemoryTable {
 public:
  using Table = std::unordered_map<TKey, TValue>;

  InMemoryTable() = default;
  explicit InMemoryTable(int initialSize) : _table(size_t(initialSize)) {}

  // Adds at once. Throws std::invalid_argument when the key is there and not marked deleted.
  void Add(const TKey& key, TValue value) {
    if (_deleted.erase(key)) {
      _updated.insert_or_assign(key, value);
      _table.insert_or_assign(key, std::move(value));
    } else if (!_table.try_emplace(key, std::move(value)).second) {
      throw std::invalid_argument("The key is already in the table");
    }
  }
  bool Remove(const TKey& key) {  // removes at once
    _updated.erase(key);
    return _table.erase(key) > 0;
  }
  void Delete(const TKey& key) { _deleted.insert(key); }
  void Update(const TKey& key, TValue value) { _updated.insert_or_assign(key, std::move(value)); }
  void Save() {
    for (auto& [key, value] : std::exchange(_updated, {})) _table.insert_or_assign(key, std::move(value));
    for (const TKey& key : std::exchange(_deleted, {})) _table.erase(key);
  }

  const TValue* TryGetValue(const TKey& key) const { return Find(_table, key); }
  const TValue* TryGetClearValue(const TKey& key) const {
    if (_deleted.contains(key)) return nullptr;
    const TValue* pending = Find(_updated, key);
    return pending ? pending : Find(_table, key);
  }
  int RawCount() const { return static_cast<int>(_table.size()); }
  int GetClearCount() const {  // a key that has a pending value counts, deleted or not
    size_t count = _updated.size();
    for (const auto& [key, value] : _table) count += !_deleted.contains(key) && !_updated.contains(key);
    return static_cast<int>(count);
  }
  // The entries without their pending changes. While they are walked: no Add, Remove or Save.
  Table& GetValues() { return _table; }
  auto begin() const { return _table.begin(); }
  auto end() const { return _table.end(); }

 private:
  static const TValue* Find(const Table& table, const TKey& key) {
    auto found = table.find(key);
    return found == table.end() ? nullptr : &found->second;
  }

  Table _table, _updated;
  std::unordered_set<TKey> _deleted;
};

// A table that several threads change; one of them alone adds, walks and saves. The others delete, update and ask.
template <class TKey, class TValue>
class ThreadSafeInMemoryTable {
 public:
  ThreadSafeInMemoryTable() = default;
  explicit ThreadSafeInMemoryTable(int initialSize) : _table(initialSize) {}

  void Add(const TKey& key, TValue value) { Locked()->Add(key, std::move(value)); }
  bool Remove(const TKey& key) { return Locked()->Remove(key); }
  void Delete(const TKey& key) { Locked()->Delete(key); }
  void Update(const TKey& key, TValue value) { Locked()->Update(key, std::move(value)); }
  void Save() { Locked()->Save(); }
  std::optional<TValue> TryGetValue(const TKey& key) { return Copy(Locked()->TryGetValue(key)); }
  std::optional<TValue> TryGetClearValue(const TKey& key) { return Copy(Locked()->TryGetClearValue(key)); }
  int RawCount() { return Locked()->RawCount(); }
  int GetClearCount() { return Locked()->GetClearCount(); }
  typename InMemoryTable<TKey, TValue>::Table& GetValues() { return _table.GetValues(); }

 private:
  struct Access {  // holds the lock to the end of the expression
    std::lock_guard<std::mutex> Lock;
    InMemoryTable<TKey, TValue>* Table;
    InMemoryTable<TKey, TValue>* operator->() { return Table; }
  };
  Access Locked() { return {std::lock_guard(_lock), &_table}; }
  static std::optional<TValue> Copy(const TValue* value) { return value ? std::optional(*value) : std::nullopt; }

  std::mutex _lock;
  InMemoryTable<TKey, TValue> _table;
};

}  // namespace Qel::Core
