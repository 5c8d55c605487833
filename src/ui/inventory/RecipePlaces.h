// Where the recipes of the crafting page lie after something was made. Whoever presses on looks at the list only once,
// and means what he has seen there.
#pragma once

#include <cstddef>
#include <set>
#include <vector>

namespace Qel::Quarvo {

class ShapedRecipes;

struct RecipeOutputInfo {
  const ShapedRecipes* Recipe;
  int AvailableCount;  // pieces of the result that the backpack allows
};

struct SeenRecipes {
  const std::vector<RecipeOutputInfo>& List;
  size_t SeenCount, WholeCount;                 // how many are in view; without the row that its lower end cuts
  const std::set<const ShapedRecipes*>& Tried;  // to make
};

// The sorted list of now, in which what was in view keeps its place. What can be made only now comes into view, too: in
// place of what cannot be made, and if that is too little, of other things, from below. What he has tried to make stays
// in any case, also in the cut row.
std::vector<RecipeOutputInfo> KeepPlaces(const SeenRecipes& before, std::vector<RecipeOutputInfo> now);

}  // namespace Qel::Quarvo
