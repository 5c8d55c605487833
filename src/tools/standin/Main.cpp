// standin [PORT [SEASON]]: runs the stand-in service until it is interrupted, and prints every call.
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "tools/standin/StandIn.h"

int main(int argumentCount, char** arguments) {
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  sigprocmask(SIG_BLOCK, &ends, nullptr);  // before other threads start
  try {
    Qel::Tools::StandIn service(argumentCount > 1 ? std::atoi(arguments[1]) : 0);
    if (argumentCount > 2) service.BeginSeason(std::atoi(arguments[2]));
    std::printf("%s\n", service.Address().c_str());
    std::fflush(stdout);
    service.OnCall([](const Qel::Tools::StandIn::Call& call) { std::fprintf(stderr, "%s\n", call.Line.c_str()); });
    int which = 0;
    sigwait(&ends, &which);
    return 0;
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}
