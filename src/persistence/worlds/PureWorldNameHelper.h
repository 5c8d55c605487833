// What a world is called on the screen. Any thread.
#pragma once

#include <string>

namespace Qel::Quarvo {
struct WorldData;
}

namespace Qel::Quarvo::PureWorldNameHelper {

std::string GetPureWorldName(const WorldData& worldData);  // without the id that old names carry

}  // namespace Qel::Quarvo::PureWorldNameHelper
