// The remote configuration: values that the online service sets for all players, push messages and links. Main thread.
#pragma once
#include <optional>
#include <string>

#include "engine/base/Event.h"

namespace Qel::Engine {

class IRemoteConfig {
 public:
  Event<const std::string&> MessageReceived;  // push messages
  Event<const std::string&> LinkOpened;       // addresses that started or reached the game

  virtual ~IRemoteConfig() = default;
  virtual bool IsAvailable() const = 0;
  virtual std::optional<std::string> TryGet(const std::string& key) const = 0;
};

class NoRemoteConfig final : public IRemoteConfig {
 public:
  bool IsAvailable() const override { return false; }
  std::optional<std::string> TryGet(const std::string&) const override { return {}; }
};

}  // namespace Qel::Engine
