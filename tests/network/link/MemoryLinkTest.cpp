/*
 * Checks the link that joins players within one program, without sockets. Each Player wraps a link
 * to a shared room and writes down what it hears. What is sent waits in the room until Deliver is
 * called.
 */
#include "network/link/MemoryLink.h"

#include <gtest/gtest.h>

#include "kitlo/enums/PeerTypes.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::GlobalTargets;
using KitloCore::Peer2PeerMessage;

// A message is noted as its sender's digit, so ids must stay below 10; a departure is noted as "-"
// and the id. Subscribing comes before Start, so that nothing said on starting is missed.
struct Player {
  explicit Player(MemoryRoom& room, int64_t id, bool isHost = false) : Link(room) {
    _received = Link.Received.Subscribe([this](const Peer2PeerMessage& m) { Heard += char('0' + m.UserId); });
    _left = Link.PlayerLeft.Subscribe([this](int64_t user) { Heard += "-" + std::to_string(user); });
    Link.Start({.UserId = id, .IsHost = isHost});
  }
  MemoryLink Link;
  std::string Heard;

 private:
  Engine::Subscription _received, _left;
};

}  // namespace

TEST(MemoryLink, CarriesToWhomItIsMeant) {
  struct Case {
    GlobalTargets Targets;
    int64_t Receiver;
    const char *Host, *Sender, *Third;
  };
  // Player 2 sends, so "2" marks who has heard it. In the last case Receiver 3 narrows Everyone
  // down to the third player.
  constexpr Case CASES[] = {{GlobalTargets::Everyone, 0, "2", "2", "2"},
                            {GlobalTargets::OnlyServer, 0, "2", "", ""},
                            {GlobalTargets::AllClients, 0, "", "2", "2"},
                            {GlobalTargets::Others, 0, "2", "", "2"},
                            {GlobalTargets::Everyone, 3, "", "", "2"}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(ToString(c.Targets) + " " + std::to_string(c.Receiver));
    MemoryRoom room;
    Player sender(room, 2), host(room, 1, true), third(room, 3);
    sender.Link.Send({.Targets = uint8_t(c.Targets), .Receiver = c.Receiver});
    EXPECT_EQ(host.Heard + sender.Heard + third.Heard, "");
    room.Deliver();
    EXPECT_EQ(host.Heard, c.Host);
    EXPECT_EQ(sender.Heard, c.Sender);
    EXPECT_EQ(third.Heard, c.Third);
  }
}

TEST(MemoryLink, GuestsWaitForTheHostAndHearWhoLeaves) {
  MemoryRoom room;
  Player guest(room, 2);
  room.Deliver();
  // A guest alone in the room stays PreClient until a host has come.
  EXPECT_EQ(guest.Link.Authority(), TesselNetworkAuthority::PreClient);
  Player host(room, 1, true);
  room.Deliver();
  EXPECT_EQ(guest.Link.Authority(), TesselNetworkAuthority::Client);
  EXPECT_EQ(host.Link.Authority(), TesselNetworkAuthority::Server);
  host.Link.Break();
  // Break tells the others at once, without Deliver; "-1" is the departure of player 1.
  EXPECT_EQ(guest.Heard, "-1");
  EXPECT_EQ(host.Link.ConnectionId(), 0);
}

}  // namespace Qel::Quarvo
