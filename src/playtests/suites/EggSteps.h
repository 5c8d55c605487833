// What several suites do with spawn eggs: takes them from the pages of the inventory, holds them, and lets them hatch.
#pragma once

#include "kitlo/enums/EntityId.h"
#include "playtests/framework/PlayTestAPI.h"

namespace Qel::Quarvo::PlayTests {

class EggSteps : public PlayTestAPI {
 protected:
  void HatchFromCatalogue();       // three kinds, in a creative world
  void HatchFromBackpack();        // two kinds, in a survival world
  void FillHotbarFromCatalogue();  // one kind for each of the first three slots

  static int Count(EntityId id);  // creatures that live
  static void CheckInHand(ItemId itemId, uint8_t decorId);

 private:
  void HatchOne(EntityId id) const;
};

}  // namespace Qel::Quarvo::PlayTests
