/*
 * Keeps handlers in reference-counted lists that no longer change once published, so that a raise
 * can walk one version while another thread publishes the next. Adding puts an entry into a new
 * list; removing marks it dead first, then Rebuild copies the live ones and swaps the result in
 * under a spin lock. The core that holds lock and list is made with the first handler and stays
 * until the event dies. Subscriptions hold their own references to it, so either side may die
 * first.
 */
#include "engine/base/Event.h"

#include <new>
#include <thread>

namespace Qel::Engine {

namespace Detail {

namespace {

void Release(EventEntry* entry) {
  if (entry->Users.fetch_sub(1, std::memory_order_acq_rel) == 1) delete entry;
}

}  // namespace

// The entry pointers follow this header in the same block of memory, hence `this + 1` and the raw
// allocation.
struct EventList {
  std::atomic<uint32_t> Users{1};
  uint32_t Count = 0;

  EventEntry** Entries() { return reinterpret_cast<EventEntry**>(this + 1); }

  static EventList* Create(size_t capacity) {
    static_assert(sizeof(EventList) % alignof(EventEntry*) == 0);
    return new (::operator new(sizeof(EventList) + capacity * sizeof(EventEntry*))) EventList;
  }
  // Relies on the capacity given to Create, and must run before the list is published, because
  // readers walk it without the lock.
  void Append(EventEntry* entry) {
    entry->Users.fetch_add(1, std::memory_order_relaxed);
    Entries()[Count++] = entry;
  }
  void Release() {
    if (Users.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    for (uint32_t i = 0; i < Count; ++i) Detail::Release(Entries()[i]);
    this->~EventList();
    ::operator delete(this);
  }
};

struct EventCore {
  std::atomic<uint32_t> Users{1};
  std::atomic<bool> IsLocked{false};
  EventList* List = nullptr;

  // The lock is held for a few instructions when reading, for one copy of the list when changing it.
  void Lock() {
    while (IsLocked.exchange(true, std::memory_order_acquire)) std::this_thread::yield();
  }
  void Unlock() { IsLocked.store(false, std::memory_order_release); }
  void Release() {
    if (Users.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    if (List) List->Release();
    delete this;
  }

  EventList* Take() {
    Lock();
    EventList* list = List;
    // Counted under the lock: otherwise a Rebuild could release the list between the read of List
    // and this new reference.
    if (list) list->Users.fetch_add(1, std::memory_order_relaxed);
    Unlock();
    return list;
  }

  // Builds the next version from the live entries and the added one. Old versions are released outside the lock,
  // because what a handler captured may use this event while it dies.
  void Rebuild(EventEntry* added) {
    Lock();
    EventList* old = List;
    // Room for the worst case: with A, B, C of which B is dead, and D added, four places are made
    // and A, C, D use three.
    EventList* next = EventList::Create((old ? old->Count : 0) + 1);
    for (uint32_t i = 0; old && i < old->Count; ++i)
      if (old->Entries()[i]->IsLive.load(std::memory_order_acquire)) next->Append(old->Entries()[i]);
    if (added) next->Append(added);
    if (next->Count == 0) {
      next->Release();
      next = nullptr;
    }
    List = next;
    Unlock();
    if (old) old->Release();
  }
};

EventSnapshot::EventSnapshot(const std::atomic<EventCore*>& core) : _list(nullptr), _begin(nullptr), _end(nullptr) {
  if (EventCore* c = core.load(std::memory_order_acquire)) _list = c->Take();
  if (!_list) return;
  _begin = _list->Entries();
  _end = _begin + _list->Count;
}
EventSnapshot::~EventSnapshot() {
  if (_list) _list->Release();
}

}  // namespace Detail

using namespace Detail;

void Subscription::Detach() {
  EventCore* core = std::exchange(_core, nullptr);
  EventEntry* entry = std::exchange(_entry, nullptr);
  if (!entry) return;
  // Whoever turns IsLive off does the rebuild, so nothing is left to do here after a Clear or the
  // event's destructor.
  if (entry->IsLive.exchange(false, std::memory_order_acq_rel)) core->Rebuild(nullptr);
  Release(entry);
  core->Release();
}

EventBase::~EventBase() {
  if (!_core.load(std::memory_order_acquire)) return;
  // Marks the entries dead, so that a raise still walking its snapshot skips the rest.
  Clear();
  _core.load(std::memory_order_relaxed)->Release();
}

void EventBase::AddEntry(EventEntry* entry) {
  EventCore* core = _core.load(std::memory_order_acquire);
  if (!core) {
    auto* fresh = new EventCore;
    // Two threads may add the first handler at once. The loser's failed exchange loads the
    // winner's core into `core`, and its own is deleted.
    if (_core.compare_exchange_strong(core, fresh, std::memory_order_acq_rel))
      core = fresh;
    else
      delete fresh;
  }
  core->Rebuild(entry);
  Release(entry);
}

Subscription EventBase::Attach(EventEntry* entry) {
  // AddEntry gives one reference away, so the subscription takes its own first: 1 + 1, plus 1 for
  // the list, minus 1 leaves two owners.
  entry->Users.fetch_add(1, std::memory_order_relaxed);
  AddEntry(entry);
  EventCore* core = _core.load(std::memory_order_acquire);
  core->Users.fetch_add(1, std::memory_order_relaxed);
  return {core, entry};
}

void EventBase::RemoveLast(void* target, EventEntry::AnyCall call) {
  EventSnapshot entries(_core);
  // Backwards, so that removing A from A, B, A leaves A, B.
  for (EventEntry* const* it = entries.end(); it != entries.begin();) {
    EventEntry* entry = *--it;
    if (entry->Target != target || entry->Call != call) continue;
    if (!entry->IsLive.exchange(false, std::memory_order_acq_rel)) continue;  // another thread has removed it already
    _core.load(std::memory_order_acquire)->Rebuild(nullptr);
    return;
  }
}

void EventBase::Clear() {
  EventSnapshot entries(_core);
  // Also covers an event without a core, which the load below could not follow.
  if (entries.begin() == entries.end()) return;
  for (EventEntry* entry : entries) entry->IsLive.store(false, std::memory_order_release);
  _core.load(std::memory_order_acquire)->Rebuild(nullptr);
}

size_t EventBase::Count() const {
  EventSnapshot entries(_core);
  size_t count = 0;
  for (EventEntry* entry : entries) count += entry->IsLive.load(std::memory_order_acquire);
  return count;
}

}  // namespace Qel::Engine
