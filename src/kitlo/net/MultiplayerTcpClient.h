// One outgoing connection that carries framed messages.
//
//   MultiplayerTcpClient client(host, port, false);
//   client.OnMessage.Add(...);     // all four events first
//   client.Connect();              // blocks: call it on a worker
//   client.Send(PingMessage{.UserId = id}.Serialize(version));
//   client.Close();
//
// Serves one connection; make a new client to connect again. Send and Close may be called from any thread, also before
// the connection is open. Destroy the client when Connect has returned, and not from one of its handlers.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/Namespace.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/Socket.h"

namespace Qel::KitloCore {

class MultiplayerTcpClient {
 public:
  MultiplayerTcpClient(std::string host, int port, bool fixedSize);
  ~MultiplayerTcpClient();

  Engine::Event<> OnOpen;  // on the thread of Connect; the first message may come before it returns
  // What went wrong, and details for the log. Nothing closes by itself: the owner calls Close.
  Engine::Event<const std::string&, const std::string&> OnError;
  // One payload after another, in order, on a thread of the client. The bytes are valid during the call.
  Engine::Event<std::span<const uint8_t>> OnMessage;
  Engine::Event<const std::string&> OnClose;  // "OK" or what went wrong; on the thread of Close

  void Connect();
  void Send(std::span<const uint8_t> serialized);                     // returns at once
  void SendTogether(std::span<const std::vector<uint8_t>> messages);  // count as a whole: MultiplayerSocketStream.h
  // When bytes came last, and whether they left a message unfinished: on a slow line a long one takes its time. Both
  // from any thread.
  std::chrono::steady_clock::time_point LastReceived() const { return _lastReceived; }
  bool IsReceivingMessage() const { return _isReceivingMessage; }
  void Close();  // sends queued messages for up to 0.1 s; without a connection, it only prevents Connect
  // Waits until everything has been sent and the other side has read it and hung up, then closes. The plain Close may
  // cost the last messages, when there are bytes that we have not read.
  void Finish(std::chrono::milliseconds patience);

 private:
  enum class State { Idle, Connecting, Connected, Closing, Closed };

  Socket OpenSocket();
  void ReceiveLoop();
  void SendLoop();

  const std::string _host;
  const int _port;
  MultiplayerSocketStream _socketStream;
  std::atomic<State> _state = State::Idle;
  Socket _socket;  // set before the state becomes Connected

  std::mutex _lock;
  std::condition_variable _wake;
  std::vector<uint8_t> _framesToSend;        // guarded by _lock
  bool _isSending = false, _canSend = true;  // guarded by _lock
  bool _hasReceivedAll = false;              // guarded by _lock

  std::atomic<std::chrono::steady_clock::time_point> _lastReceived{};  // the clock's beginning: none yet
  std::atomic<bool> _isReceivingMessage = false;
  std::thread _receiver, _sender;
};

}  // namespace Qel::KitloCore
