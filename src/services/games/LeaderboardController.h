// The player's scores: how much he has dug, built and hunted, and his highest level. Sent to the game service once a
// minute, and stored in a disguised form, so that players do not change them easily. Main thread.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>

#include "engine/frame/Life.h"
#include "kitlo/enums/Enum.h"
#include "shell/records/OnlineSettings.h"

namespace Qel::Quarvo {

QEL_ENUM(LeaderboardName, int32_t, TopDigger, TopBuilder, TopHunter, TopExperience)

class LeaderboardController {
 public:
  explicit LeaderboardController(const OnlineSettings& settings) : _settings(settings.GameServices) {}

  void Init() { _isInitialized = true; }  // the player is signed in
  void Reset() { _isInitialized = false; }
  bool Initialized() const { return _isInitialized; }
  void Show() const;
  void Add(LeaderboardName board, bool isCreative);
  void UpdateExpirience(int64_t level, bool isCreative);
  void UpdateChangedScores();
  // Only sends it: what is stored here stays. `done` hears whether the game service has taken it.
  void SubmitScore(LeaderboardName board, int64_t score, std::function<void(bool hasWorked)> done = {}) const;

  int64_t DigScore() const { return ScoreOf(LeaderboardName::TopDigger); }  // 0 until he digs in this run
  int64_t BuildScore() const { return ScoreOf(LeaderboardName::TopBuilder); }
  int64_t KillScore() const { return ScoreOf(LeaderboardName::TopHunter); }
  int64_t ExperienceScore() const { return ScoreOf(LeaderboardName::TopExperience); }

  std::string Encrypt(int64_t value) const;  // 11 letters
  int64_t Decrypt(const std::string& text) const;

 private:
  struct Score {
    int64_t Value = 0;
    bool IsChanged = false;
  };
  int64_t ScoreOf(LeaderboardName board) const { return _scores[size_t(board)].Value; }
  std::string IdOf(LeaderboardName board) const;  // at the game service; empty: it has none
  void Set(LeaderboardName board, int64_t value);

  const decltype(OnlineSettings::GameServices)& _settings;
  std::array<Score, 4> _scores;
  bool _isInitialized = false;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
