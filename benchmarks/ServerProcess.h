// A server in a process of its own, which tells what it takes whenever it is asked. Make it before this program has
// threads.
#pragma once

#include <sys/types.h>

#include <functional>
#include <memory>

#include "kitlo/net/Socket.h"

namespace Qel::Quarvo {

class ServerProcess {
 public:
  struct Server {
    std::shared_ptr<void> Owner;
    int Port = 0;
  };
  struct Cost {
    int Port = 0;
    double Cpu = 0, Memory = 0;  // s, bytes
  };

  explicit ServerProcess(const std::function<Server()>& start);
  ~ServerProcess();
  ServerProcess(const ServerProcess&) = delete;

  Cost Ask() const;

 private:
  [[noreturn]] void Serve(const std::function<Server()>& start) const;

  pid_t _process = 0;
  KitloCore::Socket _line;
};

}  // namespace Qel::Quarvo
