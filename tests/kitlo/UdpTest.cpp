/*
 * Sends datagrams between sockets on this machine: a broadcast reaches two sockets bound to one
 * port, and each answers the sender it was told of. A second case checks that the restriction to
 * this machine refuses other addresses and lookups.
 */
#include <gmock/gmock.h>

#include <stdexcept>

#include "kitlo/net/LocalNetwork.h"
#include "kitlo/net/Socket.h"
#include "kitlo/net/UdpSocket.h"

namespace Qel::KitloCore {
namespace {

using testing::ElementsAre;

std::string Text(std::optional<std::span<const uint8_t>> datagram) {
  return datagram ? std::string(datagram->begin(), datagram->end()) : "nothing";
}

std::span<const uint8_t> Datagram(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST(Udp, ABroadcastReachesEverySocketOnThePortAndIsAnswered) {
  const int port = UdpSocket().Port();  // free a moment ago
  UdpSocket first(port), second(port), asking;
  UdpSocket::Sender from;
  EXPECT_EQ(Text(first.Receive(from)), "nothing") << "and nobody waited for it";

  for (const std::string& address : LocalNetwork::BroadcastAddresses())
    EXPECT_TRUE(asking.Send(Datagram("who is there?"), address, port));
  // Both sockets get the same broadcast. from names the asker until the reply has gone out; the
  // next Receive overwrites it with the answering side.
  for (UdpSocket* socket : {&first, &second}) {
    EXPECT_EQ(Text(socket->Receive(from, 5000)), "who is there?");
    EXPECT_EQ(from.Address, "127.0.0.1");
    EXPECT_EQ(from.Port, asking.Port());
    EXPECT_TRUE(socket->Send(Datagram("me"), from.Address, from.Port));
    EXPECT_EQ(Text(asking.Receive(from, 5000)), "me");
    EXPECT_EQ(from.Port, port);
  }
}

TEST(Udp, KeptToThisMachineNothingLeavesIt) {
  ASSERT_TRUE(LocalNetwork::IsKeptToThisMachine()) << "every test program begins so";
  EXPECT_THAT(LocalNetwork::BroadcastAddresses(), ElementsAre("127.255.255.255"));
  EXPECT_THAT(LocalNetwork::Addresses(), ElementsAre());
  // Send reports a refusal by returning false and takes only numeric addresses; LookUpAddress
  // throws instead, and its result is fetched through get().
  EXPECT_FALSE(UdpSocket().Send(Datagram("hello"), "192.0.2.1", 9));
  EXPECT_FALSE(UdpSocket().Send(Datagram("hello"), "localhost", 9)) << "names are not looked up";
  EXPECT_EQ(LookUpAddress("localhost").get(), "127.0.0.1");
  EXPECT_THROW(LookUpAddress("example.org").get(), std::runtime_error) << "a name server is elsewhere";
}

}  // namespace
}  // namespace Qel::KitloCore
