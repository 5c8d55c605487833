// The player's account with the system's game service: achievements and scores. Main thread.
#pragma once
#include <cstdint>
#include <functional>
#include <string>

namespace Qel::Engine {

class IGameServices {
 public:
  enum class Asking : uint8_t { Never, Once, Always };  // whether the player may be asked to sign in
  enum class SignInResult : uint8_t { SignedIn, NoConnection, Failed, Cancelled, Undecided };

  virtual ~IGameServices() = default;
  virtual bool IsAvailable() const = 0;
  virtual bool SignsInByItself() const { return false; }  // the system signs players in; the game never asks them to
  virtual void SignIn(Asking asking, std::function<void(SignInResult)> done) = 0;
  virtual void SignOut() = 0;
  virtual std::string PlayerId() const = 0;  // empty when signed out
  virtual void ReportProgress(const std::string& achievement, double percent) = 0;
  virtual void ReportScore(const std::string& board, int64_t value, std::function<void(bool hasWorked)> done) = 0;
  virtual void ShowAchievements() = 0;
  virtual void ShowScores() = 0;
};

class NoGameServices final : public IGameServices {
 public:
  bool IsAvailable() const override { return false; }
  void SignIn(Asking, std::function<void(SignInResult)> done) override {
    if (done) done(SignInResult::Failed);
  }
  void SignOut() override {}
  std::string PlayerId() const override { return {}; }
  void ReportProgress(const std::string&, double) override {}
  void ReportScore(const std::string&, int64_t, std::function<void(bool)> done) override {
    if (done) done(false);
  }
  void ShowAchievements() override {}
  void ShowScores() override {}
};

}  // namespace Qel::Engine
