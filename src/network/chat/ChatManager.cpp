/*
 * Collects players and lines of chat and reports both to the display through events. Received text
 * is cleaned, given its colored name and stored by AddMessage, which raises MessageReceived. Text
 * to be sent is cleaned by Send and goes to the server's mode or out through ToFriends, without
 * being stored here. Players has two sources, the spectators of the mode and the player manager,
 * and both pass through OnPlayerConnected and OnPlayerDisconnected.
 */
#include "network/chat/ChatManager.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/text/TextLayout.h"
#include "engine/text/WrittenText.h"
#include "helpers/game/PlayerCodes.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

constexpr int64_t TO_ALL = -1;
constexpr double LINES_AT_ONCE = 10, LINES_A_SECOND = 1;
constexpr size_t MOST_TALKERS = 1000;  // players whose number of lines is remembered
constexpr int MOST_LETTERS_OF_SERVER = 300;

int64_t CodeOf(const INetworkPlayer& player) { return CodePlayerId(player.PlayerId()).value_or(0); }

// The name is chosen by a player and so is made plain before it enters the rich text. The color is
// inserted as it is and must come from this code.
std::string ColoredName(std::string_view color, std::string_view name) {
  return std::string("<color=").append(color) + ">" + Engine::PlainInRichText(name) + ":</color> ";
}

}  // namespace

ChatManager::ChatManager(IServiceLocator& container) : _container(container), _emojis(TagsOf(LoadEmojis())) {
  INetworkContainer& network = *container.Network();
  // Without a mode, as in a shared game, lines come through direct calls of HandleMessage instead.
  if (IMultiplayerMode* mode = network.MultiplayerManager()) {
    _subscriptions.Add<&ChatManager::OnPlayerConnected>(mode->SpectatorConnected, this);
    _subscriptions.Add<&ChatManager::OnPlayerDisconnected>(mode->SpectatorDisconnected, this);
    _subscriptions.Add<&ChatManager::OnPlayerRenamed>(mode->SpectatorNameChanged, this);
    _subscriptions.Add(
        mode->ChatLine.Subscribe([this](int64_t sender, int64_t receiver, bool isPrivate, const std::string& text) {
          HandleMessage(sender, receiver, isPrivate, text);
        }));
    _subscriptions.Add(mode->HistoryLine.Subscribe(
        [this](const std::string& name, const std::string& text) { HandleMessage(name, text); }));
    _subscriptions.Add(mode->SystemLine.Subscribe([this](const std::string& text) { HandleMessage(text); }));
    _subscriptions.Add<&ChatManager::Guide>(mode->GuideLine, this);
  }
  IPlayerManager& players = network.PlayerManager();
  _subscriptions.Add<&ChatManager::OnPlayerAdded>(players.OnPlayerAdded, this);
  _subscriptions.Add<&ChatManager::OnPlayerRemoved>(players.OnPlayerRemoved, this);
  _subscriptions.Add<&ChatManager::OnChatStatusChange>(container.GameSettings()->OnChatStatusChange, this);
  // Players who are already there are followed directly, not through OnPlayerAdded, so nobody is
  // announced as newly connected.
  for (INetworkPlayer* player : players.GetPlayers()) Follow(*player);
  // Read once, so the name stays the same for the life of this chat.
  if (const ILocalizationController* texts = container.LocalizationController())
    _serverChat = texts->GetDescription(UIElement::ServerChat);
}

void ChatManager::Dispose() {
  _subscriptions.Clear();
  // The subscriptions to nicknames are kept apart, one for each player, so that each can end when
  // its player leaves.
  _names.clear();
}

bool ChatManager::IsOn() const { return _container.GameSettings()->ChatStatus(); }

// --- Received lines

bool ChatManager::MayTalk(int64_t sender) {
  const double now = Engine::Time::Real();
  // Forgets talkers whose allowance is full again. This changes nothing for them, because a new
  // entry starts full as well.
  if (_talkers.size() >= MOST_TALKERS)
    std::erase_if(_talkers, [&](const auto& entry) {
      return entry.second.Lines + (now - entry.second.Since) * LINES_A_SECOND >= LINES_AT_ONCE;
    });
  Patience& patience = _talkers.try_emplace(sender, Patience{LINES_AT_ONCE, now}).first->second;
  // Time refills the allowance, up to ten. Someone who had 0 left and waited 2.5 seconds has 2.5:
  // two lines pass at once, leaving 0.5, and the third is refused.
  patience.Lines = std::min(patience.Lines + (now - patience.Since) * LINES_A_SECOND, LINES_AT_ONCE);
  // Moved on even when the line is refused, because the time up to now is already counted in
  // Lines.
  patience.Since = now;
  if (patience.Lines < 1) return false;
  --patience.Lines;
  return true;
}

void ChatManager::HandleMessage(int64_t sender, int64_t receiver, bool isPrivate, const std::string& text) {
  const auto player = Players.find(sender);
  const std::string clean = Engine::CleanText(text, Engine::MOST_LETTERS_OF_LINE);
  // A sender who is not in Players has no name to show. The text is tested after cleaning, so that
  // one with nothing left makes no empty line.
  if (player == Players.end() || clean.empty() || !IsOn()) return;
  const IPlayerController* self = _container.Network()->PlayerManager().GetLocalPlayer();
  // The arrow marks private lines to this player. On the sender's own device the same line has the
  // private color but no arrow.
  const bool isToMe = isPrivate && self && receiver == CodeOf(*self);
  const std::string name = (isToMe ? "->" : "") + player->second.NickName;
  AddMessage(ColoredName(isPrivate ? "#FF00FF" : "yellow", name) + ReplaceEmoji(clean), true);
}

// The name comes with the line and is cleaned here, whereas names in Players were cleaned when
// they were entered.
void ChatManager::HandleMessage(const std::string& nickname, const std::string& text) {
  const std::string clean = Engine::CleanText(text, Engine::MOST_LETTERS_OF_LINE);
  if (!clean.empty() && IsOn())
    AddMessage(ColoredName("yellow", Engine::CleanName(nickname)) + ReplaceEmoji(clean), true);
}

// Does not ask IsOn, and stores the line as not of a player, so it is shown even while the chat is
// off.
void ChatManager::HandleMessage(const std::string& text) {
  const std::string clean = Engine::CleanText(text, MOST_LETTERS_OF_SERVER);
  if (!clean.empty()) AddMessage(ColoredName("red", _serverChat) + Engine::PlainInRichText(clean), false);
}

void ChatManager::AddMessage(std::string line, bool isOfPlayer) {
  while (_messages.size() >= MAX_MESSAGE_COUNT) _messages.pop_front();
  // Numbers are not used again when old lines drop out: the 101st line pushes out number 1, and
  // the list then runs from 2 to 101.
  _messages.push_back({++_count, std::move(line), isOfPlayer});
  MessageReceived.Raise();
}

// --- Sending lines

bool ChatManager::Say(const std::string& text) { return Send(TO_ALL, text); }

bool ChatManager::SayTo(int64_t receiver, const std::string& text) {
  return Players.contains(receiver) && Send(receiver, text);
}

bool ChatManager::Send(int64_t receiver, const std::string& text) {
  const std::string clean = Engine::CleanText(text, Engine::MOST_LETTERS_OF_LINE);
  if (clean.empty() || !IsOn()) return false;
  INetworkContainer& network = *_container.Network();
  if (!_container.GameData()->IsPeer2Peer()) {
    IMultiplayerMode* mode = network.MultiplayerManager();
    if (mode) mode->SendChatMessage(receiver != TO_ALL, receiver, clean);
    // True means that a mode took the line, not that it has arrived.
    return mode != nullptr;
  }
  if (receiver == TO_ALL) return ToFriends.Raise(clean, false, {}), true;
  // ToFriends needs the player's id as text, so the player with this code is looked up. If he has
  // left, nothing is raised and the answer is false.
  for (const INetworkPlayer* player : network.PlayerManager().GetPlayers())
    if (CodeOf(*player) == receiver) return ToFriends.Raise(clean, false, player->PlayerId()), true;
  return false;
}

void ChatManager::Announce(const std::string& text) {
  // Each device in a shared game may call this when players come and go; only on the host does it
  // have an effect.
  if (_container.GameData()->IsPeer2PeerServer) ToFriends.Raise(text, true, {});
}

// --- Showing the chat

bool ChatManager::IsShown(const Line& line) const { return !line.IsOfPlayer || IsOn(); }

std::string ChatManager::GetMessages(int count) const {
  std::string text;
  // A negative count is raised to 0 before it becomes unsigned, or it would turn into a huge
  // number. Of 5 lines, a count of 3 starts at index 2, 8 starts at 0, and -1 starts at 5 and
  // gives an empty text. Hidden lines count too, so fewer may be returned than were asked for.
  const size_t first = _messages.size() - std::min(_messages.size(), size_t(std::max(count, 0)));
  for (size_t i = first; i < _messages.size(); ++i)
    if (IsShown(_messages[i])) text += _messages[i].Text + "\n";
  return text;
}

std::string ChatManager::ReplaceEmoji(std::string_view text) const { return WithFaces(text, _emojis); }

// --- The list of players

void ChatManager::OnPlayerConnected(int64_t id, const SpectatorData& data) {
  // The same player may be reported by the mode and by the player manager, or announced again. The
  // first entry stays and no second event is raised.
  const auto [player, isNew] = Players.try_emplace(id, data);
  if (!isNew) return;
  player->second.NickName = Engine::CleanName(data.NickName);
  // Passes a copy, so that the data stay valid even if a listener changes Players.
  PlayerAdded.Raise(id, SpectatorData(player->second));
}

void ChatManager::OnPlayerDisconnected(int64_t id) {
  // An id that is unknown or already removed raises nothing.
  if (Players.erase(id) > 0) PlayerRemoved.Raise(id);
}

void ChatManager::OnPlayerRenamed(int64_t id, const std::string& nickname) {
  const auto player = Players.find(id);
  if (player == Players.end()) return;
  const std::string name = Engine::CleanName(nickname);
  player->second.NickName = name;
  PlayerRenamed.Raise(id, name);
}

void ChatManager::Follow(INetworkPlayer& player) {
  SpectatorData data;
  data.NickName = player.Nickname();
  data.Gender = player.Gender();
  data.Active = data.IsPlayer = true;
  OnPlayerConnected(CodeOf(player), data);
  // Assigning to the entry replaces an earlier subscription, so a player who is announced twice is
  // still followed only once.
  _names[&player] = player.NicknameChanged.Subscribe([this](INetworkPlayer& renamed) { OnNicknameChanged(renamed); });
}

void ChatManager::OnPlayerAdded(INetworkPlayer& player) {
  Follow(player);
  Announce(player.Nickname() + " connected");
}

void ChatManager::OnPlayerRemoved(INetworkPlayer& player) {
  // The code is worked out from the object, so the player must still be alive when the removal is
  // announced.
  OnPlayerDisconnected(CodeOf(player));
  _names.erase(&player);
  Announce(player.Nickname() + " disconnected");
}

// Renames found on a player object join those that the mode reports by id, so both are cleaned and
// announced in one place.
void ChatManager::OnNicknameChanged(INetworkPlayer& player) { OnPlayerRenamed(CodeOf(player), player.Nickname()); }

}  // namespace Qel::Quarvo
