/*
 * Runs one TCP connection with a thread that receives and one that sends. The state goes from Idle
 * through Connecting, Connected and Closing to Closed, and back to Idle if connecting fails;
 * whoever wins the exchange of the state does the work of that step. Send only queues frames under
 * _lock, and SendLoop takes them in batches. _wake tells the sender about new frames, and Close
 * and Finish about an empty queue. Threads are joined only in the destructor.
 */
#include "kitlo/net/MultiplayerTcpClient.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <stdexcept>

#include "kitlo/messages/Message.h"

namespace Qel::KitloCore {

MultiplayerTcpClient::MultiplayerTcpClient(std::string host, int port, bool fixedSize)
    : _host(std::move(host)), _port(port), _socketStream(fixedSize) {}

// The state changes under the lock, so the sender cannot miss it between its test and its wait.
// Shutdown then ends a blocked recv or send, without which the joins could hang. Do not destroy
// the client from a handler that runs on one of its threads, as a thread cannot join itself.
MultiplayerTcpClient::~MultiplayerTcpClient() {
  {
    std::lock_guard lock(_lock);
    _state = State::Closed;
  }
  _wake.notify_all();
  _socket.Shutdown();
  if (_receiver.joinable()) _receiver.join();
  if (_sender.joinable()) _sender.join();
}

// Connects step by step, so that Close can end it: nothing wakes a thread that is blocked in connect().
Socket MultiplayerTcpClient::OpenSocket() {
  sockaddr_in address = ResolveAddress(_host, _port, [this] { return _state == State::Connecting; });
  Socket socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  if (socket.Handle() < 0) ThrowSocketError("socket");
  PrepareConnection(socket);
  ConfineConnection(socket);
  if (connect(socket.Handle(), reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
    // A connect that does not block reports EINPROGRESS as its normal start.
    if (errno != EINPROGRESS) ThrowSocketError("connect");
    pollfd wait{socket.Handle(), POLLOUT, 0};
    // Waits in steps of 20 ms, so a Close is noticed soon after it changes the state.
    while (_state == State::Connecting && poll(&wait, 1, 20) <= 0) {
    }
    socklen_t size = sizeof errno;
    int failure = 0;
    // Being writable only means that the attempt is over; whether it worked has to be asked for.
    getsockopt(socket.Handle(), SOL_SOCKET, SO_ERROR, &failure, &size);
    if (failure != 0) {
      errno = failure;
      ThrowSocketError("connect");
    }
  }
  // Both loops count on recv and send that wait, so the socket must block again.
  fcntl(socket.Handle(), F_SETFL, fcntl(socket.Handle(), F_GETFL) & ~O_NONBLOCK);
  return socket;
}

void MultiplayerTcpClient::Connect() {
  State expected = State::Idle;
  // Only an idle client starts; a second call returns without effect.
  if (!_state.compare_exchange_strong(expected, State::Connecting)) return;
  try {
    _socket = OpenSocket();
  } catch (const std::exception& failure) {
    expected = State::Connecting;
    // Back in Idle, Connect can be tried again. If Close came first, it has raised OnClose itself,
    // and no error follows.
    if (_state.compare_exchange_strong(expected, State::Idle)) OnError.Raise(failure.what(), "");
    return;
  }
  expected = State::Connecting;
  if (!_state.compare_exchange_strong(expected, State::Connected)) return;  // closed meanwhile
  // The threads start before OnOpen is raised, so a first message can arrive ahead of it.
  _receiver = std::thread([this] { ReceiveLoop(); });
  _sender = std::thread([this] { SendLoop(); });
  OnOpen.Raise();
}

void MultiplayerTcpClient::ReceiveLoop() {
  std::vector<uint8_t> buffer(64 * 1024);
  try {
    while (_state == State::Connected) {
      ssize_t count = recv(_socket.Handle(), buffer.data(), buffer.size(), 0);
      if (count < 0 && errno == EINTR) continue;
      // After a Close the result of recv is no error, so the loop leaves without a report.
      if (_state != State::Connected) return;
      if (count < 0) ThrowSocketError("recv");
      if (count == 0) throw std::runtime_error("Read 0 bytes!");
      _lastReceived = std::chrono::steady_clock::now();
      std::span<const uint8_t> received(buffer.data(), static_cast<size_t>(count)), message;
      // One recv can bring several frames or part of one. The state is tested between them, so a
      // handler that closes the client gets no further message. The span points into buffers that
      // are used again, so a handler must copy what it keeps.
      for (size_t offset = 0; _state == State::Connected && _socketStream.TryReceive(received, offset, message);) {
        OnMessage.Raise(message);
      }
      _isReceivingMessage = _socketStream.HasPart();
    }
  } catch (const std::exception& failure) {
    OnError.Raise(failure.what(), "Msg version = " + std::to_string(buffer[5]) +
                                      " Msg type = " + ToString(static_cast<MessageType>(buffer[6])));
  }
  // Reached at the end of the stream and after an error alike, so Finish does not wait for more.
  std::lock_guard lock(_lock);
  _hasReceivedAll = true;
  _wake.notify_all();
}

void MultiplayerTcpClient::Send(std::span<const uint8_t> serialized) {
  {
    std::lock_guard lock(_lock);
    if (!_canSend) return;
    MultiplayerSocketStream::PackMessage(serialized, _framesToSend);
  }
  _wake.notify_all();
}

void MultiplayerTcpClient::SendTogether(std::span<const std::vector<uint8_t>> messages) {
  {
    std::lock_guard lock(_lock);
    if (!_canSend) return;
    // Each message but the last is marked as having a next one: three messages get 1, 1, 0. One
    // lock for all keeps other messages from coming between them.
    for (const std::vector<uint8_t>& message : messages)
      MultiplayerSocketStream::PackMessage(message, _framesToSend, &message != &messages.back());
  }
  _wake.notify_all();
}

void MultiplayerTcpClient::SendLoop() {
  std::vector<uint8_t> frames;
  std::unique_lock lock(_lock);
  for (;;) {
    _isSending = false;
    if (_framesToSend.empty()) _wake.notify_all();  // Close may wait for this
    _wake.wait(lock, [this] { return !_framesToSend.empty() || _state != State::Connected; });
    // While Closing, frames in the queue are still sent; only Closed drops them.
    if (_framesToSend.empty() || _state == State::Closed) return;
    frames.clear();
    // Takes the whole queue at once and leaves the cleared vector in its place, so its memory is
    // used again.
    frames.swap(_framesToSend);
    _isSending = true;
    // Sending can block for long, so it is done without the lock and Send stays free to queue
    // more.
    lock.unlock();
    for (size_t sent = 0; sent < frames.size();) {
      // The system may take only a part, hence the loop. MSG_NOSIGNAL turns a broken connection
      // into an error instead of a signal that would end the process.
      ssize_t count = send(_socket.Handle(), frames.data() + sent, frames.size() - sent, MSG_NOSIGNAL);
      if (count >= 0) {
        sent += static_cast<size_t>(count);
      } else if (errno != EINTR) {
        // The text is made first, before other calls can change errno.
        std::string failure = SocketError(errno);
        lock.lock();
        _isSending = _canSend = false;
        _framesToSend.clear();
        _wake.notify_all();  // Finish may wait for this
        // Unlocked before the error is raised, since a handler may call Send, which takes the same
        // lock.
        lock.unlock();
        if (_state == State::Connected) OnError.Raise(failure, "while sending");
        return;
      }
    }
    lock.lock();
  }
}

// Lets the queue run empty, then ends only the sending direction, so that the other side can still
// answer until it closes. Both waits share one end time, so together they take no longer than the
// patience given.
void MultiplayerTcpClient::Finish(std::chrono::milliseconds patience) {
  const auto end = std::chrono::steady_clock::now() + patience;
  if (_state == State::Connected) {
    std::unique_lock lock(_lock);
    _wake.wait_until(lock, end, [this] { return !_isSending && _framesToSend.empty(); });
    if (!_hasReceivedAll) shutdown(_socket.Handle(), SHUT_WR);
    _wake.wait_until(lock, end, [this] { return _hasReceivedAll; });
  }
  Close();
}

void MultiplayerTcpClient::Close() {
  State before = _state;
  do {
    // The exchange may fail and load a new state into before, so it is tested again each time.
    // Only one caller gets past this loop.
    if (before == State::Closing || before == State::Closed) return;
  } while (!_state.compare_exchange_weak(before, before == State::Connected ? State::Closing : State::Closed));
  if (before == State::Idle) return;
  // There are no threads yet; Connect finds the changed state and gives up by itself.
  if (before == State::Connecting) return OnClose.Raise("OK");
  {
    std::unique_lock lock(_lock);
    _wake.notify_all();
    // Gives the sender up to 100 ms for the last frames before Closed stops it.
    _wake.wait_for(lock, std::chrono::milliseconds(100), [this] { return !_isSending && _framesToSend.empty(); });
    _state = State::Closed;
  }
  // Ends a blocked recv. The threads are not joined here, so a handler on one of them may call
  // Close.
  std::string reason = _socket.Shutdown();
  _wake.notify_all();
  OnClose.Raise(reason);
}

}  // namespace Qel::KitloCore
