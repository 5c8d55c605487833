// The server for worlds to visit and for rounds: takes links, brings each player into a room, and answers games of the
// local network that look for a server. It has the messages of the game, but not the game.
//
//   Rounds server({.Folder = folder});
//   ./play --rounds 127.0.0.1:<server.Port()>
//
// One thread runs all rooms; the connections' own thread only brings it messages.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "kitlo/messages/ServerSearch.h"

namespace Qel::Tools {

class Rounds {
 public:
  struct Options {
    int Port = KitloCore::ServerSearch::PORT;  // 0: any free one
    bool IsFound = true;                       // answers games that search the local network for a server
    std::filesystem::path Folder;              // where visited worlds are kept; empty: nowhere
    double Haste = 1;                          // how many times faster than life rounds go, for tests
  };

  explicit Rounds(const Options& options);  // throws std::runtime_error when the port is taken
  ~Rounds();                                // keeps the visited worlds

  int Port() const;
  std::string WhatToType() const;  // the commands that start the game with this server, one for each address

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Tools
