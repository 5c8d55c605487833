// A plain list of who is there, of whom one can be chosen, for a screen that wants no more than names. Main thread.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/ui/Label.h"
#include "engine/ui/Toggle.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

struct ChatPlayerData {
  int64_t PlayerId = -1;  // nobody
  std::string NickName;
};

// A row of ChatOnlinePlayers. On a Toggle with a label.
class ChatPlayerInfo final : public Engine::Component {
 public:
  int64_t PlayerId = -1;  // kept while the row is hidden
  std::string NickName;
  Engine::Event<ChatPlayerInfo&> PlayerSelected;  // chosen, or no longer

  Engine::Ref<Engine::Toggle> Toggle() const { return Object().Find<Engine::Toggle>(); }
  void Show(int64_t playerId, std::string nickName);
  void Hide();

 protected:
  void OnCreate() override;

 private:
  Engine::Subscription _changed;
};

class ChatOnlinePlayers final : public Engine::Component {
 public:
  Engine::Event<const ChatPlayerData&> PlayerSelected;

  void AddPlayer(int64_t playerId, std::string nickName);
  void RemovePlayer(int64_t playerId);
  void UpdatePlayer(int64_t playerId, std::string nickName);
  void ResetlAllToggles();

 private:
  ChatPlayerInfo* Find(int64_t playerId) const;
  void OnSelected(ChatPlayerInfo& row);

  std::vector<Engine::Ref<ChatPlayerInfo>> _viewers;
  std::vector<Engine::Subscription> _subscriptions;
};

class ChatWindow final : public BaseWindow {};  // for a screen that shows the list in a window of its own

}  // namespace Qel::Quarvo
