/*
 * Runs a TCP server on one thread that waits in epoll for the listener, a wake-up event and the
 * sessions. Accept gives a connection its number and session and raises OnConnect; later events
 * carry that number, Serve finds the session by it, and OnReady sends what waits and passes
 * received bytes to OnReceive. Send tries the socket at once and queues only what the system does
 * not take. Where two locks are held, that of Watch is taken before that of a session, and
 * handlers run under neither.
 */
#include "kitlo/net/TcpServerAsync.h"

#include <arpa/inet.h>
#include <linux/sockios.h>
#include <netinet/in.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <deque>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <unordered_map>

#include "kitlo/net/LocalNetwork.h"
#include "kitlo/net/Socket.h"

namespace Qel::KitloCore {

namespace {

constexpr int BACKLOG = 10000;
constexpr size_t BUFFER_SIZE = 64 * 1024;

using LoggerList = std::vector<std::shared_ptr<ITcpLogger>>;

void Log(const LoggerList& loggers, const std::string& message) {
  for (const auto& logger : loggers) logger->LogError(message);
}

class TcpSessionAsync;

// What the thread of the server waits for. Events carry the number of a session; one that is gone is not found.
struct Watch {
  Socket Epoll{epoll_create1(EPOLL_CLOEXEC)};
  Socket First{epoll_create1(EPOLL_CLOEXEC)};  // sessions with priority, which are in Epoll too
  std::mutex Lock;
  std::unordered_map<uint64_t, std::shared_ptr<TcpSessionAsync>> Sessions;
};

class TcpSessionAsync : public ITcpSessionAsync {
 public:
  TcpSessionAsync(Socket socket, std::string address, uint64_t number, Watch& watch, const LoggerList& loggers)
      : _socket(std::move(socket)), _address(std::move(address)), _number(number), _watch(&watch), _loggers(loggers) {}

  void StartListening() override {
    std::lock_guard lock(_lock);
    _isListening = true;
    UpdateWatch();
  }

  void Send(std::span<const uint8_t> data) override {
    std::string failure;
    {
      std::lock_guard lock(_lock);
      if (!_watch) {
        failure = "can't send message to already closed socket";
      } else if (!_waiting.empty()) {
        // Sent directly, these bytes would overtake those that wait.
        Keep(data);
      } else if (size_t sent = 0; SendNow(data, sent)) {
        // If the system takes 60,000 of 100,000 bytes, the last 40,000 are kept, and UpdateWatch
        // then asks for EPOLLOUT.
        if (sent < data.size()) Keep(data.subspan(sent));
        UpdateWatch();
      } else {
        failure = SocketError(errno);
      }
    }
    // Only after the lock is released: Fail calls Close, which takes it again, and its handlers
    // may call Send.
    if (!failure.empty()) Fail(failure);
  }

  void ComeFirst() override {
    std::lock_guard lock(_lock);
    epoll_event event{EPOLLIN, {.u64 = _number}};
    if (_watch) epoll_ctl(_watch->First.Handle(), EPOLL_CTL_ADD, _socket.Handle(), &event);
  }

  const std::string& Address() const override { return _address; }

  size_t Waiting() override {
    std::lock_guard lock(_lock);
    return _waitingBytes;
  }

  bool IsOnItsWay() {  // bytes that the system has taken, and of which the other side has not told that they are there
    std::lock_guard lock(_lock);
    int bytes = 0;
    return _watch && ioctl(_socket.Handle(), SIOCOUTQ, &bytes) == 0 && bytes > 0;
  }

  void Close() override {
    Watch* watch = nullptr;
    {
      std::lock_guard lock(_lock);
      // Only the first caller gets the pointer, so OnClose is raised once even if two threads
      // close together.
      watch = std::exchange(_watch, nullptr);
      if (!watch) return;
      // Shutdown leaves the handle open, so epoll would not forget it by itself and would go on
      // reporting the hang-up.
      if (_events != 0) epoll_ctl(watch->Epoll.Handle(), EPOLL_CTL_DEL, _socket.Handle(), nullptr);
      epoll_ctl(watch->First.Handle(), EPOLL_CTL_DEL, _socket.Handle(), nullptr);  // nothing happens if it is not there
      // OnReady calls recv without the lock, so the handle must stay taken until the last
      // shared_ptr to the session is gone.
      _socket.Shutdown();
    }
    std::shared_ptr<TcpSessionAsync> self;  // lives until its handlers have run
    {
      // Taken after _lock has been released: LetArrive holds this lock while it asks for the _lock
      // of each session, and the reverse order could deadlock.
      std::lock_guard lock(watch->Lock);
      if (auto found = watch->Sessions.find(_number); found != watch->Sessions.end()) {
        self = std::move(found->second);
        watch->Sessions.erase(found);
      }
    }
    OnClose.Raise();
  }

  void Fail(const std::string& message) {
    Log(_loggers, message);
    OnError.Raise(message);
    Close();
  }

  void OnReady(uint32_t events, std::span<uint8_t> buffer) {  // on the server's thread
    if (events & EPOLLOUT) {
      std::string failure;
      {
        std::lock_guard lock(_lock);
        if (_watch && !SendWaiting()) failure = SocketError(errno);
      }
      if (!failure.empty()) return Fail(failure);
    }
    // Errors and hang-ups go on to recv too, which reports them as a failure or as 0 bytes.
    if (!(events & ~uint32_t{EPOLLOUT})) return;
    // The accepted socket is a blocking one, and a session with priority is reported by both epoll
    // sets, so its bytes may already have been read: without MSG_DONTWAIT the whole server would
    // wait here. What exceeds this turn is reported again, after other sessions have had theirs.
    ssize_t count = recv(_socket.Handle(), buffer.data(), std::min(Turn, buffer.size()), MSG_DONTWAIT);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) return;
    // A Close on another thread also makes recv return 0, and that is no failure to report.
    if (IsClosed()) return;
    if (count < 0) return Fail(SocketError(errno));
    if (count == 0) return Fail("read 0 bytes");
    try {
      OnReceive.Raise(buffer.first(static_cast<size_t>(count)));
    } catch (const std::exception& failure) {
      Fail(failure.what());
    }
  }

 private:
  bool IsClosed() {
    std::lock_guard lock(_lock);
    return !_watch;
  }

  // Gives the system as much as it takes at once; false when the connection is broken.
  bool SendNow(std::span<const uint8_t> data, size_t& sent) const {
    while (sent < data.size()) {
      // Without MSG_NOSIGNAL, writing to a connection that the other side has closed would raise
      // SIGPIPE, which by default ends the process.
      ssize_t count = send(_socket.Handle(), data.data() + sent, data.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
      if (count >= 0) {
        sent += static_cast<size_t>(count);
      } else if (errno != EINTR) {
        // EAGAIN only means that the system's buffer is full; `sent` tells the caller where to go
        // on.
        return errno == EAGAIN;
      }
    }
    return true;
  }

  // Appends to the last block, unless that would have to grow much: of a slow connection much may wait, and one long
  // list would take several times its memory.
  void Keep(std::span<const uint8_t> data) {  // under the lock
    // After 60,000 bytes in the last block, 5000 more still fit into 65,536, while 6000 begin a
    // new one. A message longer than that gets a block of its own.
    if (_waiting.empty() || _waiting.back().size() + data.size() > BUFFER_SIZE) _waiting.emplace_back();
    _waiting.back().insert(_waiting.back().end(), data.begin(), data.end());
    _waitingBytes += data.size();
  }

  bool SendWaiting() {  // under the lock
    while (!_waiting.empty()) {
      const size_t before = _sent;
      if (!SendNow(_waiting.front(), _sent)) return false;
      // SendNow moves _sent on: from 1000 to 5000, 4000 bytes fewer wait.
      _waitingBytes -= _sent - before;
      if (_sent < _waiting.front().size()) break;
      _waiting.pop_front();
      _sent = 0;
    }
    // With an empty queue this drops EPOLLOUT, which would otherwise wake the thread again and
    // again while the socket has room.
    UpdateWatch();
    return true;
  }

  void UpdateWatch() {  // under the lock
    uint32_t events = (_isListening ? uint32_t{EPOLLIN} : 0) | (_waiting.empty() ? 0 : uint32_t{EPOLLOUT});
    if (!_watch || events == _events) return;
    epoll_event event{events, {.u64 = _number}};
    // _events is what Epoll was last told, and 0 means that the socket is not in it. Listening
    // goes from 0 to EPOLLIN and adds it; a first queued block changes it. With nothing to wait
    // for it is removed, as epoll reports hang-ups even for an empty set of events.
    int change = _events == 0 ? EPOLL_CTL_ADD : events == 0 ? EPOLL_CTL_DEL : EPOLL_CTL_MOD;
    epoll_ctl(_watch->Epoll.Handle(), change, _socket.Handle(), &event);
    _events = events;
  }

  const Socket _socket;
  const std::string _address;
  const uint64_t _number;
  std::mutex _lock;
  Watch* _watch;  // null: closed
  const LoggerList _loggers;
  std::deque<std::vector<uint8_t>> _waiting;  // queued messages; of the first one, `_sent` bytes are sent
  size_t _sent = 0, _waitingBytes = 0;
  uint32_t _events = 0;
  bool _isListening = false;
};

}  // namespace

void DefaultTcpLogger::LogError(const std::string& message) {
  std::time_t now = std::time(nullptr);
  std::tm utc;
  char text[32];
  std::strftime(text, sizeof text, "%m/%d/%Y %H:%M:%S", gmtime_r(&now, &utc));
  std::printf("[ERROR] [%s] %s\n", text, message.c_str());
}

struct TcpServerAsync::Core {
  // Sessions share these numbers in the event data. Theirs only count up, so a late event cannot
  // reach a newer session.
  static constexpr uint64_t WAKE = 0, LISTENER = 1;  // sessions count from 2

  TcpServerAsync& Server;
  std::string Ip;
  int Port;
  LoggerList Loggers{std::make_shared<DefaultTcpLogger>()};
  bool HasOwnLogger = false;
  std::atomic<bool> IsRunning = true;  // not closed
  std::atomic<bool> IsEnding = false;
  std::mutex ListenerLock;
  Socket Listener;  // under its lock once the thread runs
  Watch Watched;
  Socket Wake{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
  std::thread Thread;

  void Observe(const Socket& socket, uint64_t number, int change = EPOLL_CTL_ADD) {
    epoll_event event{EPOLLIN, {.u64 = number}};
    epoll_ctl(Watched.Epoll.Handle(), change, socket.Handle(), &event);
  }

  void Open() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(Port));
    const char* every = LocalNetwork::IsKeptToThisMachine() ? LocalNetwork::OWN_ADDRESS : "0.0.0.0";
    // inet_pton knows only digits, so "localhost" has to be translated here.
    const char* ip = Ip.empty() ? every : Ip == "localhost" ? LocalNetwork::OWN_ADDRESS : Ip.c_str();
    if (inet_pton(AF_INET, ip, &address.sin_addr) != 1) throw std::runtime_error("no IP address: " + Ip);

    Socket socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    int reuse = 1;
    socklen_t size = sizeof address;
    if (!socket) ThrowSocketError("socket");
    setsockopt(socket.Handle(), SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof reuse);
    if (bind(socket.Handle(), reinterpret_cast<sockaddr*>(&address), size) != 0) {
      if (errno == EADDRINUSE) throw std::runtime_error("Port " + std::to_string(Port) + " is taken.");
      ThrowSocketError("bind");
    }
    if (listen(socket.Handle(), BACKLOG) != 0) ThrowSocketError("listen");
    // For port 0 the system has chosen one, and Port() is to return that.
    getsockname(socket.Handle(), reinterpret_cast<sockaddr*>(&address), &size);
    Port = ntohs(address.sin_port);
    Listener = std::move(socket);
  }

  void Run() {
    std::vector<uint8_t> buffer(BUFFER_SIZE);
    uint64_t nextNumber = LISTENER + 1;
    bool isPaused = false;  // accepting waits while the system has no room for more connections
    epoll_event events[64];
    using std::chrono::steady_clock;
    constexpr steady_clock::duration BETWEEN_FIRST = std::chrono::milliseconds(10);  // time left to other sessions
    steady_clock::time_point nextFirst;
    while (!IsEnding) {
      // While accepting is paused the listener is not in Epoll, so the wait must end by itself for
      // the lines below to put it back.
      int count = epoll_wait(Watched.Epoll.Handle(), events, std::size(events), isPaused ? 100 : -1);
      if (isPaused) {
        std::lock_guard lock(ListenerLock);
        if (Listener) Observe(Listener, LISTENER);
        isPaused = false;
      }
      for (int i = 0; i < count; ++i) {
        if (events[i].data.u64 == WAKE) continue;
        if (events[i].data.u64 == LISTENER) {
          isPaused = !Accept(nextNumber);
          continue;
        }
        Serve(events[i], buffer);
        const auto begin = steady_clock::now();
        if (begin < nextFirst) continue;
        if (epoll_event first; epoll_wait(Watched.First.Handle(), &first, 1, 0) > 0) Serve(first, buffer);
        const auto end = steady_clock::now();
        // After 4 ms of work for a priority session the next turn comes 10 ms later at the
        // earliest, after 30 ms of work 30 ms later.
        nextFirst = end + std::max(BETWEEN_FIRST, end - begin);  // priority sessions get at most half of the time
      }
    }
  }

  void Serve(const epoll_event& event, std::span<uint8_t> buffer) {
    std::shared_ptr<TcpSessionAsync> session;
    {
      std::lock_guard lock(Watched.Lock);
      // The copied pointer keeps the session alive during OnReady, even if it is closed meanwhile.
      // The lock ends before that, since Close needs it.
      if (auto found = Watched.Sessions.find(event.data.u64); found != Watched.Sessions.end()) session = found->second;
    }
    try {
      if (session) session->OnReady(event.events, buffer);
    } catch (const std::exception& failure) {  // of a handler; the others go on
      Log(Loggers, failure.what());
    }
  }

  // The system throws away what is on its way when a connection is closed on which something unread has come.
  void LetArrive() {
    constexpr int PATIENCE = 500;  // ms
    const auto isAnythingOnItsWay = [this] {
      std::lock_guard lock(Watched.Lock);
      return std::ranges::any_of(Watched.Sessions, [](const auto& session) { return session.second->IsOnItsWay(); });
    };
    for (int i = 0; i < PATIENCE && isAnythingOnItsWay(); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  bool Accept(uint64_t& nextNumber) {  // false: try again in a while
    Socket socket;
    sockaddr_in peer{};
    socklen_t size = sizeof peer;
    {
      // Keeps Close from closing the handle during accept4. The listener is non-blocking, so the
      // lock is not held for long even if the peer has gone.
      std::lock_guard lock(ListenerLock);
      if (!Listener) return true;
      socket = Socket(accept4(Listener.Handle(), reinterpret_cast<sockaddr*>(&peer), &size, SOCK_CLOEXEC));
      if (!socket) {
        bool isFull = errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM;
        // The connection that could not be accepted keeps the listener ready, and the loop would
        // spin without rest if it stayed in Epoll.
        if (isFull) epoll_ctl(Watched.Epoll.Handle(), EPOLL_CTL_DEL, Listener.Handle(), nullptr);
        if (isFull) Log(Loggers, "2 TcpServerError " + SocketError(errno));
        return !isFull;  // else the peer hung up before it was accepted
      }
    }
    PrepareConnection(socket);
    char address[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &peer.sin_addr, address, sizeof address);
    auto session = std::make_shared<TcpSessionAsync>(std::move(socket), address, nextNumber, Watched, Loggers);
    {
      std::lock_guard lock(Watched.Lock);
      // Entered before OnConnect: a handler may close the session at once, and Close must find it
      // here to remove it.
      Watched.Sessions[nextNumber++] = session;
    }
    try {
      Server.OnConnect.Raise(session);
    } catch (const std::exception& failure) {
      session->Fail(std::string("2 TcpServerError ") + failure.what());
    }
    return true;
  }
};

TcpServerAsync::TcpServerAsync(std::string ip, int port) : _core(new Core{*this, std::move(ip), port}) {}

// Ends in a fixed order: no new connections, then no more events, then time for sent bytes to
// arrive, and last the sessions. IsEnding is set before the write, so that the woken thread sees
// it. As this joins the server's thread, it must not run in a handler on that thread.
TcpServerAsync::~TcpServerAsync() {
  Close();
  _core->IsEnding = true;
  uint64_t one = 1;
  [[maybe_unused]] ssize_t written = write(_core->Wake.Handle(), &one, sizeof one);
  if (_core->Thread.joinable()) _core->Thread.join();
  _core->LetArrive();
  for (;;) {
    std::shared_ptr<TcpSessionAsync> session;
    {
      std::lock_guard lock(_core->Watched.Lock);
      if (_core->Watched.Sessions.empty()) break;
      session = _core->Watched.Sessions.begin()->second;
    }
    // Removes the session from the map, for which it takes the lock of Watch itself; the loop
    // therefore holds that lock only to fetch the next one.
    session->Close();
  }
}

void TcpServerAsync::StartListening() {
  try {
    _core->Open();
  } catch (const std::exception& failure) {
    Log(_core->Loggers, std::string("1 TcpServerError ") + failure.what());
    OnError.Raise(failure.what());
    Close();
    throw;
  }
  _core->Observe(_core->Wake, Core::WAKE);
  _core->Observe(_core->Listener, Core::LISTENER);
  // The bare pointer stays valid because the destructor joins the thread before _core goes.
  _core->Thread = std::thread([core = _core.get()] { core->Run(); });
}

void TcpServerAsync::Close() {
  // The destructor and a failed StartListening call this too; only the first call raises OnClose.
  if (!_core->IsRunning.exchange(false)) return;
  {
    std::lock_guard lock(_core->ListenerLock);
    // The assignment swaps, so the temporary closes the old handle at the end of this line, still
    // under the lock, and epoll forgets it. Sessions stay open.
    _core->Listener = Socket();
  }
  OnClose.Raise();
}

void TcpServerAsync::RegisterLogger(std::shared_ptr<ITcpLogger> logger) {
  // The first logger registered replaces the default one, later ones join it. No lock guards the
  // list, so register before StartListening; a session keeps the list as it was when accepted.
  if (!std::exchange(_core->HasOwnLogger, true)) _core->Loggers.clear();
  _core->Loggers.push_back(std::move(logger));
}

int TcpServerAsync::Port() const { return _core->Port; }

}  // namespace Qel::KitloCore
