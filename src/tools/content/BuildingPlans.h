// The building plans that the game brings, as files that are read where they lie.
#pragma once

namespace Qel::Quarvo {

class AssetTarget;

void WriteBuildingPlans(AssetTarget& assets);

}  // namespace Qel::Quarvo
