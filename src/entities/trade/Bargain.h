// One offer of a trader: what he gives, and what he wants for it. Both are drawn from ranges.
#pragma once

#include <vector>

#include "items/Item.h"

namespace Qel::Quarvo {

struct Goods {
  const Item* Prototype = nullptr;  // of the catalogue
  int MinCount = 1, MaxCount = 1;
  bool Enchanted = false;  // at random
};

class Bargain {
 public:
  Bargain(int id, int tier, std::vector<Goods> contribute, Goods obtain)
      : Id(id), Tier(tier), _contribute(std::move(contribute)), _obtain(obtain) {}

  int Id;
  int Tier;  // the trader's tier from which on he offers it

  const std::vector<Goods>& Contribute() const { return _contribute; }
  const Goods& Obtain() const { return _obtain; }

  void Generate();                                                     // chooses random amounts and enchantments anew
  const ItemPtr& GeneratedObtain() const { return _generatedObtain; }  // a template: give players a clone
  const std::vector<ItemPtr>& GeneratedContribute() const { return _generatedContribute; }
  bool IsContributeItem(const Item& item) const;

 private:
  void GenerateObtainItem();
  void GenerateContributeItems();  // an enchanted book costs more the better it is

  std::vector<Goods> _contribute;
  Goods _obtain;
  ItemPtr _generatedObtain;
  std::vector<ItemPtr> _generatedContribute;
};

}  // namespace Qel::Quarvo
