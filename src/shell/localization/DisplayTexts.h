// Short texts that several screens show: how somebody died, when a world was last played, numbers in few digits.
// Numbers have a point in every language. Main thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "helpers/values/NumberSettings.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class ILocalizationController;

// `enemy`: the name of the player who did it, where one did.
std::string GetCauseOfDeath(const ILocalizationController& texts, KitloCore::DamageType causeOfDeath,
                            std::string_view enemy = {});

std::string GetDifficultyText(const ILocalizationController& texts, KitloCore::LevelDifficulty level);  // "Mode: Easy"

// "Last played - 3 days ago". `utcTicks`: 100 ns since year 1, as Time::UtcTicks() counts.
std::string GetLastPlayingTime(const ILocalizationController& texts, int64_t utcTicks);

// 1500 is "1.5k". Below 0 counts as 0.
std::string ToHumanReadable(uint64_t number, const NumberSettings& settings = NumberSettings::Default);
inline std::string ToHumanReadable(int64_t number, const NumberSettings& settings = NumberSettings::Default) {
  return ToHumanReadable(uint64_t(number > 0 ? number : 0), settings);
}
inline std::string ToHumanReadable(int number, const NumberSettings& settings = NumberSettings::Default) {
  return ToHumanReadable(int64_t(number), settings);
}

std::string SplitCamelCase(std::string_view text);  // "SlainByMonster" is "Slain By Monster"
std::string FixArgsParam(std::string_view text);    // without quotes, and without spaces around it

std::string GetTotalMemory(std::string_view after);  // for the log, in MB

}  // namespace Qel::Quarvo
