/*
 * Conversions without state: teams to colours and names, materials to an order, fractions to
 * bands. The team functions share one table through LookOf, so the looks of a team are changed in
 * a single row. Values outside a table fall back to a default, while ToColorId throws.
 */
#include "shell/Tiers.h"

#include <stdexcept>

#include "engine/text/TextLayout.h"
#include "engine/text/WrittenText.h"
#include "shell/ILocalizationController.h"

namespace Qel::Quarvo {
inline namespace Utils {

namespace {

struct TeamLook {
  Engine::Color Color;
  uint8_t DecorColor;
  const char* Tag;
  UIElement Name;
};

// Indexed by the number of the team, so the rows must keep the order of the Team enum.
constexpr TeamLook LOOKS[] = {
    {{1, 1, 1}, 0, "<color=#00FF00>", UIElement::None},  // teams without a colour of their own
    {{0, 0, 1}, 11, "<color=#0000FF>", UIElement::BlueTeam},
    {{1, 0, 0}, 14, "<color=#FF0000>", UIElement::RedTeam},
    {{0, 1, 0}, 13, "<color=#00FF00>", UIElement::GreenTeam},
    {{1, 235 / 255.0f, 4 / 255.0f}, 4, "<color=#FFFF00>", UIElement::YellowTeam},
};

const TeamLook& LookOf(Team team) {
  // A negative number would become a huge index here, so one comparison sends values on either
  // side of the table to row 0.
  auto index = static_cast<size_t>(team);
  return LOOKS[index < std::size(LOOKS) ? index : 0];
}

}  // namespace

// Wooden < Leather < Stone < Iron < Golden < Dimond; the special ones stand above all, and equal to Dimond.
bool CompareWith(ItemMaterial self, ItemMaterial other) {
  auto rank = [](ItemMaterial material) {
    switch (material) {
      case ItemMaterial::None:
      case ItemMaterial::Bow:
        return 0;
      case ItemMaterial::Wooden:
        return 1;
      case ItemMaterial::Leather:
        return 2;
      case ItemMaterial::Stone:
        return 3;
      case ItemMaterial::Iron:
        return 4;
      case ItemMaterial::Golden:
        return 5;
      default:
        return 6;
    }
  };
  // Strict between ranked materials: Iron against Iron is 4 < 4, which is false. None and Bow have
  // rank 0 and give true whatever the other one is.
  return rank(self) == 0 || rank(self) < rank(other);
}

Engine::Color ToColor(Team team) { return LookOf(team).Color; }
uint8_t ToDecorColor(Team team) { return LookOf(team).DecorColor; }
std::string ToColorText(std::string_view nickName, Team team) {
  // The nickname is cleaned and made plain before the tags go round it; tags added earlier would
  // be treated as part of the name.
  return LookOf(team).Tag + Engine::PlainInRichText(Engine::CleanName(nickName)) + "</color>";
}

std::string ToTeamName(Team team, const ILocalizationController& texts) {
  return LookOf(team).Name == UIElement::None ? std::string() : texts.GetDescription(LookOf(team).Name);
}
std::string ToEggColor(Team team, const ILocalizationController& texts) { return ToTeamName(team, texts); }

ColorId ToColorId(uint8_t value) {
  if (value > 16) throw std::out_of_range("value");
  return value == 16 ? ColorId::None : static_cast<ColorId>(value);
}

Interval100_25Type To100_25(float value01) {
  // Tested from the top down with inclusive upper bounds: 0.75 fails the test for more than 0.75
  // and lands in Interval_51_75, while 0.76 gives Interval_76_100.
  if (value01 > 1) return Interval100_25Type::Interval_MoreThen100;
  if (value01 > 0.75f) return Interval100_25Type::Interval_76_100;
  if (value01 > 0.5f) return Interval100_25Type::Interval_51_75;
  if (value01 > 0.25f) return Interval100_25Type::Interval_26_50;
  return value01 > 0 ? Interval100_25Type::Interval_0_25 : Interval100_25Type::Interval_LessThen0;
}

std::string_view AsString(Interval100_25Type interval) {
  // The texts follow the numbers of the enum, 0 to 5, and must be kept in that order.
  constexpr std::string_view TEXTS[] = {"<0", "0-25", "26-50", "51-75", "76-100", ">0"};
  auto index = static_cast<size_t>(interval);
  return index < std::size(TEXTS) ? TEXTS[index] : "Undefine";
}

}  // namespace Utils
}  // namespace Qel::Quarvo
