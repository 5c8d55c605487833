// What the player reads about an item: name, enchantments, potion.
#pragma once

#include <optional>
#include <string>

#include "items/Item.h"

namespace Qel::Quarvo {

class ILocalizationController;

struct DescriptionOptions {
  bool OneEnchant = false;  // only the first enchantment
  bool HidePotionDuration = false;
  bool UseEnglishFallback = false;  // English, whatever the language
};

// The text about an item in several lines.
std::string GetDescription(const Item& item, const ILocalizationController& texts, DescriptionOptions options = {});

// How long a potion works, in ticks; an arrow tipped with it an eighth of that. 0: at once. Nothing: no such potion.
std::optional<int> GetPotionDuration(PotionType type, int level, bool isArrow);

}  // namespace Qel::Quarvo
