// standin [PORT [SEASON]] [--relay PORT] [--rounds PORT] [--folder FOLDER] [--haste N] [--loopback]: runs the stand-in
// service until it is interrupted, prints where it is, and then every call. With a relay or a server of worlds it also
// prints what to type in order to play. The folder keeps what players build there, what they share, and their accounts.
// ./serve starts it so. Rounds go N times faster.
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/base/Numbers.h"
#include "kitlo/net/LocalNetwork.h"
#include "tools/standin/OnlineService.h"
#include "tools/standin/Relay.h"
#include "tools/standin/Rounds.h"

using namespace Qel;

static int ReadPort(const std::string& text) {
  const auto number = Engine::ReadNumber<int>(text);
  if (!number || *number < 0 || *number > 65535)
    throw std::invalid_argument("\"" + text + "\" is no number of a port.");
  return *number;
}

constexpr const char* HELP =
    "Runs what several players need, until it is interrupted, and prints what to type in order to play.\n\n"
    "Options:\n"
    "  --folder FOLDER   keep there what players build and share, and their accounts\n"
    "  --loopback        no other machine reaches it\n"
    "  --relay PORT      friends meet there\n"
    "  --rounds PORT     worlds to visit, and rounds, are there\n"
    "  --haste N         rounds go N times faster\n"
    "  --help            show this list\n\n"
    "A number before the options is the port of the online service, a second one the season of its gifts.\n";

static int Run(const std::vector<std::string>& words) {
  int port = 0;
  std::optional<int> season, relayPort, roundsPort;
  std::string folder;
  int haste = 1;
  size_t numbers = 0;
  for (size_t i = 0; i < words.size(); ++i) {
    const auto value = [&] {
      const size_t option = i++;
      if (i == words.size() || words[i].starts_with("--"))
        throw std::invalid_argument(words[option] + " needs a value; --help lists the options.");
      return words[i];
    };
    if (words[i] == "--help") {
      std::fputs(HELP, stdout);
      return 0;
    }
    if (words[i] == "--loopback") {
      KitloCore::LocalNetwork::KeepToThisMachine(true);
    } else if (words[i] == "--relay") {
      relayPort = ReadPort(value());
    } else if (words[i] == "--rounds") {
      roundsPort = ReadPort(value());
    } else if (words[i] == "--folder") {
      folder = value();
    } else if (words[i] == "--haste") {
      haste = std::clamp(Engine::ReadNumber<int>(value()).value_or(1), 1, 100);
    } else if (words[i].starts_with("-") || numbers == 2) {
      throw std::invalid_argument("\"" + words[i] + "\" is unknown; --help lists the options.");
    } else if (numbers++ == 0) {
      port = ReadPort(words[i]);
    } else {
      season = ReadPort(words[i]);
    }
  }

  std::signal(SIGPIPE, SIG_IGN);  // who reads the calls may stop reading, as in "./serve | head"
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  // The terminal is closed. "nohup" has this signal ignored, and a blocked one would be waited for all the same.
  if (std::signal(SIGHUP, SIG_IGN) != SIG_IGN) {
    std::signal(SIGHUP, SIG_DFL);
    sigaddset(&ends, SIGHUP);
  }
  sigprocmask(SIG_BLOCK, &ends, nullptr);  // before other threads start

  Tools::OnlineService service(port, folder.empty() ? folder : folder + "/service");
  if (season) service.BeginSeason(*season);
  // Every port is taken before anything is said: who reads what to type can rely on it.
  std::optional<Tools::Rounds> rounds;
  if (roundsPort) rounds.emplace(Tools::Rounds::Options{.Port = *roundsPort, .Folder = folder, .Haste = double(haste)});
  std::optional<Tools::RelayService> relay;
  if (relayPort) relay.emplace(*relayPort);
  if (rounds) {
    std::printf("Games of this network find the worlds here by themselves. From elsewhere:\n%s",
                rounds->WhatToType().c_str());
    if (folder.empty()) std::puts("What is built there is gone when this program ends; --folder FOLDER keeps it.");
  }
  if (relay) {
    std::printf(
        "To meet friends at this relay:\n%sWith an online service, on this machine only:\n  ./play --server %s\n",
        relay->WhatToType().c_str(), service.Address().c_str());
  } else {
    std::printf("%s\n", service.Address().c_str());
  }
  std::fflush(stdout);
  service.OnCall([](const Tools::OnlineService::Call& call) { std::fprintf(stderr, "%s\n", call.Line.c_str()); });
  int which = 0;
  sigwait(&ends, &which);
  return 0;
}

int main(int argumentCount, char** arguments) {
  try {
    return Run({arguments + 1, arguments + argumentCount});
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}
