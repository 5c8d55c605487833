/*
 * Builds a row from a template for each player and reports which one is chosen. A change of a
 * toggle travels from the row's PlayerSelected to OnSelected, which decides what the list's own
 * event says. Rows and their subscriptions lie in two vectors with matching indices, so they must
 * be added and removed together.
 */
#include "attic/screens/ChatOnlinePlayers.h"

#include <algorithm>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

void ChatPlayerInfo::OnCreate() {
  _changed = Toggle()->Changed.Subscribe([this](bool) { PlayerSelected.Raise(*this); });
}

void ChatPlayerInfo::Show(int64_t playerId, std::string nickName) {
  PlayerId = playerId;
  NickName = std::move(nickName);
  Engine::Ref<Engine::Label> label;
  Engine::Bind(Engine::ObjectRef(&Object()), "Nickname", label);
  label->SetPlainText(NickName);
  Object().SetActive(true);
  // Tells the listeners the new name when the chosen player is renamed.
  if (Toggle()->IsOn()) PlayerSelected.Raise(*this);
}

void ChatPlayerInfo::Hide() {
  PlayerId = -1;
  Object().SetActive(false);
}

void ChatOnlinePlayers::AddPlayer(int64_t playerId, std::string nickName) {
  const auto source = Engine::Resources::Load<Engine::Template>("UI/ChatPlayerToggle");
  const auto row = Engine::Instantiate(*source, Engine::ObjectRef(&Object()))->Add<ChatPlayerInfo>();
  _viewers.push_back(row);
  // Subscribed before Show, which raises the event at once if the template's toggle is already on.
  _subscriptions.push_back(row->PlayerSelected.Subscribe([this](ChatPlayerInfo& chosen) { OnSelected(chosen); }));
  row->Show(playerId, std::move(nickName));
}

void ChatOnlinePlayers::RemovePlayer(int64_t playerId) {
  // For an unknown id Find gives null, which matches no live row, and nothing is removed.
  const auto gone = std::ranges::find(_viewers, Find(playerId), &Engine::Ref<ChatPlayerInfo>::Get);
  if (gone == _viewers.end()) return;
  (*gone)->Hide();
  // The index has to be taken before the row is erased, since that makes the iterator invalid.
  _subscriptions.erase(_subscriptions.begin() + (gone - _viewers.begin()));
  _viewers.erase(gone);
}

void ChatOnlinePlayers::UpdatePlayer(int64_t playerId, std::string nickName) {
  if (ChatPlayerInfo* row = Find(playerId)) row->Show(playerId, std::move(nickName));
}

void ChatOnlinePlayers::ResetlAllToggles() {
  for (const auto& row : _viewers) row->Toggle()->SetOn(false);
}

ChatPlayerInfo* ChatOnlinePlayers::Find(int64_t playerId) const {
  const auto found = std::ranges::find_if(_viewers, [&](const auto& row) { return row->PlayerId == playerId; });
  return found == _viewers.end() ? nullptr : found->Get();
}

void ChatOnlinePlayers::OnSelected(ChatPlayerInfo& row) {
  if (row.Toggle()->IsOn()) return PlayerSelected.Raise({row.PlayerId, row.NickName});
  // When the choice moves from one row to another that is already on, switching the first one off
  // raises nothing. Default data, with the id -1, is sent once no toggle is on.
  if (std::ranges::none_of(_viewers, [](const auto& other) { return other->Toggle()->IsOn(); }))
    PlayerSelected.Raise({});
}

}  // namespace Qel::Quarvo
