// A seeded random run in which no item may be lost or doubled: one driver and one count for all rules that move items.
// QUARVO_SEED and QUARVO_STEPS give another run, and a longer one.
//
//   TestPlay play;
//   ItemRun run(play);
//   run.Add(100, "filling the chest", [&] { run.Carry(run.Bag(), chest); });
//   run.Add(1, "coming back", [&] { play.ComeBack(); });
//   run.Go(1500);
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/base/Random.h"
#include "items/Item.h"
#include "kitlo/ItemsHolder.h"

namespace Qel::Quarvo {

class TestPlay;

class ItemRun {
 public:
  using Holder = KitloCore::ItemsHolder<Item>;
  using Ledger = std::map<std::string, int>;  // by kind, variant, name, enchantments and wear

  explicit ItemRun(TestPlay& play);

  // Adds an operation. `weight`: how often it comes, compared with the others.
  void Add(int weight, std::string name, std::function<void()> operation);
  // Gives an item another name in the count: items that operations turn into each other share one. A name of "" is not
  // counted, since such items are used up.
  void CountAs(ItemId id, std::string name) { _names[id] = std::move(name); }

  // Runs random operations. Ends at the first difference, and names the step, the operation and the seed.
  void Go(int steps);
  // Counts the items that the player carries and wears, that lie about, that carts, armour stands and the blocks of the
  // loaded columns hold, and Loose.
  Ledger Count() const;
  enum class Where { Carried, Lying, Held };
  void Visit(const std::function<void(const Item&, Where)>& visit) const;  // each stack that Count() counts

  Holder& Bag() const;                   // the player's backpack
  void Carry(Holder& from, Holder& to);  // moves a part of one slot
  void Give(const ItemPtr& item);        // to the player; what he cannot carry goes to Loose; null: nothing

  Engine::Random Dice;
  std::vector<ItemPtr> Loose;

 private:
  struct Operation {
    int Weight;
    std::string Name;
    std::function<void()> Run;
  };

  TestPlay& _play;
  std::vector<Operation> _operations;
  std::map<ItemId, std::string> _names;
};

}  // namespace Qel::Quarvo
