// What the system lets the game do. Main thread.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace Qel::Engine {

class IPermissions {
 public:
  virtual ~IPermissions() = default;
  virtual bool Has(const std::string& name) const = 0;
  virtual void Request(const std::vector<std::string>& names, std::function<void(bool areAllGranted)> done) = 0;
};

class AllPermissions final : public IPermissions {  // desktops do not ask
 public:
  bool Has(const std::string&) const override { return true; }
  void Request(const std::vector<std::string>&, std::function<void(bool)> done) override {
    if (done) done(true);
  }
};

}  // namespace Qel::Engine
