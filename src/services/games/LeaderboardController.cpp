/*
 * Counts the player's scores in memory, stores them in masked form and reports them to the game
 * service. Add and UpdateExpirience only change the value and mark it; UpdateChangedScores later
 * stores and sends what is marked. All three do nothing until Init has been called.
 */
#include "services/games/LeaderboardController.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <utility>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/platform/ports/IGameServices.h"
#include "engine/platform/ports/SystemPorts.h"
#include "helpers/io/Base64.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

StringPrefComponent& Stored(LeaderboardName board) {
  PrefsManager& prefs = PrefsManager::I();
  switch (board) {
    case LeaderboardName::TopDigger:
      return prefs.DigLeaderboardScore;
    case LeaderboardName::TopBuilder:
      return prefs.BuildLeaderboardScore;
    case LeaderboardName::TopHunter:
      return prefs.KillLeaderboardScore;
    default:
      return prefs.ExperienceLeaderboardScore;
  }
}

}  // namespace

void LeaderboardController::Show() const { Engine::Application::Current().Ports().GameServices->ShowScores(); }

void LeaderboardController::Set(LeaderboardName board, int64_t value) {
  // The stored score is the lower limit, as counting starts from 0 in each run. With 500 stored,
  // the first Add gives max(1, 500) = 500 and the second 501.
  _scores[size_t(board)] = {std::max(value, Decrypt(Stored(board).Get())), true};
}
void LeaderboardController::Add(LeaderboardName board, bool isCreative) {
  if (!isCreative && _isInitialized) Set(board, ScoreOf(board) + 1);
}
void LeaderboardController::UpdateExpirience(int64_t level, bool isCreative) {
  const auto board = LeaderboardName::TopExperience;
  if (!isCreative && _isInitialized && level > ScoreOf(board)) Set(board, level);
}

void LeaderboardController::UpdateChangedScores() {
  if (!_isInitialized) return;
  for (LeaderboardName board : KitloCore::ValuesOf<LeaderboardName>()) {
    Score& score = _scores[size_t(board)];
    // A board without an id stays marked and is not stored either.
    if (!score.IsChanged || IdOf(board).empty()) continue;
    // Cleared before sending, because the callback may set it again, and clearing it afterwards
    // would lose that.
    score.IsChanged = false;
    // A mask of 0 turns storing off, and Decrypt then returns 0 for any text.
    if (_settings.ScoreMask != 0) Stored(board).Set(Encrypt(score.Value));
    // One that the game service does not take is sent again.
    SubmitScore(board, score.Value, [&score, life = _life.Ref()](bool hasWorked) {
      // The life comes first in this test, since `score` is a part of this object and must not be
      // touched after its end.
      if (!life.IsOver() && !hasWorked) score.IsChanged = true;
    });
  }
}

std::string LeaderboardController::IdOf(LeaderboardName board) const {
  const auto id = _settings.Leaderboards.find(KitloCore::ToString(board));
  return id == _settings.Leaderboards.end() ? std::string() : id->second;
}

void LeaderboardController::SubmitScore(LeaderboardName board, int64_t score, std::function<void(bool)> done) const {
  if (const std::string id = IdOf(board); !id.empty())
    Engine::Application::Current().Ports().GameServices->ReportScore(id, score, std::move(done));
}

std::string LeaderboardController::Encrypt(int64_t value) const {
  // Applying the same mask a second time, in Decrypt, gives the value back.
  const int64_t hidden = value ^ _settings.ScoreMask;
  std::vector<uint8_t> bytes(sizeof hidden);
  std::memcpy(bytes.data(), &hidden, sizeof hidden);
  std::string text = ToBase64(bytes);
  // Eight bytes make twelve letters of Base64, of which the last is always this sign. Decrypt
  // appends it again.
  text.pop_back();  // "="
  return text;
}
int64_t LeaderboardController::Decrypt(const std::string& text) const {
  // An empty text means that nothing is stored yet, so it gives 0 without an error line.
  if (text.empty() || _settings.ScoreMask == 0) return 0;
  try {
    const auto bytes = FromBase64(text + "=");
    int64_t hidden = 0;
    // Unreadable and too short texts end in the same way: an error line and a score of 0, so that
    // Set keeps the new value.
    if (!bytes || bytes->size() < sizeof hidden) throw std::runtime_error("no score");
    std::memcpy(&hidden, bytes->data(), sizeof hidden);
    return hidden ^ _settings.ScoreMask;
  } catch (const std::exception& fault) {
    Core::DebugQel::LogError("Can not load (s) data - " + std::string(fault.what()));
    return 0;
  }
}

}  // namespace Qel::Quarvo
