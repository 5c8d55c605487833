// What the player reads about an item: name, enchantments, potion.
#pragma once

#include <optional>
#include <string>

#include "items/Item.h"

namespace Qel::Quarvo {

class ILocalizationController;

enum class CustomItemDescriptionType { None, OneEnchantsInDescription, HidePotionDuration, EnchantsInOneLine };

// The text about an item in several lines. `useEnglishFallback`: in English, whatever the language.
std::string GetDescription(const Item& item, const ILocalizationController& texts,
                           CustomItemDescriptionType type = CustomItemDescriptionType::None,
                           bool useEnglishFallback = false);

// How long a potion works, in ticks; an arrow tipped with it an eighth of that. 0: at once. Nothing: no such potion.
std::optional<int> GetPotionDuration(PotionType type, int level, bool isArrow);

}  // namespace Qel::Quarvo
