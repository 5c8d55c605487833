/*
 * Joins the lists of all folders into one by calling their functions in the order of the table and
 * moving the samples over, so a new folder's function has to be added there to be seen.
 */
#include "benchmarks/screens/Samples.h"

#include <algorithm>
#include <iterator>

namespace Qel::Quarvo {

std::vector<Sample> AllSamples() {
  std::vector<Sample> all;
  for (auto samples : {// one line a folder, sorted by name
                       BlueprintSamples, ChatSamples, DialogSamples, FurniturePackSamples, FurnitureSamples, HudSamples,
                       InventorySamples, MenuSamples, ModerationSamples, OnlineSamples, PlanSamples, RoundsSamples,
                       SessionSamples, SettingsSamples, TradeSamples}) {
    std::vector<Sample> some = samples();
    std::ranges::move(some, std::back_inserter(all));
  }
  return all;
}

}  // namespace Qel::Quarvo
