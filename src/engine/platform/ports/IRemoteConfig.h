// The remote configuration: values that the online service sets for all players, push messages and links. Main thread.
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "engine/base/Event.h"

namespace Qel::Engine {

class IRemoteConfig {
 public:
  Event<const std::string&> TokenReceived, MessageReceived;  // push messages
  Event<const std::string&> LinkOpened;                      // addresses that started or reached the game

  virtual ~IRemoteConfig() = default;
  virtual bool IsAvailable() const = 0;
  virtual void Start(std::function<void(const std::string& fault)> done) = 0;  // an empty fault: it has started
  virtual std::optional<std::string> TryGet(const std::string& key) const = 0;
  virtual void Fetch(std::function<void(bool hasWorked)> done) = 0;
  // A link that opens the game, or leads to where it can be had. Made here, without a call.
  virtual std::string ComposeLink(const std::string& link, const std::string& domain,
                                  const std::string& packageId) const = 0;
};

class NoRemoteConfig final : public IRemoteConfig {
 public:
  bool IsAvailable() const override { return false; }
  void Start(std::function<void(const std::string&)> done) override {
    if (done) done("not available");
  }
  std::optional<std::string> TryGet(const std::string&) const override { return {}; }
  void Fetch(std::function<void(bool)> done) override {
    if (done) done(false);
  }
  std::string ComposeLink(const std::string& link, const std::string&, const std::string&) const override {
    return link;
  }
};

}  // namespace Qel::Engine
