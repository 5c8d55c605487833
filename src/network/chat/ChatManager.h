// Who plays with others here, and what they have said: as rich text that can be shown as it is. NetworkContainer makes
// one when a world on a server or a shared game begins, and ends it with that. Main thread.
//
// In:  whoever receives a line checks who speaks, asks MayTalk(sender) for lines of players, and then calls
// HandleMessage
//      and shows it over his head. Lines of a world on a server come by themselves, through IMultiplayerMode.
// Out: Say. Worlds on a server get it through IMultiplayerMode, friends through ToFriends.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "network/chat/EmojiAssets.h"
#include "shell/records/SpectatorData.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;

class ChatManager {
 public:
  static constexpr size_t MAX_MESSAGE_COUNT = 100;

  struct Line {
    uint64_t Number;  // from 1, in the order in which they came
    std::string Text;
    bool IsOfPlayer;
  };

  explicit ChatManager(IServiceLocator& container);
  ~ChatManager() { Dispose(); }
  ChatManager(const ChatManager&) = delete;
  void Dispose();  // follows nobody any more

  // --- What comes in. Players are named by CodePlayerId. While the chat is off, lines of players are dropped.
  bool MayTalk(int64_t sender);  // counts his lines: ten at once, then one a second
  void HandleMessage(int64_t sender, int64_t receiver, bool isPrivate, const std::string& text);
  void HandleMessage(const std::string& nickname, const std::string& text);  // of somebody who may have gone
  void HandleMessage(const std::string& text);                               // of the server or host

  // --- What goes out. It is shown when it comes back.
  bool Say(const std::string& text);                      // to all; false: it was not sent
  bool SayTo(int64_t receiver, const std::string& text);  // likewise when he has gone
  void Announce(const std::string& text);                 // by the host of a shared game, to all his guests and himself
  Engine::Event<const std::string&, bool, const std::string&> ToFriends;  // text; of the host?; id of the only receiver

  // --- What is shown
  std::string GetMessages(int count) const;  // the last ones, each with a line break
  const std::deque<Line>& Lines() const { return _messages; }
  bool IsShown(const Line& line) const;                   // a locked chat hides what players have said
  std::string ReplaceEmoji(std::string_view text) const;  // rich text, of what was typed

  std::unordered_map<int64_t, SpectatorData> Players;  // this device's own one too
  Engine::Event<int64_t, const SpectatorData&> PlayerAdded;
  Engine::Event<int64_t> PlayerRemoved;
  Engine::Event<int64_t, const std::string&> PlayerRenamed;
  Engine::Event<> MessageReceived;  // or the chat has been switched on or off

 private:
  struct Patience {  // how much more somebody may say
    double Lines, Since;
  };

  bool IsOn() const;
  bool Send(int64_t receiver, const std::string& text);
  void AddMessage(std::string line, bool isOfPlayer);
  void OnPlayerConnected(int64_t id, const SpectatorData& data);
  void OnPlayerDisconnected(int64_t id);
  void OnPlayerRenamed(int64_t id, const std::string& nickname);
  void Follow(INetworkPlayer& player);
  void OnPlayerAdded(INetworkPlayer& player);
  void OnPlayerRemoved(INetworkPlayer& player);
  void OnNicknameChanged(INetworkPlayer& player);
  void OnChatStatusChange() { MessageReceived.Raise(); }

  IServiceLocator& _container;
  std::deque<Line> _messages;  // the oldest first
  uint64_t _count = 0;
  EmojiAssets::Pairs _emojis;  // shortcut, tag
  std::string _serverChat;
  std::unordered_map<int64_t, Patience> _talkers;
  std::unordered_map<const INetworkPlayer*, Engine::Subscription> _names;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
