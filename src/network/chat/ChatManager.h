// The chat: the other players and what they have said, as rich text that can be shown as it is. NetworkContainer makes
// one when a world on a server or a shared game begins, and destroys it at the end. Main thread.
//
// Receiving: check who has sent a line, ask MayTalk(sender) for lines of players, then call HandleMessage and show the
// line over the sender's head. Lines of a world on a server come by themselves, through IMultiplayerMode.
// Sending: call Say. The line goes to a server through IMultiplayerMode, to friends through ToFriends.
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
    uint64_t Number;  // from 1, in the order of arrival
    std::string Text;
    bool IsOfPlayer;
  };

  explicit ChatManager(IServiceLocator& container);
  ~ChatManager() { Dispose(); }
  ChatManager(const ChatManager&) = delete;
  void Dispose();  // ends all subscriptions

  // --- Received lines. Players are named by CodePlayerId. While the chat is off, lines of players are dropped.
  bool MayTalk(int64_t sender);  // false: too many lines. Ten at once are allowed, then one a second
  void HandleMessage(int64_t sender, int64_t receiver, bool isPrivate, const std::string& text);
  void HandleMessage(const std::string& nickname, const std::string& text);  // for players who may have left
  void HandleMessage(const std::string& text);                               // from the server or host
  void Guide(const std::string& text) { AddMessage(text, false); }           // from this game to its player

  // --- Sending lines. A line is only shown when it comes back from the server or host.
  bool Say(const std::string& text);                      // to everybody; false: it was not sent
  bool SayTo(int64_t receiver, const std::string& text);  // false also if the receiver has left
  void Announce(const std::string& text);                 // for the host of a shared game: a system message to all
  Engine::Event<const std::string&, bool, const std::string&> ToFriends;  // text; from the host; id of the one receiver

  // --- Showing the chat
  std::string GetMessages(int count) const;  // the last ones, each with a line break
  const std::deque<Line>& Lines() const { return _messages; }
  bool IsShown(const Line& line) const;                   // false for lines of players while the chat is locked
  std::string ReplaceEmoji(std::string_view text) const;  // typed text as rich text with faces

  std::unordered_map<int64_t, SpectatorData> Players;  // by id, with the player at this device
  Engine::Event<int64_t, const SpectatorData&> PlayerAdded;
  Engine::Event<int64_t> PlayerRemoved;
  Engine::Event<int64_t, const std::string&> PlayerRenamed;
  Engine::Event<> MessageReceived;  // also when the chat was switched on or off

 private:
  struct Patience {  // how many lines a player may still send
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
  EmojiAssets::Pairs _emojis;  // what is typed, and the tag that shows the face
  std::string _serverChat;
  std::unordered_map<int64_t, Patience> _talkers;
  std::unordered_map<const INetworkPlayer*, Engine::Subscription> _names;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
