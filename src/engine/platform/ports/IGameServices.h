// The player's account with the system's game service: achievements and scores. Main thread.
#pragma once
#include <cstdint>
#include <functional>
#include <string>

namespace Qel::Engine {

class IGameServices {
 public:
  virtual ~IGameServices() = default;
  virtual bool IsAvailable() const = 0;
  virtual void SignIn(std::function<void(bool hasWorked)> done) = 0;
  virtual void SignOut() = 0;
  virtual std::string PlayerId() const = 0;  // empty when signed out
  virtual void ReportProgress(const std::string& achievement, double percent) = 0;
  virtual void ReportScore(const std::string& board, int64_t value) = 0;
  virtual void ShowAchievements() = 0;
  virtual void ShowScores() = 0;
};

class NoGameServices final : public IGameServices {
 public:
  bool IsAvailable() const override { return false; }
  void SignIn(std::function<void(bool)> done) override {
    if (done) done(false);
  }
  void SignOut() override {}
  std::string PlayerId() const override { return {}; }
  void ReportProgress(const std::string&, double) override {}
  void ReportScore(const std::string&, int64_t) override {}
  void ShowAchievements() override {}
  void ShowScores() override {}
};

}  // namespace Qel::Engine
