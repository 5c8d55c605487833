// Notices of the system that can start the game. Main thread.
#pragma once
#include <string>

namespace Qel::Engine {

class INotifications {
 public:
  virtual ~INotifications() = default;
  virtual bool IsAvailable() const = 0;
  virtual void Show(int id, const std::string& title, const std::string& text) = 0;
  virtual void Cancel(int id) = 0;
  virtual void CancelAll() = 0;
  virtual int LaunchedFrom() const = 0;  // id of the notice that started the game, or -1
};

class NoNotifications final : public INotifications {
 public:
  bool IsAvailable() const override { return false; }
  void Show(int, const std::string&, const std::string&) override {}
  void Cancel(int) override {}
  void CancelAll() override {}
  int LaunchedFrom() const override { return -1; }
};

}  // namespace Qel::Engine
