/*
 * Holds back what came too early: a latch keeps handlers until its event is raised, and the
 * registry keeps players and a count per listener of how many it was told. Adding on either side
 * delivers what is due.
 */
#include "shell/EventManager.h"

#include <algorithm>
#include <utility>

#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

void EventManager::Latch::Add(Engine::Delegate<> handler) {
  _waiting.push_back(handler);
  // Once raised, the list holds just this newcomer, since Raise empties it before calling anybody.
  if (_isRaised) Raise();
}

void EventManager::Latch::Remove(Engine::Delegate<> handler) {
  auto found = std::find(_waiting.rbegin(), _waiting.rend(), handler);
  if (found != _waiting.rend()) _waiting.erase(std::next(found).base());
}

void EventManager::Latch::Raise() {
  _isRaised = true;
  for (Engine::Delegate<> handler : std::exchange(_waiting, {})) handler();
}

void EventManager::Registry::Add(Handler handler) {
  _listeners.push_back({handler, 0});
  Deliver();
}

void EventManager::Registry::Remove(Handler handler) {
  auto found = std::find_if(_listeners.rbegin(), _listeners.rend(), [&](auto& each) { return each.Call == handler; });
  if (found != _listeners.rend()) _listeners.erase(std::next(found).base());
}

void EventManager::Registry::Deliver() {
  for (;;) {  // a handler may add and remove handlers and players
    // Whoever has heard of the fewest players is next. With two players and counts 2 and 0, the
    // second listener hears of both, then the loop ends. The search starts afresh after each call
    // because the handler may have changed both lists.
    auto next = std::ranges::min_element(_listeners, {}, &Listener::Told);
    if (next == _listeners.end() || next->Told >= _players.size()) return;
    // The count goes up before the handler runs, so a nested Deliver does not repeat this player.
    next->Call(*_players[next->Told++]);
  }
}

void EventManager::RaisePlayerRegistered(INetworkPlayer& player) {
  PlayerRegistered._players.push_back(&player);
  PlayerRegistered.Deliver();
}

void EventManager::RaisePlayerDisposed(INetworkPlayer& player) {
  auto& players = PlayerRegistered._players;
  auto found = std::ranges::find(players, &player);
  if (found == players.end()) return;
  const size_t index = size_t(found - players.begin());
  players.erase(found);
  // Counts are positions in the player list and must move with it. If player 1 of three goes, a
  // count of 3 becomes 2, while a count of 1 stays and now points at the former player 2.
  for (auto& listener : PlayerRegistered._listeners)
    if (listener.Told > index) --listener.Told;
}

}  // namespace Qel::Quarvo
