// Six houses of the villages as files of HouseGenerator, made from the same drawings.
#pragma once

namespace Qel::Quarvo {

class AssetTarget;

void WriteHouseTemplates(AssetTarget& assets);

}  // namespace Qel::Quarvo
