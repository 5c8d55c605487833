// Colours and names of teams, ranks of materials, coarse percentages. Pure; any thread.
#pragma once

#include <string>
#include <string_view>

#include "engine/base/Color.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/enums/MinigameTypes.h"

namespace Qel::Quarvo {

class ILocalizationController;

inline namespace Utils {

bool CompareWith(ItemMaterial self, ItemMaterial other);  // the other one ranks above

Engine::Color ToColor(Team team);                               // white without a colour of its own
uint8_t ToDecorColor(Team team);                                // of its wool and egg
std::string ToColorText(std::string_view nickName, Team team);  // as rich text

std::string ToTeamName(Team team, const ILocalizationController& texts);  // empty without a colour of its own
std::string ToEggColor(Team team, const ILocalizationController& texts);  // what stands above its egg

ColorId ToColorId(uint8_t value);  // 16 is None; std::out_of_range above

QEL_ENUM(Interval100_25Type, int32_t, Interval_LessThen0 = 0, Interval_0_25 = 1, Interval_26_50 = 2, Interval_51_75 = 3,
         Interval_76_100 = 4, Interval_MoreThen100 = 5)
Interval100_25Type To100_25(float value01);
std::string_view AsString(Interval100_25Type interval);

}  // namespace Utils
}  // namespace Qel::Quarvo
