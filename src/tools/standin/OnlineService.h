// An online service for tests and for trying the game's online screens. It listens on this machine only, refuses as a
// real one would, and notes every call. Without a folder it keeps all in memory, and its lists of shared things are
// fixed answers; with one it keeps accounts, lists and files there. What it reads and writes is spelled out here once
// more, so that a misspelt name of the game's client shows.
//
//   OnlineService service;
//   service.Fail({.Kind = OnlineService::Trouble::Status, .Status = 500});
//   game.Play(service.Address());
//
// Any thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace Qel::Tools {

class OnlineService {
 public:
  struct Call {
    std::string Line;  // "POST /api/Coins?x=1"
    std::string Authorization, ApiVersion, ContentType, Body;
  };
  enum class Trouble {
    None,
    Status,
    Late,
    Never,
    CutOff,
    Garbage,
    Endless,    // never stops sending
    Swollen,    // a megabyte, packed into a few bytes
    Senseless,  // well formed, with values that make none; Status, from 0 to 3, says which
  };
  struct Fault {
    Trouble Kind = Trouble::None;
    int Status = 500;
    double Seconds = 1;   // of a late answer
    int Count = 1;        // number of answers; -1: all from now on
    std::string Only;     // calls whose line has this in it; empty: all
    bool IsDone = false;  // whether the service does what was asked all the same
  };

  // 0: any free port. Throws std::runtime_error when it is taken, or a file of the folder is damaged.
  explicit OnlineService(int port = 0, const std::string& folder = {});
  ~OnlineService();

  const std::string& Address() const;  // "http://127.0.0.1:4711"

  void Fail(Fault fault);  // replaces the last fault
  // Hears of every call, on the server's threads. From then on the service keeps none for the next two.
  void OnCall(void (*print)(const Call&));
  std::vector<Call> TakeCalls();             // those since the last time
  int Count(const std::string& line) const;  // of calls so far whose line begins like this

  void ExpireTokens();
  void ForgetAccounts();
  void PassDay(int secondsLeft = 0);  // the next daily gifts wait, or come in so many seconds
  void SetCoins(int coins);           // of everybody
  int Coins() const;                  // of the account made last
  void BeginSeason(int type);
  void SetPageSize(int worlds);  // how many a list of shared worlds has: one, unless told otherwise

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Tools
