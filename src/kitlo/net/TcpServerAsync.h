// A small server: accepts connections and hands them over as sessions that deliver and send plain bytes.
//
// One thread of the server accepts and reads for all sessions; its handlers must pass longer work on. Sessions may be
// used from any thread and may outlive the server, which closes them. Destroy the server from outside its handlers.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "engine/base/Event.h"
#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

class ITcpLogger {
 public:
  virtual ~ITcpLogger() = default;
  virtual void LogError(const std::string& message) = 0;
};

class DefaultTcpLogger : public ITcpLogger {  // to the standard output
 public:
  void LogError(const std::string& message) override;
};

class ITcpSessionAsync {
 public:
  virtual ~ITcpSessionAsync() = default;

  Engine::Event<std::span<const uint8_t>> OnReceive;  // valid during the call; one call after another
  Engine::Event<const std::string&> OnError;
  Engine::Event<> OnClose;  // once

  virtual void StartListening() = 0;  // bytes that came before wait for it
  virtual void Close() = 0;
  virtual void Send(std::span<const uint8_t> data) = 0;  // returns at once; sends never mix

  // Bytes that are taken in one turn. All sessions of a server take turns on its thread, which is also the only one
  // that may change this.
  size_t Turn = 64 << 10;
  // Takes further turns between those of the others when these last long. For few whom many wait for.
  virtual void ComeFirst() = 0;

  virtual const std::string& Address() const = 0;  // IPv4 of the other side, in digits
  virtual size_t Waiting() = 0;                    // bytes sent that the connection has not taken yet
};

class ITcpServerAsync {
 public:
  virtual ~ITcpServerAsync() = default;

  Engine::Event<const std::shared_ptr<ITcpSessionAsync>&> OnConnect;
  Engine::Event<const std::string&> OnError;
  Engine::Event<> OnClose;  // once

  virtual void StartListening() = 0;  // throws std::runtime_error, after closing, when the port cannot be had
  virtual void Close() = 0;           // frees the port; sessions go on
  // Call it before StartListening. The first logger takes the place of the standard output.
  virtual void RegisterLogger(std::shared_ptr<ITcpLogger> logger) = 0;
};

class TcpServerAsync : public ITcpServerAsync {
 public:
  explicit TcpServerAsync(int port) : TcpServerAsync("", port) {}
  // "": every address of this machine, unless all traffic is kept to it (LocalNetwork.h); port 0: any free one
  TcpServerAsync(std::string ip, int port);
  ~TcpServerAsync() override;

  void StartListening() override;
  void Close() override;
  void RegisterLogger(std::shared_ptr<ITcpLogger> logger) override;

  int Port() const;  // the one in use

 private:
  struct Core;
  std::unique_ptr<Core> _core;
};

}  // namespace Qel::KitloCore
