// Opens addresses and file dialogs of the desktop. Main thread.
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
  virtual bool CanPickFile() const { return false; }         // the desktop has a program for file dialogs
  // `done` gets an empty path when nothing was chosen. Meanwhile nothing else happens. `filters`: such as "png".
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
