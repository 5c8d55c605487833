// Whether all that the player could see is there.
#pragma once

#include <string>

namespace Qel::Quarvo {

class IServiceLocator;

// Names what of the loaded world is still to come: columns, light, meshes. Empty when nothing is.
std::string MissingInView(const IServiceLocator& container);

}  // namespace Qel::Quarvo
