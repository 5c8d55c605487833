// Connections between players in one program, for tests. Messages only arrive when Deliver() is called. Main thread.
//
//   MemoryRoom room;
//   MemoryLink host(room), guest(room);
//   host.Start({.UserId = 1, .IsHost = true});
//   guest.Start({.UserId = 2});
//   guest.Send(question);
//   room.Deliver();
#pragma once

#include <deque>
#include <utility>

#include "network/link/IGameLink.h"

namespace Qel::Quarvo {

class MemoryLink;

// A room that passes on messages like a relay. It must live longer than its links.
class MemoryRoom {
 public:
  void Deliver();  // lets players in, asks for their states once, and delivers all messages and their answers

 private:
  friend class MemoryLink;
  void Admit();
  void Carry(const MemoryLink& sender, const KitloCore::Peer2PeerMessage& message);
  std::vector<MemoryLink*> Members() const;  // in the order in which they came

  std::vector<MemoryLink*> _links;  // all links that were started
  MemoryLink* _host = nullptr;
  std::deque<std::pair<MemoryLink*, KitloCore::Peer2PeerMessage>> _waiting;
};

class MemoryLink final : public IGameLink {
 public:
  explicit MemoryLink(MemoryRoom& room) : _carrier(room) {}
  ~MemoryLink() override { Stop(); }
  MemoryLink(const MemoryLink&) = delete;

  void Start(const Room& room) override;
  void Stop() override;
  void Break();  // ends the connection as if a cable had been cut

  std::string Endpoint() const override { return "memory"; }
  bool IsStarted() const override { return _isStarted; }
  bool IsConnected() const override { return _isStarted; }
  int64_t ConnectionId() const override { return _isIn ? _room.UserId : 0; }
  TesselNetworkAuthority Authority() const override;
  int64_t HostId() const override;
  void Send(KitloCore::Peer2PeerMessage message) override;
  void RepeatStates(std::function<std::vector<KitloCore::Peer2PeerMessage>()> states) override {
    _states = std::move(states);
  }

 private:
  friend class MemoryRoom;

  MemoryRoom& _carrier;
  Room _room;
  bool _isStarted = false, _isIn = false;
  std::function<std::vector<KitloCore::Peer2PeerMessage>()> _states;
};

}  // namespace Qel::Quarvo
