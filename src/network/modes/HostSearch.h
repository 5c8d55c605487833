// Finds the server of a world: the address that was given for this run, or the first that answers of the address that
// the player typed last to meet friends, the local network and the online service. It asks three times, and tells after
// 15 seconds that there is none. Nothing is sent before Start. Main thread.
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
  static inline std::chrono::milliseconds BetweenQuestions{5000};      // tests can't wait
  static constexpr const char* TypedAddressKey = "LastFriendAddress";  // in the settings

  HostSearch(IServiceLocator& container, KitloCore::MultiplayerType type);
  ~HostSearch();

  Engine::Event<const MultiplayerHostViewModel&> Found;  // the search pauses then
  Engine::Event<> Failed;                                // and it ends

  void Start();
  void Resume();  // nobody was there: the next question follows at its time
  void Stop();
  bool IsRunning() const { return _isRunning; }
  void Update();  // every frame

 private:
  using Clock = std::chrono::steady_clock;

  void Ask();
  void AskLocalNetwork();
  void AskTyped();  // as soon as its name is found
  void Collect();
  void Report(const MultiplayerHostViewModel& host);

  IServiceLocator& _container;
  const KitloCore::MultiplayerType _type;
  bool _isRunning = false;
  int _questions = 0;
  Clock::time_point _next{}, _collected{};  // the next question; the end of waiting for answers
  std::unique_ptr<KitloCore::UdpSocket> _socket;
  std::future<std::string> _lookup;     // of the address that was typed
  std::string _typed;                   // where friends were met, in digits; it wins
  MultiplayerHostViewModel _ofService;  // waits until the network has had its time
  MultiplayerHostViewModel _best;       // with the lowest address, so that all meet on one server
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
