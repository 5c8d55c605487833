/*
 * Passes messages between links in one process through a single queue in the room. Start only
 * registers a link; the next Admit lets it in, once there is a host. Send appends to the queue,
 * and Deliver empties it by raising Received on the links that are meant. Handlers may start, stop
 * or send meanwhile, so the loops run over copies and check them against the list of started
 * links.
 */
#include "network/link/MemoryLink.h"

#include <algorithm>

#include "kitlo/enums/PeerTypes.h"

namespace Qel::Quarvo {

using KitloCore::GlobalTargets;
using KitloCore::Peer2PeerMessage;

void MemoryRoom::Deliver() {
  Admit();
  for (MemoryLink* link : Members())
    if (link->_states)
      for (Peer2PeerMessage& state : link->_states()) link->Send(std::move(state));
  // Answers that handlers send join the end of this queue and go out in the same call, so handlers
  // that always answer each other would keep it running forever.
  while (!_waiting.empty()) {
    const auto [sender, message] = std::move(_waiting.front());
    _waiting.pop_front();
    Carry(*sender, message);
    Admit();
  }
}

// Lets players into the room. Guests wait until there is a host.
void MemoryRoom::Admit() {
  for (const bool isHost : {true, false})
    for (MemoryLink* link : std::vector(_links)) {
      // The count comes first: a handler may have stopped or destroyed a link of the copy, and
      // then it must not be dereferenced.
      if (std::ranges::count(_links, link) == 0 || link->_isIn || link->_room.IsHost != isHost) continue;
      if (isHost && !_host) _host = link;
      if (!_host) continue;
      link->_isIn = true;
      link->Connected.Raise(link->ConnectionId());
    }
}

std::vector<MemoryLink*> MemoryRoom::Members() const {
  std::vector<MemoryLink*> members;
  std::ranges::copy_if(_links, std::back_inserter(members), [](const MemoryLink* link) { return link->_isIn; });
  return members;
}

void MemoryRoom::Carry(const MemoryLink& sender, const Peer2PeerMessage& message) {
  const auto isMeant = [&](const MemoryLink* link) {
    // A receiver overrides Targets; 0 means that none is set.
    if (message.Receiver) return link->_room.UserId == message.Receiver;
    switch (GlobalTargets(message.Targets)) {
      case GlobalTargets::Everyone:
        return true;
      case GlobalTargets::OnlyServer:
        return link == _host;
      case GlobalTargets::AllClients:
        return link != _host;
      case GlobalTargets::Others:
        return link != &sender;
    }
    return false;
  };
  for (MemoryLink* link : Members())
    if (std::ranges::count(_links, link) > 0 && isMeant(link)) link->Received.Raise(message);
}

void MemoryLink::Start(const Room& room) {
  Stop();
  _room = room;
  _isStarted = true;
  _carrier._links.push_back(this);
}

void MemoryLink::Stop() {
  if (!std::exchange(_isStarted, false)) return;
  std::erase(_carrier._links, this);
  // Drops what this link has not delivered yet, or the queue would keep a pointer to a link that
  // may be destroyed.
  std::erase_if(_carrier._waiting, [this](const auto& sent) { return sent.first == this; });
  // Guests stay in the room without a host; HostId gives them 0 until another host is admitted.
  if (_carrier._host == this) _carrier._host = nullptr;
  if (!std::exchange(_isIn, false)) return;
  for (MemoryLink* other : _carrier.Members()) other->PlayerLeft.Raise(_room.UserId);
}

void MemoryLink::Break() {
  if (!_isStarted) return;
  // Stops first, so that a handler of Lost finds the link ended and can start it again.
  Stop();
  Lost.Raise(LinkLoss::Broken);
}

TesselNetworkAuthority MemoryLink::Authority() const {
  if (_isIn) return _room.IsHost ? TesselNetworkAuthority::Server : TesselNetworkAuthority::Client;
  return _isStarted && _room.IsHost ? TesselNetworkAuthority::PreServer : TesselNetworkAuthority::PreClient;
}

int64_t MemoryLink::HostId() const { return _isIn && _carrier._host ? _carrier._host->_room.UserId : 0; }

void MemoryLink::Send(Peer2PeerMessage message) {
  if (!_isStarted) return;
  message.UserId = _room.UserId;
  _carrier._waiting.emplace_back(this, std::move(message));
}

}  // namespace Qel::Quarvo
