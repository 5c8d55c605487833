// What the desktop does for the game. Main thread.
#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace Qel::Engine {

class IDesktop {
 public:
  virtual ~IDesktop() = default;
  virtual bool OpenAddress(const std::string& address) = 0;  // http and https only
  // Empty when the player chose nothing. `filters`: endings such as "png".
  virtual void PickFile(const std::vector<std::string>& filters,
                        std::function<void(const std::filesystem::path&)> done) = 0;
};

class NoDesktop final : public IDesktop {  // tests, and machines without a display
 public:
  bool OpenAddress(const std::string&) override { return false; }
  void PickFile(const std::vector<std::string>&, std::function<void(const std::filesystem::path&)> done) override {
    if (done) done({});
  }
};

class SystemDesktop final : public IDesktop {
 public:
  bool OpenAddress(const std::string& address) override;
  void PickFile(const std::vector<std::string>& filters,
                std::function<void(const std::filesystem::path&)> done) override;  // not offered: chooses nothing
};

}  // namespace Qel::Engine
