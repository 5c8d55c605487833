/*
 * Turns the ranges of an offer into concrete stacks, cloned from the catalogue's prototypes. The
 * goods are drawn before the prices, because the price of an enchanted book depends on the level
 * it got.
 */
#include "entities/trade/Bargain.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "items/EnchantSet.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;

namespace {

struct Range {
  int Min = 0, Max = 0;
  // Next leaves out its upper bound, so Max + 1 lets Max itself be drawn.
  int Draw() const { return Next(Min, Max + 1); }
};
constexpr Range BOOK_PRICES[] = {{5, 19}, {8, 32}, {11, 45}, {14, 58}, {17, 64}};  // emeralds, by level

ItemPtr Take(const Goods& goods, int count) {
  const ItemPtr item = goods.Prototype->Clone();
  item->SetStackCount(count);
  return item;
}

void Enchant(Item& item) {
  if (item.ItemId != ItemId::Enchanted_Book) return EnchantSet::SetRandomEnchant(item);
  // Any type from Protection to Piercing is equally likely, so the order of the enum matters here.
  const auto type = EnchantmentType(Next(int(EnchantmentType::Protection), int(EnchantmentType::Piercing) + 1));
  const int level = Next(1, EnchantSet::GetEnchantData(type).MaxLevel + 1);
  item.ItemProperties.Enchantment.Enchantments = {{level, type}};
}

}  // namespace

void Bargain::Generate() {
  GenerateObtainItem();
  GenerateContributeItems();
}

void Bargain::GenerateObtainItem() {
  _generatedObtain = Take(_obtain, Range{_obtain.MinCount, _obtain.MaxCount}.Draw());
  if (_obtain.Enchanted) Enchant(*_generatedObtain);
}

void Bargain::GenerateContributeItems() {
  _generatedContribute.clear();
  for (const Goods& goods : _contribute) {
    Range range{goods.MinCount, goods.MaxCount};
    if (_generatedObtain->ItemId == ItemId::Enchanted_Book && goods.Prototype->ItemId == ItemId::Emerald) {
      const std::vector<EnchantElement>& enchantments = _generatedObtain->ItemProperties.Enchantment.Enchantments;
      if (enchantments.empty()) continue;
      // Level 3 takes the third range, 11 to 45 emeralds; levels above 5 are clamped and pay 17 to
      // 64. This replaces the range of the goods.
      range = BOOK_PRICES[std::clamp(enchantments.front().Level, 1, int(std::size(BOOK_PRICES))) - 1];
    }
    _generatedContribute.push_back(Take(goods, range.Draw()));
  }
}

bool Bargain::IsContributeItem(const Item& item) const {
  return std::ranges::any_of(_generatedContribute, [&](const ItemPtr& price) { return price->IsSameItem(item); });
}

}  // namespace Qel::Quarvo
