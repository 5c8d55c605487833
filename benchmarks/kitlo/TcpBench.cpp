/*
 * Measures how fast framed messages pass through a local connection. This thread sends; the
 * handlers of the receiving end add up the bytes and wake it. Towards the client, the session
 * sends packed messages and the client reports them whole; towards the server, the handler cuts
 * the received bytes into messages itself.
 */
#include <benchmark/benchmark.h>

#include <atomic>

#include "kitlo/net/MultiplayerTcpClient.h"
#include "kitlo/net/TcpServerAsync.h"

namespace Qel::KitloCore {
namespace {

// One framed message after another through the loopback, both ends in this process.
void FramedTcp(benchmark::State& state, bool toClient) {
  std::shared_ptr<ITcpSessionAsync> session;
  std::atomic<int64_t> received = 0;
  std::atomic<bool> isConnected = false;
  MultiplayerSocketStream stream(false);
  // Port 0 lets the system choose a free one, which the client asks for once the server listens.
  TcpServerAsync server("localhost", 0);
  auto connect = server.OnConnect.Subscribe([&](const std::shared_ptr<ITcpSessionAsync>& accepted) {
    session = accepted;
    // Set after the session, so whoever sees the flag also sees the session.
    isConnected = true;
  });
  server.StartListening();
  MultiplayerTcpClient client("localhost", server.Port(), false);
  auto count = [&](std::span<const uint8_t> message) {
    received += static_cast<int64_t>(message.size());
    received.notify_one();
  };
  auto atClient = client.OnMessage.Subscribe(count);
  client.Connect();
  while (!isConnected) std::this_thread::yield();
  auto atServer = session->OnReceive.Subscribe([&](std::span<const uint8_t> bytes) {
    std::span<const uint8_t> message;
    for (size_t offset = 0; stream.TryReceive(bytes, offset, message);) count(message);
  });
  // Only after subscribing, so that no bytes arrive unheard.
  session->StartListening();

  std::vector<uint8_t> message(static_cast<size_t>(state.range(0)), 7);
  // 4 MiB, or 128 messages of 32768 bytes.
  const int64_t window = 4 << 20;  // bytes sent, but not received yet
  int64_t sent = 0;
  for (auto _ : state) {
    toClient ? session->Send(MultiplayerSocketStream::PackMessage(message)) : client.Send(message);
    sent += state.range(0);
    for (int64_t now = received; sent - now > window; now = received) received.wait(now);
  }
  for (int64_t now = received; now < sent; now = received) received.wait(now);
  state.SetBytesProcessed(sent);
  session->Close();  // first, or the server reports a client that has vanished
  client.Close();
}

BENCHMARK_CAPTURE(FramedTcp, ToClient, true)->Arg(100)->Arg(32768)->UseRealTime();
BENCHMARK_CAPTURE(FramedTcp, ToServer, false)->Arg(100)->Arg(32768)->UseRealTime();

}  // namespace
}  // namespace Qel::KitloCore
