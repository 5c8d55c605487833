/*
 * Runs the TCP client and server against each other on this machine, after testing the framing
 * that both ends share by itself. The fixture starts a server on a port the system picks and turns
 * the events of both sides into two logs. A test acts, waits until a log holds enough entries and
 * compares them, since the events come from other threads. Two cases put a bare socket in place of
 * one end, for a peer that reads late or not at all.
 */
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <condition_variable>
#include <future>
#include <mutex>
#include <thread>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/net/MultiplayerTcpClient.h"
#include "kitlo/net/ServerPing.h"
#include "kitlo/net/Socket.h"
#include "kitlo/net/TcpServerAsync.h"

namespace Qel::KitloCore {
namespace {

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(Frames, ArriveOnceHoweverTheyAreCut) {
  Bytes frames = {7};  // any first byte will do
  Bytes first = MultiplayerSocketStream::PackMessage(Bytes{1, 2, 3});
  // One byte that is 0 here, the payload's length in four bytes with the lowest first, then the
  // payload: 3, 0, 0, 0 announces 1, 2, 3.
  EXPECT_THAT(first, ElementsAre(0, 3, 0, 0, 0, 1, 2, 3));
  frames.insert(frames.end(), first.begin() + 1, first.end());
  MultiplayerSocketStream::PackMessage(Bytes{}, frames);
  MultiplayerSocketStream::PackMessage(Bytes(300, 9), frames);

  // The frames take 8, 5 and 305 bytes, 318 together. Pieces of one byte cut through every header,
  // and the last round hands over all three frames at once.
  for (size_t piece = 1; piece <= frames.size(); ++piece) {
    MultiplayerSocketStream stream(false);
    std::vector<Bytes> messages;
    for (size_t at = 0; at < frames.size(); at += piece) {
      auto received = std::span(frames).subspan(at, std::min(piece, frames.size() - at));
      std::span<const uint8_t> message;
      // The stream keeps an unfinished frame between calls, so offset starts at 0 for each piece.
      // The return value ends the loop, not the message's size, because an empty message counts
      // too.
      for (size_t offset = 0; stream.TryReceive(received, offset, message);) {
        messages.emplace_back(message.begin(), message.end());
      }
    }
    EXPECT_THAT(messages, ElementsAre(Bytes{1, 2, 3}, Bytes{}, Bytes(300, 9))) << "in pieces of " << piece;
  }
}

TEST(Frames, TellWhetherTheNextOneBelongsToThem) {
  Bytes frames = {7, 1, 0, 0, 0, 1};  // earlier versions looked at no first byte
  MultiplayerSocketStream::PackMessage(Bytes{2}, frames, true);
  MultiplayerSocketStream::PackMessage(Bytes{3}, frames);
  MultiplayerSocketStream stream(false);
  std::vector<bool> haveNext;
  std::span<const uint8_t> message;
  for (size_t offset = 0; stream.TryReceive(frames, offset, message);) haveNext.push_back(stream.HasNext());
  EXPECT_THAT(haveNext, ElementsAre(false, true, false));
}

TEST(Frames, ImpossibleLengthsAreRefused) {
  std::span<const uint8_t> message;
  size_t offset = 0;
  // Four bytes of 0xFF make a length of -1. Below, 1 and 0x40 make 1 + 64 * 256 = 16385, which a
  // stream built with true refuses.
  EXPECT_THROW(MultiplayerSocketStream(false).TryReceive(Bytes{0, 0xFF, 0xFF, 0xFF, 0xFF}, offset, message),
               RecordError);
  offset = 0;
  EXPECT_THROW(MultiplayerSocketStream(true).TryReceive(Bytes{0, 1, 0x40, 0, 0}, offset, message), RecordError);
}

class Log {  // what happened, in order, from any thread
 public:
  void Add(std::string entry) {
    std::lock_guard lock(_lock);
    _entries.push_back(std::move(entry));
    _changed.notify_all();
  }
  // Returns after count entries or ten seconds, whichever comes first, so a missing event shows as
  // a failed comparison and not as a hang. The result may hold more than count entries, and
  // Wait(0) gives what is there at once.
  std::vector<std::string> Wait(size_t count) {
    std::unique_lock lock(_lock);
    _changed.wait_for(lock, std::chrono::seconds(10), [&] { return _entries.size() >= count; });
    return _entries;
  }

 private:
  std::mutex _lock;
  std::condition_variable _changed;
  std::vector<std::string> _entries;
};

struct QuietLogger : ITcpLogger {  // in place of the standard output
  void LogError(const std::string&) override {}
};

struct TcpFixture : testing::Test {
  TcpFixture() {
    Server.RegisterLogger(std::make_shared<QuietLogger>());
    // The handlers must be in place before the session listens, or its first bytes could pass
    // unheard. "connected" is logged last: whoever has waited for it finds Session set.
    _subscriptions.push_back(Server.OnConnect.Subscribe([this](const std::shared_ptr<ITcpSessionAsync>& session) {
      Session = session;
      Follow(*session, ServerLog);
      session->StartListening();
      ServerLog.Add("connected");
    }));
    Server.StartListening();
  }

  // The log is held by reference and must outlive the subscriptions. All sessions share one
  // Stream, so frames of several clients have to arrive whole, or their parts would be joined
  // across connections.
  void Follow(ITcpSessionAsync& session, Log& log) {
    _subscriptions.push_back(session.OnReceive.Subscribe([&log, this](std::span<const uint8_t> bytes) {
      std::span<const uint8_t> message;
      for (size_t offset = 0; Stream.TryReceive(bytes, offset, message);) {
        log.Add(std::string(message.begin(), message.end()));
      }
    }));
    _subscriptions.push_back(session.OnError.Subscribe([&log](const std::string& text) { log.Add("error " + text); }));
    _subscriptions.push_back(session.OnClose.Subscribe([&log] { log.Add("closed"); }));
  }

  // Like Follow, this appends to _subscriptions without a lock, and Follow runs on the server's
  // thread. Make a client before any is connecting, or once "connected" has been logged for the
  // last one.
  std::unique_ptr<MultiplayerTcpClient> MakeClient(int port) {
    auto client = std::make_unique<MultiplayerTcpClient>("localhost", port, false);
    _subscriptions.push_back(client->OnOpen.Subscribe([this] { ClientLog.Add("open"); }));
    _subscriptions.push_back(client->OnMessage.Subscribe(
        [this](std::span<const uint8_t> message) { ClientLog.Add(std::string(message.begin(), message.end())); }));
    _subscriptions.push_back(client->OnError.Subscribe(
        [this](const std::string& text, const std::string&) { ClientLog.Add("error " + text); }));
    _subscriptions.push_back(
        client->OnClose.Subscribe([this](const std::string& text) { ClientLog.Add("closed " + text); }));
    return client;
  }

  static Bytes Of(std::string_view text) { return {text.begin(), text.end()}; }

 private:
  std::vector<Engine::Subscription> _subscriptions;  // outlives the server, whose thread adds to it

 public:
  Log ServerLog, ClientLog;
  MultiplayerSocketStream Stream{false};
  std::shared_ptr<ITcpSessionAsync> Session;
  // Declared last and so destroyed first, while the logs, Stream and Session that its handlers use
  // still exist. Port 0 lets the system choose; tests ask Port() for the result.
  TcpServerAsync Server{"localhost", 0};
};
using Tcp = TcpFixture;

TEST_F(Tcp, MessagesKeepTheirOrderBothWays) {
  auto client = MakeClient(Server.Port());
  client->Send(Of("early"));
  client->Connect();
  EXPECT_THAT(ClientLog.Wait(1), ElementsAre("open"));
  client->Send(Of("late"));
  EXPECT_THAT(ServerLog.Wait(3), ElementsAre("connected", "early", "late"));

  std::string large(5'000'000, 'x');  // more than the system takes at once
  Session->Send(MultiplayerSocketStream::PackMessage(Of(large)));
  Session->Send(MultiplayerSocketStream::PackMessage(Of("after")));
  EXPECT_THAT(ClientLog.Wait(3), ElementsAre("open", large, "after"));

  EXPECT_EQ(Session->Address(), "127.0.0.1");
  EXPECT_EQ(Session->Waiting(), 0u);

  client->Send(Of("bye"));
  client->Close();
  client->Close();
  EXPECT_THAT(ClientLog.Wait(4).back(), "closed OK");
  EXPECT_THAT(ServerLog.Wait(6), ElementsAre("connected", "early", "late", "bye", "error read 0 bytes", "closed"));
  Session->Send(Of("too late"));
  EXPECT_EQ(ServerLog.Wait(7).back(), "error can't send message to already closed socket");
  EXPECT_EQ(ClientLog.Wait(0).size(), 4u);
}

TEST_F(Tcp, ClientSurvivesPeersThatVanishOrTalkNonsense) {
  auto client = MakeClient(Server.Port());
  client->Connect();
  ServerLog.Wait(1);
  Session->Close();
  EXPECT_THAT(ClientLog.Wait(2), ElementsAre("open", "error Read 0 bytes!"));
  client->Close();

  auto second = MakeClient(Server.Port());
  second->Connect();
  ServerLog.Wait(3);
  // After the first byte, the next four read as a length of -1, so the client reports an error
  // instead of waiting for more.
  Session->Send(Bytes(1000, 0xFF));
  EXPECT_THAT(ClientLog.Wait(5).back(), HasSubstr("a frame of -1 bytes"));
}

TEST_F(Tcp, BothSidesTellWhatIsOnItsWay) {
  auto client = MakeClient(Server.Port());
  client->Connect();
  ServerLog.Wait(1);
  EXPECT_EQ(client->LastReceived().time_since_epoch().count(), 0) << "nothing came yet";

  Bytes frame = MultiplayerSocketStream::PackMessage(Of("long"));
  // The frame has nine bytes: five of header and four letters. Seven leave the client with the
  // length known and "ng" still to come.
  Session->Send(std::span(frame).first(7));
  while (!client->IsReceivingMessage()) std::this_thread::yield();
  const auto begun = client->LastReceived();
  EXPECT_NE(begun.time_since_epoch().count(), 0);
  Session->Send(std::span(frame).subspan(7));
  EXPECT_THAT(ClientLog.Wait(2), ElementsAre("open", "long"));
  while (client->IsReceivingMessage()) std::this_thread::yield();
  EXPECT_GT(client->LastReceived(), begun);

  // Holds up the client's reading until the server has logged "connected" and both "go on".
  // Meanwhile the system's buffers fill and the rest stays in Waiting, which is below the full
  // size because a part has already left.
  Engine::Subscription stuck = client->OnMessage.Subscribe([&](auto) { ServerLog.Wait(3); });
  Session->Send(frame);
  Session->Send(MultiplayerSocketStream::PackMessage(Bytes(15'000'000)));
  EXPECT_GT(Session->Waiting(), 1'000'000u) << "the client takes nothing";
  EXPECT_LT(Session->Waiting(), 15'000'000u);
  client->Send(Of("go on"));
  client->Send(Of("go on"));
}

// The other side talks on, so that something unread has arrived when the server ends.
TEST(TcpServer, WhatItHasSentArrivesAfterItsEnd) {
  constexpr int LINES = 100;
  const Socket client(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  {
    std::promise<std::shared_ptr<ITcpSessionAsync>> connected;
    TcpServerAsync server("localhost", 0);
    const Engine::Subscription connects = server.OnConnect.Subscribe(
        [&](const std::shared_ptr<ITcpSessionAsync>& session) { connected.set_value(session); });
    server.StartListening();
    const sockaddr_in there = ResolveAddress("127.0.0.1", server.Port());
    ASSERT_EQ(connect(client.Handle(), reinterpret_cast<const sockaddr*>(&there), sizeof there), 0);
    // Nothing calls StartListening on this session, so the byte stays unread. Linux resets a
    // connection closed in that state, and a reset can cost the peer data that it hasn't read yet.
    ASSERT_EQ(send(client.Handle(), "x", 1, MSG_NOSIGNAL), 1);
    const std::shared_ptr<ITcpSessionAsync> session = connected.get_future().get();
    for (int i = 0; i < LINES; ++i) session->Send(Bytes(10));
  }
  // One byte more than the 1000 expected: a surplus would show, and after all 1000 recv still asks
  // for one byte. A request for none would return 0 and look like the end.
  Bytes received(LINES * 10 + 1);
  size_t count = 0;
  for (ssize_t part; (part = recv(client.Handle(), received.data() + count, received.size() - count, 0)) > 0;)
    count += size_t(part);
  EXPECT_EQ(count, size_t(LINES * 10));
}

// The line breaks while the client waits until everything has been sent. Whoever joins a friend anew waits for that.
TEST_F(Tcp, FinishingEndsWithTheLine) {
  constexpr std::chrono::seconds PATIENCE(30);
  const Socket listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  sockaddr_in here = ResolveAddress("127.0.0.1", 0);
  socklen_t size = sizeof here;
  ASSERT_EQ(bind(listener.Handle(), reinterpret_cast<const sockaddr*>(&here), size), 0);
  ASSERT_EQ(listen(listener.Handle(), 1), 0);
  getsockname(listener.Handle(), reinterpret_cast<sockaddr*>(&here), &size);
  auto client = MakeClient(ntohs(here.sin_port));
  client->Connect();
  Socket silent(accept(listener.Handle(), nullptr, nullptr));
  client->Send(Bytes(15'000'000));  // more than the system takes
  // Ends only what the client receives. Its own bytes are still stuck, as nobody reads them, so
  // Finish has something to wait for.
  shutdown(silent.Handle(), SHUT_WR);
  ClientLog.Wait(2);  // nothing comes any more, which also wakes whoever waits
  auto finishing = std::async(std::launch::async, [&] { client->Finish(PATIENCE); });
  // Gives Finish time to start waiting before the line breaks. The check allows 15 of its 30
  // seconds, so running out of patience can't pass for success.
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  silent = Socket();
  EXPECT_EQ(finishing.wait_for(PATIENCE / 2), std::future_status::ready);
}

TEST_F(Tcp, APingTimesTheServerWhileItAnswers) {
  const ServerPing ping("localhost", Server.Port()), nobody("localhost", 1);
  for (int i = 0; i < 10'000 && ping.Milliseconds() < 0; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  EXPECT_GE(ping.Milliseconds(), 0);
  EXPECT_LT(nobody.Milliseconds(), 0);
}

TEST_F(Tcp, ARefusedConnectionIsNamed) {
  int port = Server.Port();
  Server.Close();
  auto client = MakeClient(port);
  client->Connect();
  EXPECT_THAT(ClientLog.Wait(1),
              ElementsAre(HasSubstr("No connection could be made because the target machine actively refused it")));
  client->Close();
  EXPECT_EQ(ClientLog.Wait(0).size(), 1u) << "there was nothing to close";
}

TEST_F(Tcp, ThePortIsFreeAgainAfterClosing) {
  TcpServerAsync taken("localhost", Server.Port());
  testing::internal::CaptureStdout();
  EXPECT_THROW(taken.StartListening(), std::runtime_error);
  const std::string sentence = "Port " + std::to_string(Server.Port()) + " is taken.";
  EXPECT_THAT(testing::internal::GetCapturedStdout(), AllOf(HasSubstr("[ERROR] ["), HasSubstr(sentence)));

  auto client = MakeClient(Server.Port());
  client->Connect();
  ServerLog.Wait(1);
  // Closing frees the port but leaves the open connection alone. next has no handlers, so "still
  // here" can only come through the old session.
  Server.Close();
  TcpServerAsync next("localhost", Server.Port());
  EXPECT_NO_THROW(next.StartListening());
  client->Send(Of("still here"));
  EXPECT_EQ(ServerLog.Wait(2).back(), "still here");
}

// All speak at once, and it takes long to deal with each of them, and longest with the one who comes first.
TEST_F(Tcp, WhoComesFirstIsHeardBetweenTheOthers) {
  constexpr size_t OTHERS = 20, FIRST_WORDS = 15;
  std::promise<void> allHaveSpoken;
  const std::shared_future<void> begin = allHaveSpoken.get_future().share();
  std::vector<Engine::Subscription> working;
  auto connecting = Server.OnConnect.Subscribe([&](const std::shared_ptr<ITcpSessionAsync>& session) {
    // Five bytes of header and five letters make 10, for "other" too, so Turn equals one frame of
    // either kind.
    session->Turn = MultiplayerSocketStream::PackMessage(Of("first")).size();
    working.push_back(session->OnReceive.Subscribe([begin](auto) {
      begin.wait();
      std::this_thread::sleep_for(std::chrono::milliseconds(12));
    }));
  });
  std::vector<std::unique_ptr<MultiplayerTcpClient>> clients;
  for (size_t i = 0; i <= OTHERS; ++i) {
    clients.push_back(MakeClient(Server.Port()));
    clients.back()->Connect();
    ServerLog.Wait(i + 1);
  }
  // Session is the last to have connected, so it belongs to clients[OTHERS]. The others send
  // before him, so he would be heard last if mere arrival decided.
  Session->ComeFirst();
  auto workingLong =
      Session->OnReceive.Subscribe([](auto) { std::this_thread::sleep_for(std::chrono::milliseconds(40)); });
  for (size_t i = 0; i < OTHERS; ++i) clients[i]->Send(Of("other"));
  for (size_t i = 0; i < FIRST_WORDS; ++i) clients[OTHERS]->Send(Of("first"));
  std::this_thread::sleep_for(std::chrono::milliseconds(100));  // until all of it has arrived
  allHaveSpoken.set_value();
  const std::vector<std::string> heard = ServerLog.Wait(OTHERS + 1 + OTHERS + FIRST_WORDS);
  // The log starts with 21 "connected" entries, so an index below 31 means that at most 9 of the
  // 20 others were heard before him.
  EXPECT_LT(std::ranges::find(heard, "first") - heard.begin(), ptrdiff_t(OTHERS + 1 + OTHERS / 2));
  EXPECT_EQ(heard.back(), "first") << "the others wait for all that he says";
}

TEST_F(Tcp, AThrowingHandlerEndsOnlyItsConnection) {
  // Subscribed after the fixture's handler, which has therefore logged "connected" before this one
  // throws. The count lets every later connection through.
  auto thrower = Server.OnConnect.Subscribe([count = 0](auto&) mutable {
    if (count++ == 0) throw std::runtime_error("no seat");
  });
  auto first = MakeClient(Server.Port()), second = MakeClient(Server.Port());
  testing::internal::CaptureStdout();
  first->Connect();
  EXPECT_THAT(ServerLog.Wait(3), ElementsAre("connected", HasSubstr("no seat"), "closed"));
  testing::internal::GetCapturedStdout();
  second->Connect();
  second->Send(Of("hello"));
  EXPECT_EQ(ServerLog.Wait(5).back(), "hello");
}

}  // namespace
}  // namespace Qel::KitloCore
