/*
 * Merges a fresh list of recipes with the one on view, so that what the player sees moves as
 * little as possible. Seen recipes get their new counts, some give way to recipes that have just
 * become possible, and the rest return to their old places.
 */
#include "ui/inventory/RecipePlaces.h"

#include <algorithm>

namespace Qel::Quarvo {
namespace {

struct Seen {
  size_t Place;
  RecipeOutputInfo Now;
  int CountBefore;
  bool IsTried, GivesWay = false;
};

// A recipe missing from the list counts as one that can't be made.
int CountIn(const std::vector<RecipeOutputInfo>& list, const ShapedRecipes* recipe) {
  const auto found = std::ranges::find(list, recipe, &RecipeOutputInfo::Recipe);
  return found == list.end() ? 0 : found->AvailableCount;
}

}  // namespace

std::vector<RecipeOutputInfo> KeepPlaces(const SeenRecipes& before, std::vector<RecipeOutputInfo> now) {
  std::vector<Seen> seen;
  for (size_t place = 0; place < before.SeenCount; ++place) {
    const auto& [recipe, count] = before.List[place];
    const bool isTried = before.Tried.contains(recipe);
    // Recipes in the cut row keep their place only if they were tried.
    if (isTried || place < before.WholeCount) seen.push_back({place, {recipe, CountIn(now, recipe)}, count, isTried});
  }
  const auto isSeen = [&](const RecipeOutputInfo& info) {
    return std::ranges::any_of(seen, [&](const Seen& each) { return each.Now.Recipe == info.Recipe; });
  };
  const auto isNew = [&](const RecipeOutputInfo& info) {
    return info.AvailableCount > 0 && CountIn(before.List, info.Recipe) == 0;
  };

  auto newCount =
      std::ranges::count_if(now, [&](const RecipeOutputInfo& info) { return isNew(info) && !isSeen(info); });
  const auto makeRoom = [&](auto canGo) {
    for (auto each = seen.rbegin(); each != seen.rend() && newCount > 0; ++each)
      if (!each->IsTried && canGo(*each)) each->GivesWay = true, --newCount;
  };
  // Works upwards from the lowest seen recipe, freeing one place for each new one. Those
  // impossible before and now go first, then those that were possible before; tried ones stay, as
  // do those that became possible in place.
  makeRoom([](const Seen& each) { return each.CountBefore == 0 && each.Now.AvailableCount == 0; });
  makeRoom([](const Seen& each) { return each.CountBefore > 0; });

  std::erase_if(seen, [](const Seen& each) { return each.GivesWay; });
  std::erase_if(now, isSeen);
  std::ranges::stable_partition(now, isNew);
  // Places rise, so a later insertion doesn't shift an earlier one. Place 7 in a list of 4 becomes
  // the end.
  for (const Seen& each : seen) now.insert(now.begin() + ptrdiff_t(std::min(each.Place, now.size())), each.Now);
  return now;
}

}  // namespace Qel::Quarvo
