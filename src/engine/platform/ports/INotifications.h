// Notices of the system that come later, also while the game does not run, and can start it. Main thread.
#pragma once
#include <optional>
#include <string>

namespace Qel::Engine {

struct Notice {
  int Id = 0;  // one with the same id is replaced
  std::string Title, Text, SmallIcon, LargeIcon;
  std::string Data;           // comes back when the notice starts the game
  double Delay = 0;           // s
  double RepeatInterval = 0;  // s; 0: once
};

class INotifications {
 public:
  struct Channel {
    std::string Id, Title, Description;
    int Importance = 0;  // 4: high
  };

  virtual ~INotifications() = default;
  virtual bool IsAvailable() const = 0;
  virtual void Register(const Channel& channel) = 0;  // the channel of all notices that are scheduled later
  virtual void Schedule(const Notice& notice) = 0;
  virtual void Cancel(int id) = 0;
  virtual void CancelAll() = 0;                            // shown ones too
  virtual std::optional<Notice> LaunchedFrom() const = 0;  // the one that started the game
};

class NoNotifications final : public INotifications {
 public:
  bool IsAvailable() const override { return false; }
  void Register(const Channel&) override {}
  void Schedule(const Notice&) override {}
  void Cancel(int) override {}
  void CancelAll() override {}
  std::optional<Notice> LaunchedFrom() const override { return {}; }
};

}  // namespace Qel::Engine
