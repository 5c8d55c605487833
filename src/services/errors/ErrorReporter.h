// Sends the error lines of the log to whoever maintains the game, one after another. Without an address for them
// nothing is collected.
#pragma once

#include <deque>
#include <mutex>
#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/base/Log.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class IServiceLocator;

class ErrorReporter {
 public:
  // Of a report, in letters as they are sent: the whole, what belongs to its form, and what is left for the message and
  // its stack.
  static constexpr int MaxErrorRequestLength = 1800, ServiceDataLength = 175,
                       MaxUserDataLength = MaxErrorRequestLength - ServiceDataLength;
  static constexpr int ErrorTimeoutCheck = 10;  // s to wait after a failure

  explicit ErrorReporter(IServiceLocator& container);

  void OnError(Engine::Log::Level type, std::string_view condition, std::string_view stackTrace);  // any thread

 private:
  struct ErrorRequest {
    std::string LogType, Condition, StackTrace;
    int64_t Timestamp = 0;  // UTC ticks of the first error of this kind
    bool IsSame(const ErrorRequest& other) const {
      return LogType == other.LogType && Condition == other.Condition && StackTrace == other.StackTrace;
    }
  };
  struct Waiting {
    ErrorRequest Request;
    int Count = 1;
  };

  void Enqueue(ErrorRequest request, size_t most);  // dropped when so many others wait
  Engine::Routine SendAll();
  std::string Print(const Waiting& report) const;

  IServiceLocator& _container;
  std::string _address;
  std::mutex _lock;
  std::deque<Waiting> _requests;
  Engine::Life _life;
  Engine::Subscription _onMain, _onAny;
};

}  // namespace Qel::Quarvo
