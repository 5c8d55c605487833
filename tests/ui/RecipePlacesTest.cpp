// Where recipes lie after something was made. Letters are recipes: a capital one can be made, a small one lacks
// something.
#include "ui/inventory/RecipePlaces.h"

#include <gtest/gtest.h>

#include <cctype>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "mechanics/recipes/Recipes.h"

namespace Qel::Quarvo {
namespace {

// Checks KeepPlaces by writing recipe lists as words. The address of a recipe in this table is its
// identity: Read turns letters into pointers and counts, and Write turns them back by their
// distance from the table's start, so a pointer from elsewhere could not be written.
const std::vector<ShapedRecipes> RECIPES(26, ShapedRecipes(1, 1, {nullptr}, nullptr, {}));

const ShapedRecipes* RecipeOf(char letter) { return &RECIPES[size_t(std::tolower(letter) - 'a')]; }

std::vector<RecipeOutputInfo> Read(std::string_view letters) {
  std::vector<RecipeOutputInfo> list;
  for (const char letter : letters) list.push_back({RecipeOf(letter), std::isupper(letter) ? 1 : 0});
  return list;
}

// A recipe at index 2 with a count above 0 gives 'A' + 2 = 'C', with none 'c'.
std::string Write(const std::vector<RecipeOutputInfo>& list) {
  std::string letters;
  for (const RecipeOutputInfo& info : list)
    letters += char((info.AvailableCount > 0 ? 'A' : 'a') + (info.Recipe - RECIPES.data()));
  return letters;
}

TEST(RecipePlacesTest, WhatWasInViewKeepsItsPlace) {
  struct Case {
    const char *Name, *Whole, *Cut, *Below, *Tried, *Now, *Expected;
  };
  // In "ABCd" with E and F new, the places of C and d, the last two in view, go to E and F, and C
  // and d follow below: "ABEFCd". With A and C tried, E takes the place of B instead.
  constexpr Case CASES[] = {
      {"the backpack has changed the order", "ABcd", "", "eF", "A", "FBAdce", "ABcdFe"},
      {"nothing more can be made of them", "ABC", "", "", "A", "C", "abC"},
      {"what can be made now takes the place of what cannot", "Abcd", "", "", "A", "EAbcd", "AbcEd"},
      {"what can be made now and was in view", "Abcd", "", "", "A", "CAbd", "AbCd"},
      {"other things give way when that is too little", "ABCd", "", "", "A", "EFABCd", "ABEFCd"},
      {"but not what he has tried", "ABC", "", "", "AC", "EABC", "AECB"},
      {"a row that is cut moves", "AB", "CD", "", "A", "DCBA", "ABDC"},
      {"but not what he has tried there", "AB", "CD", "", "AD", "EDCBA", "AECDB"},
  };
  for (const Case& c : CASES) {
    // The old list is the three parts in a row; for "AB" and "CD" four recipes are in view, two of
    // them whole.
    const auto before = Read(std::string(c.Whole) + c.Cut + c.Below);
    const size_t whole = std::string_view(c.Whole).size(), cut = std::string_view(c.Cut).size();
    std::set<const ShapedRecipes*> tried;
    for (const char letter : std::string_view(c.Tried)) tried.insert(RecipeOf(letter));
    EXPECT_EQ(Write(KeepPlaces({before, whole + cut, whole, tried}, Read(c.Now))), c.Expected) << c.Name;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
