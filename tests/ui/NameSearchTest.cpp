/*
 * Types queries into the name search and compares the names that come back with lists written out
 * by hand. Both tests go through one helper, which wraps the names and the query as SearchText,
 * runs FindByName in the language of the row and turns the hits into plain strings again. The
 * first table is about rank among names that all match; the second is about which names match at
 * all, with near misses beside them. Whole vectors are compared, so a missing name, an extra one
 * or a wrong order fails the row.
 */
#include "ui/widgets/NameSearch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace Qel::Quarvo {
namespace {

using KitloCore::SystemLanguage;
using Names = std::vector<std::string>;

// The index of a hit in all is also its index in names, as both are filled in the same order.
// Equal names would resolve to the first of them, which gives the same text.
Names Find(const Names& names, const std::string& typed, SystemLanguage language = SystemLanguage::English) {
  std::vector<Engine::SearchText> all;
  for (const std::string& name : names) all.emplace_back(name);
  Names found;
  // The trailing return type makes the lambda hand out a reference; without it the deduced type
  // would copy the SearchText.
  for (const Engine::SearchText& name : FindByName(
           all, Engine::SearchText(typed), language, [](const auto& each) -> const auto& { return each; }))
    found.push_back(names[size_t(std::ranges::find(all, name.Written, &Engine::SearchText::Written) - all.begin())]);
  return found;
}

TEST(NameSearch, TheWantedKindComesFirst) {
  struct Case {
    SystemLanguage Language;
    const char* Typed;
    Names Found;  // in this order; asked in the reverse one
  };
  // The first row shows the ranks: the name itself, a name ending in the word, one starting with
  // it, then "Chestplate", where it begins a longer word, and "Orchestra", where it is buried
  // inside.
  const Case CASES[] = {
      {SystemLanguage::English, "chest", {"Chest", "Trapped Chest", "Chest Cart", "Iron Chestplate", "Orchestra"}},
      {SystemLanguage::English, "fence", {"Oak Fence", "Oak Fence Gate"}},
      {SystemLanguage::English, "oak pl", {"Oak Planks", "Oak Planks (Slope)", "Dark Oak Planks"}},
      {SystemLanguage::German, "tür", {"Eichentür", "Türkises Glas"}},
      {SystemLanguage::French, "bois", {"Bois de chêne", "Épée en bois", "Boisson"}},
      {SystemLanguage::ChineseSimplified, "门", {"橡木门", "门廊"}},
      {SystemLanguage::Vietnamese, "đèn", {"Bụi đèn", "Kính đen"}},  // what has the very accents
  };
  // The names go in backwards, so a search that merely kept the order it was given would fail.
  for (const Case& each : CASES)
    EXPECT_EQ(Find(Names(each.Found.rbegin(), each.Found.rend()), each.Typed, each.Language), each.Found) << each.Typed;
}

TEST(NameSearch, FindsWhatIsTypedInAnotherWay) {
  // "Stone", "Chain Boots" and "Red Wool" are here to be near "stove", "chair" and "red house",
  // which must find nothing.
  const Names names{"Dark Oak Door", "Oak Door",  "Enchantment Table", "Red Wool", "Stone",
                    "Épée en bois",  "Eichentür", "Берёзовая дверь",   "Cửa sồi",  "Poção",
                    "참나무 문",     "سيف حديدي", "Block of Iron",     "Peony",    "Камень",
                    "Chain Boots",   "红色羊毛"};
  struct Case {
    const char* Typed;
    Names Found;
    SystemLanguage Language = SystemLanguage::English;
  };
  const Case CASES[] = {
      {"door oak", {"Oak Door", "Dark Oak Door"}},
      {"oak  doors", {"Oak Door", "Dark Oak Door"}},
      {"oakdoor", {"Oak Door", "Dark Oak Door"}},
      {"enchanting table", {"Enchantment Table"}},
      {"iron blocks", {"Block of Iron"}},
      {"peonies", {"Peony"}},
      {"epee de bois", {"Épée en bois"}, SystemLanguage::French},
      {"Eichentueren", {"Eichentür"}, SystemLanguage::German},
      {"дверь березовая", {"Берёзовая дверь"}, SystemLanguage::Russian},
      {"камни", {"Камень"}, SystemLanguage::Russian},
      {"soi cua", {"Cửa sồi"}, SystemLanguage::Vietnamese},
      {"poções", {"Poção"}, SystemLanguage::Portuguese},
      {"문 참나무", {"참나무 문"}, SystemLanguage::Korean},
      {"السيف", {"سيف حديدي"}, SystemLanguage::Arabic},
      {"红羊毛", {"红色羊毛"}, SystemLanguage::ChineseSimplified},
      {"stove", {}},  // other words
      {"chair", {}},
      {"red house", {}},
      {"of", {"Block of Iron"}},
      {"?!", {}},
      {"", names},
  };
  // An empty query gives back the names in their given order, while one of mere punctuation finds
  // none.
  for (const Case& each : CASES) EXPECT_EQ(Find(names, each.Typed, each.Language), each.Found) << each.Typed;
}

}  // namespace
}  // namespace Qel::Quarvo
