// Makes the effects of potions and meals. Main thread.
#pragma once

#include <vector>

#include "kitlo/enums/ItemId.h"
#include "kitlo/records/PotionData.h"
#include "mechanics/potions/Potion.h"

namespace Qel::Quarvo {

class IEffectManager;

namespace PotionSet {

// Null for a type without an effect. `level`: 0 plain, 1 longer, 2 stronger; std::out_of_range for one that the kind
// does not have. `isArrow`: a tipped arrow works an eighth as long. Durations above 0, in ticks, replace those of the
// kind: for saved effects and beacons.
PotionPtr GetPotion(PotionType type, int level, bool isArrow = false, int64_t duration = 0, int64_t fullDuration = 0,
                    bool isStatusEffect = false);

// What eating does besides feeding; some of it by chance. Mostly nothing.
std::vector<PotionPtr> GetFood(ItemId itemId);

// What saves keep of the effects on somebody. One that has ended waits for the next tick to be dropped, and is left
// out: without time left it would come back as a fresh one.
std::vector<KitloCore::PotionData> ToRecords(const std::vector<PotionPtr>& potions);
// Gives somebody his saved effects back. One that no longer exists is left out.
void Restore(const std::vector<KitloCore::PotionData>& records, IEffectManager& effects);

}  // namespace PotionSet
}  // namespace Qel::Quarvo
