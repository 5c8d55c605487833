/*
 * Keeps a list of reasons why something must go on. Take() files a reason under a new id and gives
 * out a Hold, whose release or destruction drops that entry again; one mutex in the list guards
 * the entries.
 */
#include "engine/frame/Hold.h"

#include <map>
#include <mutex>
#include <utility>

#include "engine/frame/Time.h"

namespace Qel::Engine {

struct HoldList::State {
  struct Entry {
    std::string Why;
    double Since;  // Time::Real
  };
  mutable std::mutex Lock;
  std::map<uint64_t, Entry> Entries;
  uint64_t LastId = 0;
};

Hold::Hold(Hold&& other) noexcept : _list(std::move(other._list)), _id(other._id) {}
Hold& Hold::operator=(Hold&& other) noexcept {
  if (this == &other) return *this;
  Release();
  _list = std::move(other._list);
  _id = other._id;
  return *this;
}
void Hold::Release() {
  // Emptying _list first makes a second Release() do nothing. The local pointer keeps the list
  // alive until Drop() has returned, even if this hold was its last owner.
  if (std::shared_ptr<HoldList> list = std::move(_list)) list->Drop(_id);
}

HoldList::HoldList() : _state(std::make_unique<State>()) {}
HoldList::~HoldList() = default;

Hold HoldList::Take(std::string why) {
  std::lock_guard lock(_state->Lock);
  // Ids grow with each call, so the order of the map is the order of taking.
  _state->Entries.emplace(++_state->LastId, State::Entry{std::move(why), Time::Real()});
  return {shared_from_this(), _state->LastId};
}
void HoldList::Drop(uint64_t id) {
  std::lock_guard lock(_state->Lock);
  _state->Entries.erase(id);
}
bool HoldList::IsEmpty() const {
  std::lock_guard lock(_state->Lock);
  return _state->Entries.empty();
}
std::vector<std::string> HoldList::Reasons(double olderThan) const {
  std::lock_guard lock(_state->Lock);
  std::vector<std::string> reasons;
  for (const auto& [id, entry] : _state->Entries)
    if (Time::Real() - entry.Since >= olderThan) reasons.push_back(entry.Why);
  return reasons;
}

}  // namespace Qel::Engine
