// A seeded random run in which no item may be lost or doubled: one driver and one count for all rules that move items.
//
//   TestPlay play;
//   ItemRun run(play);
//   run.Add("open a chest and take a stack", [](ItemRun& run) { ...; });
//   run.Add("eat an apple", [](ItemRun& run) { ...; run.Expect(ItemId::Apple, -1); });
//   run.Go(500);   // at random, one after the other, with ticks, saves and returns in between
#pragma once

#include <functional>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class TestPlay;

using ItemCounts = std::map<KitloCore::ItemId, int>;

// What the player carries, what lies about, and what the blocks of the loaded columns hold.
ItemCounts CountItems(TestPlay& play);

class ItemRun {
 public:
  explicit ItemRun(TestPlay& play, uint32_t seed = 1) : Play(play), Random(seed) {}

  void Add(std::string name, std::function<void(ItemRun&)> operation) {
    _operations.push_back({std::move(name), std::move(operation)});
  }
  void Expect(KitloCore::ItemId id, int change) { _expected[id] += change; }  // by what the operation makes and uses up

  // Ends at the first difference, and names the step, the operation and the seed.
  void Go(int steps);

  int Below(int end) { return int(Random() % uint32_t(end)); }  // 0 to end - 1

  TestPlay& Play;
  std::mt19937 Random;

 private:
  struct Operation {
    std::string Name;
    std::function<void(ItemRun&)> Run;
  };

  std::vector<Operation> _operations;
  ItemCounts _expected;
};

}  // namespace Qel::Quarvo
