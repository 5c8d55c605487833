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
  virtual bool CanPickFile() const { return false; }         // it has a program that shows such a dialog
  // Empty when the player chose nothing. Nothing else happens meanwhile. `filters`: endings such as "png".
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
                std::function<void(const std::filesystem::path&)> done) override;
  bool CanPickFile() const override;
};

}  // namespace Qel::Engine
