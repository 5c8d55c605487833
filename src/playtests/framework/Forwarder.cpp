/*
 * Passes bytes and datagrams between a local port and another program, once before and once after
 * each frame of the test. What arrives is stored as parcels with a due time, and leaves when that
 * time has come and, for TCP, when the speed allows it. Connections are pairs of sockets, while
 * each sender of datagrams gets a socket of its own. All sockets are read and written without
 * blocking, so that the line never holds up a frame.
 */
#include "playtests/framework/Forwarder.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <deque>
#include <list>
#include <stdexcept>

#include "engine/frame/Time.h"
#include "kitlo/net/Socket.h"

namespace Qel::Quarvo::PlayTests {

using KitloCore::Socket;

namespace {

constexpr size_t MOST_WAITING = 1 << 18;  // bytes; then the sender has to wait
constexpr int QUEUE = 64;                 // connections that wait to be taken
constexpr size_t LARGEST_DATAGRAM = 65'507;

sockaddr_in Address(const std::string& host, int port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(uint16_t(port));
  inet_pton(AF_INET, host.c_str(), &address.sin_addr);
  return address;
}

Socket Bound(int type, const sockaddr_in& address) {
  Socket made(socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  const int yes = 1;
  // Lets Mend bind the same port again although the system may still remember old connections on
  // it.
  if (type == SOCK_STREAM) setsockopt(made.Handle(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  if (bind(made.Handle(), reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0)
    KitloCore::ThrowSocketError("bind");
  return made;
}

Socket ConnectedTo(int type, int port) {
  Socket made(socket(AF_INET, type | SOCK_CLOEXEC, 0));
  const sockaddr_in address = Address("127.0.0.1", port);
  // Connects before the socket becomes non-blocking, so that the result is known here. An empty
  // socket tells the caller that nobody listens there.
  if (connect(made.Handle(), reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0) return {};
  fcntl(made.Handle(), F_SETFL, O_NONBLOCK);
  return made;
}

void BreakOff(const Socket& socket) {  // the other side sees a broken connection, not its end
  // With a linger time of zero, closing resets the connection and discards unsent data. This only
  // prepares it: the reset goes out when the socket is closed.
  const linger hard{.l_onoff = 1, .l_linger = 0};
  setsockopt(socket.Handle(), SOL_SOCKET, SO_LINGER, &hard, sizeof hard);
}

struct Parcel {
  double Due;
  std::string Bytes;
};

struct LineSpeed {
  double Delay = 0;
  int BytesPerSecond = 0;
};

// One direction of a connection.
struct Way {
  std::deque<Parcel> Waiting;
  size_t Bytes = 0;
  double Allowance = 0, Counted = Engine::Time::Real();  // bytes that may go now, and when that was counted
  bool HasEnded = false, IsClosed = false;

  void Take(std::string bytes, const LineSpeed& speed) {
    Bytes += bytes.size();
    Waiting.push_back({Engine::Time::Real() + speed.Delay, std::move(bytes)});
  }
  // How much of the first parcel may go now.
  size_t Portion(const LineSpeed& speed) {
    // The allowance grows with the time since the last count and is capped at a tenth of a
    // second's worth. At 20'000 bytes per second, 0.02 s add 400 bytes, and a long pause saves up
    // no more than 2'000.
    const double now = Engine::Time::Real();
    // What went while there was no limit is not counted.
    Allowance = std::clamp(Allowance + (now - Counted) * speed.BytesPerSecond, 0.0, speed.BytesPerSecond / 10.0);
    Counted = now;
    // Only the first parcel is looked at, so bytes stay in order: a later parcel with a shorter
    // delay still waits behind an earlier one.
    if (Waiting.empty() || Waiting.front().Due > now) return 0;
    const size_t size = Waiting.front().Bytes.size();
    return speed.BytesPerSecond ? std::min(size, size_t(Allowance)) : size;
  }
  // After a partial send the rest stays in front with its old due time, and goes on as soon as the
  // allowance permits.
  void Drop(size_t sent) {
    Bytes -= sent;
    Allowance -= double(sent);
    std::string& first = Waiting.front().Bytes;
    first.erase(0, sent);
    if (first.empty()) Waiting.pop_front();
  }
};

struct Connection {
  Socket Near, Far;
  Way There, Back;
  bool IsBroken = false;

  void Move(const Socket& from, const Socket& to, Way& way, const LineSpeed& speed) {
    static char bytes[1 << 16];
    // Reading stops once 262'144 bytes wait. The system's own buffers then fill up and make the
    // sender wait. The last read may exceed the limit by up to 65'535 bytes.
    while (!way.HasEnded && way.Bytes < MOST_WAITING) {
      const ssize_t length = recv(from.Handle(), bytes, sizeof bytes, 0);
      if (length > 0) way.Take({bytes, size_t(length)}, speed);
      if (length == 0) way.HasEnded = true;
      // EAGAIN only means that nothing more has come for now; any other error breaks the whole
      // connection, in both directions.
      if (length < 0 && errno != EAGAIN) IsBroken = true;
      if (length < 0) break;
    }
    while (const size_t portion = way.Portion(speed)) {
      const ssize_t length = send(to.Handle(), way.Waiting.front().Bytes.data(), portion, MSG_NOSIGNAL);
      if (length < 0 && errno != EAGAIN) IsBroken = true;
      if (length <= 0) break;
      way.Drop(size_t(length));
    }
    // Passes the end on only after the last waiting byte has gone, and only once. The other
    // direction stays open, because a side that has finished sending may still receive.
    if (way.HasEnded && way.Waiting.empty() && !std::exchange(way.IsClosed, true)) shutdown(to.Handle(), SHUT_WR);
  }
};

// A program that sends datagrams through the line, and gets the answers to its own.
struct Correspondent {
  sockaddr_in Who;
  Socket Far;
  Way There, Back;
};

}  // namespace

struct Forwarder::State {
  explicit State(const Line& line) : Place(line) {}

  Line Place;
  Socket Listener, Datagrams;
  std::list<Connection> Connections;
  std::list<Correspondent> Correspondents;
  LineSpeed Speed;
  bool IsSilent = false;

  void Open() {
    // TCP and UDP need the same port number. For port 0 the system picks a TCP port and the
    // datagram socket tries to get it too; if it is taken, the listener closes and another port is
    // tried, 21 times at most. A line that is already open skips the loop.
    for (int attempt = 0; !Listener; ++attempt) {
      const bool isLast = Place.Port != 0 || attempt == 20;
      Socket listener = Bound(SOCK_STREAM, Address(Place.At, Place.Port));
      sockaddr_in address{};
      socklen_t size = sizeof address;
      getsockname(listener.Handle(), reinterpret_cast<sockaddr*>(&address), &size);
      try {
        Datagrams = Bound(SOCK_DGRAM, address);
      } catch (const std::runtime_error&) {
        if (isLast) throw;
        continue;  // the next try takes another free port
      }
      if (listen(listener.Handle(), QUEUE) < 0) KitloCore::ThrowSocketError("listen");
      // Remembers the port that was found, so that opening again after Cut leads to the same
      // place.
      Place.Port = ntohs(address.sin_port);
      Listener = std::move(listener);
    }
  }

  void AcceptAll() {
    for (;;) {
      Socket near(accept4(Listener.Handle(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
      if (!near) return;
      Socket far = ConnectedTo(SOCK_STREAM, Place.To);
      if (!far) {
        // The system has already accepted the caller, so a reset is the way left to show that the
        // target refused.
        BreakOff(near);
        continue;
      }
      // Without this the system could hold back small pieces and add delays that the test did not
      // ask for.
      const int yes = 1;
      for (const Socket* end : {&near, &far}) setsockopt(end->Handle(), IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
      Connections.push_back({.Near = std::move(near), .Far = std::move(far)});
    }
  }

  void MoveDatagrams() {
    static char bytes[LARGEST_DATAGRAM];
    sockaddr_in who{};
    for (;;) {
      socklen_t size = sizeof who;
      const ssize_t length =
          recvfrom(Datagrams.Handle(), bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&who), &size);
      if (length < 0) break;
      // Senders are told apart by address and port. With a socket for each, an answer from the
      // target finds its way back to the one who asked.
      auto from = std::ranges::find_if(Correspondents, [&](const Correspondent& c) {
        return c.Who.sin_port == who.sin_port && c.Who.sin_addr.s_addr == who.sin_addr.s_addr;
      });
      if (from == Correspondents.end())
        from = Correspondents.insert(from, {.Who = who, .Far = ConnectedTo(SOCK_DGRAM, Place.To)});
      // Silenced datagrams are still read, and then dropped, so that they do not turn up after
      // Mend.
      if (!IsSilent) from->There.Take({bytes, size_t(length)}, Speed);
    }
    const double now = Engine::Time::Real();
    for (Correspondent& c : Correspondents) {
      for (ssize_t length; (length = recv(c.Far.Handle(), bytes, sizeof bytes, 0)) >= 0;)
        if (!IsSilent) c.Back.Take({bytes, size_t(length)}, Speed);
      // Sends whole datagrams as soon as they are due. The limit of bytes per second plays no
      // part, since a datagram cannot be split.
      const auto sendDue = [&](Way& way, auto&& send) {
        for (; !way.Waiting.empty() && way.Waiting.front().Due <= now; way.Waiting.pop_front())
          send(way.Waiting.front().Bytes);
      };
      sendDue(c.There, [&](const std::string& data) { send(c.Far.Handle(), data.data(), data.size(), 0); });
      sendDue(c.Back, [&](const std::string& data) {
        sendto(Datagrams.Handle(), data.data(), data.size(), 0, reinterpret_cast<const sockaddr*>(&c.Who),
               sizeof c.Who);
      });
    }
  }
};

// Joins the session only after opening, so that a place that is taken leaves no companion behind
// when the constructor throws.
Forwarder::Forwarder(const Line& line) : _state(std::make_unique<State>(line)) {
  _state->Open();
  PlaySession::Current().Add(*this);
}

Forwarder::~Forwarder() { PlaySession::Current().Remove(*this); }

int Forwarder::Port() const { return _state->Place.Port; }

// Marks the sockets first, so that clearing the list closes them with a reset. With the listener
// gone too, new callers are refused, and BeforeFrame does nothing until Mend.
void Forwarder::Cut() {
  for (const Connection& connection : _state->Connections)
    for (const Socket* end : {&connection.Near, &connection.Far}) BreakOff(*end);
  _state->Connections.clear();
  _state->Correspondents.clear();
  _state->Listener = Socket();
  _state->Datagrams = Socket();
}

void Forwarder::Silence() { _state->IsSilent = true; }

// A new delay holds for what arrives from now on; parcels that already wait keep their due time.
// The limit of bytes applies to them at once.
void Forwarder::Slow(double delay, int bytesPerSecond) { _state->Speed = {delay, bytesPerSecond}; }

void Forwarder::Mend() {
  _state->IsSilent = false;
  _state->Speed = {};
  _state->Open();
}

void Forwarder::BeforeFrame() {
  State& s = *_state;
  if (!s.Listener) return;
  s.MoveDatagrams();
  // Silence leaves TCP data unread in the system's buffers, which is why it can go on after Mend.
  // Datagrams had to be handled before this line to be lost.
  if (s.IsSilent) return;
  s.AcceptAll();
  for (Connection& c : s.Connections) {
    c.Move(c.Near, c.Far, c.There, s.Speed);
    c.Move(c.Far, c.Near, c.Back, s.Speed);
    if (c.IsBroken)
      for (const Socket* end : {&c.Near, &c.Far}) BreakOff(*end);
  }
  std::erase_if(s.Connections, [](const Connection& c) { return c.IsBroken || (c.There.IsClosed && c.Back.IsClosed); });
}

}  // namespace Qel::Quarvo::PlayTests
