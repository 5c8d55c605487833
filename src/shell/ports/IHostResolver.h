// Which server the game talks to. Main thread.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(ServerType, int32_t, Release = 0, Develop = 1, Localhost = 2, Custom = 3)

class IHostResolver {
 public:
  virtual ~IHostResolver() = default;

  virtual bool IsReady() const = 0;    // false while the list of servers is read
  Engine::Event<> Ready;               // the list of servers has been read
  virtual std::string IP() const = 0;  // "https://host", without a slash at its end; empty: none
  virtual void OnNetworkError(const std::string& address) = 0;  // of the call that got no answer

  // The server that was chosen in the settings, which also store the choice.
  virtual Quarvo::ServerType ServerType() const = 0;
  virtual void SetServerType(Quarvo::ServerType) = 0;
  virtual std::string CustomServerUrl() const = 0;
  virtual void SetCustomServerUrl(const std::string&) = 0;
};

}  // namespace Qel::Quarvo
