/*
 * Joins the text about an item from independent pieces: name, enchantments, potion and, for
 * rockets, the size. Each helper brings its own leading space or line break and returns an empty
 * string when it has nothing to say, so GetDescription can simply append them in order.
 * GetPotionDuration supplies the ticks that PotionText turns into minutes and seconds.
 */
#include "items/ItemDescription.h"

#include <algorithm>
#include <cstdio>

#include "blocks/BlockSet.h"
#include "helpers/game/BlockIds.h"
#include "helpers/values/Constants.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"

namespace Qel::Quarvo {

namespace {

constexpr int TICKS_PER_SECOND = 20;

// A name on the item itself wins over any lookup. Furniture takes the name of its model in
// ItemSet, or stays nameless if there is none. A slope is described by the material it is made of,
// with the word for slope in brackets behind it.
std::string NameText(const Item& item, const ILocalizationController& texts, bool inEnglish) {
  if (!item.ItemName.empty()) return item.ItemName;
  if (item.ItemId == ItemId::Furniture) {
    const Item* model = ItemSet::GetItem(item.ItemId, item.DecorId);
    return model ? model->ItemName : std::string();
  }
  if (item.BlockDataBlock().BlockType() != BlockType::Slope) {
    return texts.GetDescription(item.ItemId, item.DecorId, inEnglish);
  }
  uint8_t decorId = item.DecorId;
  ItemId material = ConvertSlopeIdToDefaultId(item.ItemId, decorId);
  return texts.GetDescription(material, decorId, inEnglish) + " (" +
         texts.GetDescription(UIElement::Slope, {}, inEnglish) + ")";
}

// Finds the translation through a UIElement spelled exactly like the value. If the names drift
// apart, the text falls back to the bare name of the value, with no error.
template <class E>
std::string TextNamedLike(E value, const ILocalizationController& texts, bool inEnglish) {
  auto element = KitloCore::FromName<UIElement>(KitloCore::NameOf(value));
  return element ? texts.GetDescription(*element, {}, inEnglish) : ToString(value);
}

std::string EnchantmentsText(const Item& item, const ILocalizationController& texts, CustomItemDescriptionType type,
                             bool inEnglish) {
  const std::vector<EnchantElement>& all = item.ItemProperties.Enchantment.Enchantments;
  if (all.empty()) return {};
  std::string text = "\n";
  const bool isOneLine = type == CustomItemDescriptionType::EnchantsInOneLine;
  // Half of the enchantments go on a line, but at least one and at most three: 3 give 1 per line,
  // 5 give 2, and 8 give 3. The early return for an empty list keeps perLine above 0, which the
  // modulo below needs.
  size_t perLine = isOneLine ? all.size() : std::clamp<size_t>(all.size() / 2, 1, 3);
  for (size_t i = 0; i < all.size(); ++i) {
    if (i > 0 && i % perLine == 0) text += "\n";
    text += TextNamedLike(all[i].EnchantmentType, texts, inEnglish);
    text += (isOneLine ? "\u00A0" : " ") + std::to_string(all[i].Level);  // a line never begins with the level
    // Leaving before the separator is added keeps a comma from trailing the single entry.
    if (type == CustomItemDescriptionType::OneEnchantsInDescription) break;
    // With one entry per line, the line break alone separates them.
    if (perLine > 1 && i + 1 < all.size()) text += ", ";
  }
  return text;
}

std::string PotionText(const Item& item, const ILocalizationController& texts, bool hideDuration, bool inEnglish) {
  const PotionProperties& potion = item.ItemProperties.Potion;
  if (potion.PotionType == PotionType::None || potion.PotionType == PotionType::WaterBottle ||
      potion.PotionType == PotionType::Experience) {
    return {};
  }
  // The level lands directly behind whatever text came before, which is the name if there are no
  // enchantments.
  std::string text = potion.Lvl == 2 ? " 2" : "";
  auto duration = GetPotionDuration(potion.PotionType, potion.Lvl, item.ItemId == ItemId::Arrow);
  // This comes before the check of hideDuration, so a type missing from the table shows up even
  // where durations are hidden.
  if (!duration) return text + "\nDoesn't present in potion set";
  if (hideDuration) return text;
  text += "\n";
  if (*duration < 1) return text + texts.GetDescription(UIElement::Instant, {}, inEnglish);
  // Swiftness at level 2 has 1800 ticks, so 90 seconds, shown as "(1:30)". Fractions of a second
  // are dropped.
  int seconds = *duration / TICKS_PER_SECOND;
  char time[32];
  std::snprintf(time, sizeof time, "(%d:%02d)", seconds / 60, seconds % 60);
  return text + time;
}

}  // namespace

std::string GetDescription(const Item& item, const ILocalizationController& texts, CustomItemDescriptionType type,
                           bool useEnglishFallback) {
  using enum CustomItemDescriptionType;
  std::string text = NameText(item, texts, useEnglishFallback) +
                     EnchantmentsText(item, texts, type, useEnglishFallback) +
                     PotionText(item, texts, type == HidePotionDuration, useEnglishFallback);
  if (item.ItemId == ItemId::Rocket) {
    // The variants run through all colours of one size before the next size begins; everything
    // from twice RocketColors upwards is heavy.
    UIElement size = item.DecorId < Constants::RocketColors       ? UIElement::LightWeight
                     : item.DecorId < 2 * Constants::RocketColors ? UIElement::MediumWeight
                                                                  : UIElement::HeavyWeight;
    text += " " + texts.GetDescription(size, {}, useEnglishFallback);
  }
  return text;
}

std::optional<int> GetPotionDuration(PotionType type, int level, bool isArrow) {
  struct Times {
    PotionType Type;
    int ByLevel[3];  // for the plain, longer and stronger potion; 0: works at once
  };
  // An empty list fills ByLevel with zeros. Such a type is known and gives 0, which callers must
  // keep apart from the empty result for a type that is not listed.
  constexpr Times TIMES[] = {
      {PotionType::Akward, {}},
      {PotionType::Thick, {}},
      {PotionType::Mundane, {}},
      {PotionType::WaterBottle, {}},
      {PotionType::Experience, {}},
      {PotionType::Healing, {}},
      {PotionType::Harming, {}},
      {PotionType::Regeneration, {900, 2400, 450}},
      {PotionType::Poison, {900, 2400, 450}},
      {PotionType::Swiftness, {3600, 9600, 1800}},
      {PotionType::Strength, {3600, 9600, 1800}},
      {PotionType::Leaping, {3600, 9600, 1800}},
      {PotionType::Slowness, {1800, 4800, 4800}},
      {PotionType::Weakness, {2700, 7200, 7200}},
      {PotionType::FireResistance, {3600, 9600, 9600}},
      {PotionType::Invisibility, {3600, 9600, 9600}},
      {PotionType::NightVision, {3600, 9600, 9600}},
      {PotionType::WaterBreathing, {3600, 9600, 9600}},
      {PotionType::Decay, {800, 800, 800}},
      {PotionType::Haste, {140, 140, 140}},
  };
  auto times = std::ranges::find(TIMES, type, &Times::Type);
  if (times == std::end(TIMES)) return {};
  // Levels outside the table use its nearest end, so 5 reads the same entry as 2.
  int duration = times->ByLevel[std::clamp(level, 0, 2)];
  // Haste keeps its full 140 ticks on an arrow. The others are divided as whole numbers: 900
  // becomes 112.
  return isArrow && type != PotionType::Haste ? duration / 8 : duration;
}

}  // namespace Qel::Quarvo
