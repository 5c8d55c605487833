// Finds the server of a world. An address from the command line comes first. Else it asks the address that the player
// last typed to join a friend, the local network and the online service, and chooses one that answers. It asks three
// times, and gives up after 15 seconds. Nothing is sent before Start. Main thread.
#pragma once

#include <chrono>
#include <future>
#include <memory>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/WorldTypes.h"
#include "shell/records/ServiceAnswers.h"

namespace Qel::KitloCore {
class UdpSocket;
}

namespace Qel::Quarvo {

class IServiceLocator;

class HostSearch {
 public:
  static constexpr int CheckHostCount = 3;                             // questions
  static inline std::chrono::milliseconds CheckHostDelay{5000};        // between two questions; shorter in tests
  static constexpr const char* TypedAddressKey = "LastFriendAddress";  // in the settings

  HostSearch(IServiceLocator& container, KitloCore::MultiplayerType type);
  ~HostSearch();

  Engine::Event<const MultiplayerHostViewModel&> Found;  // the search pauses until Resume
  Engine::Event<> Failed;                                // no server was found; the search has ended

  void Start();
  void Resume();  // the found server was none: the search goes on
  void Stop();
  bool IsRunning() const { return _isRunning; }
  void Update();  // every frame

 private:
  using Clock = std::chrono::steady_clock;

  void Ask();
  void AskLocalNetwork();
  void AskTyped();  // once the typed name is resolved
  void Collect();
  void Report(const MultiplayerHostViewModel& host);

  IServiceLocator& _container;
  const KitloCore::MultiplayerType _type;
  bool _isRunning = false;
  int _questions = 0;
  Clock::time_point _next{}, _collected{};  // times of the next question, and of the end of its answers
  std::unique_ptr<KitloCore::UdpSocket> _socket;
  std::string _typedName;               // as the player has typed it
  std::future<std::string> _lookup;     // resolves that name
  std::string _typed;                   // its address in digits, which has precedence
  MultiplayerHostViewModel _ofService;  // used if no server in the local network answers
  MultiplayerHostViewModel _best;       // the lowest address, so that all players choose the same server
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
