#include "engine/frame/Hold.h"

#include <map>
#include <mutex>
#include <utility>

namespace Qel::Engine {

struct HoldList::State {
  mutable std::mutex Lock;
  std::map<uint64_t, std::string> Reasons;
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
  if (std::shared_ptr<HoldList> list = std::move(_list)) list->Drop(_id);
}

HoldList::HoldList() : _state(std::make_unique<State>()) {}
HoldList::~HoldList() = default;

Hold HoldList::Take(std::string why) {
  std::lock_guard lock(_state->Lock);
  _state->Reasons.emplace(++_state->LastId, std::move(why));
  return {shared_from_this(), _state->LastId};
}
void HoldList::Drop(uint64_t id) {
  std::lock_guard lock(_state->Lock);
  _state->Reasons.erase(id);
}
bool HoldList::IsEmpty() const {
  std::lock_guard lock(_state->Lock);
  return _state->Reasons.empty();
}
std::vector<std::string> HoldList::Reasons() const {
  std::lock_guard lock(_state->Lock);
  std::vector<std::string> reasons;
  for (const auto& [id, why] : _state->Reasons) reasons.push_back(why);
  return reasons;
}

}  // namespace Qel::Engine
