/*
 * Forks a child that runs a server and answers over a socket pair: one byte in, one Cost back. In
 * the child the constructor never returns, as Serve ends the process once the socket closes. Cost
 * travels as raw bytes, which works because both ends are the same program.
 */
#include "benchmarks/ServerProcess.h"

#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <stdexcept>
#include <string>

namespace Qel::Quarvo {

namespace {

double OwnMemory() {  // memory that this process shares with no other
  std::ifstream maps("/proc/self/smaps_rollup");
  double kilobytes = 0;
  for (std::string word; maps >> word;)
    if (word == "Private_Dirty:") maps >> kilobytes;
  return kilobytes * 1024;
}

}  // namespace

ServerProcess::ServerProcess(const std::function<Server()>& start) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) KitloCore::ThrowSocketError("socketpair");
  _process = fork();
  _line = KitloCore::Socket(ends[_process ? 0 : 1]);
  // Each side drops the other's end. If the child kept the parent's, its read would never see the
  // stream end and the destructor would wait forever.
  close(ends[_process ? 1 : 0]);
  if (_process == 0) Serve(start);
}

ServerProcess::~ServerProcess() {
  _line = {};  // closing the socket ends the server process
  waitpid(_process, nullptr, 0);
}

ServerProcess::Cost ServerProcess::Ask() const {
  Cost cost;
  if (write(_line.Handle(), "?", 1) != 1 || read(_line.Handle(), &cost, sizeof cost) != sizeof cost)
    throw std::runtime_error("the server has ended");
  return cost;
}

void ServerProcess::Serve(const std::function<Server()>& start) const {
  // Taken before the start, so that pages already private to the child are not charged to the
  // server.
  const double before = OwnMemory();
  Server server = start();
  for (char question; read(_line.Handle(), &question, 1) == 1;) {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    const Cost cost{server.Port, seconds(usage.ru_utime) + seconds(usage.ru_stime), OwnMemory() - before};
    if (write(_line.Handle(), &cost, sizeof cost) != sizeof cost) break;
  }
  server.Owner.reset();
  _exit(0);
}

}  // namespace Qel::Quarvo
