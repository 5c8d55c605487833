// Checks whether everything that the player could see is loaded and drawn.
#pragma once

#include <string>

namespace Qel::Quarvo {

class IServiceLocator;

// Names what is missing in view: columns, light, meshes. Empty when all is there.
std::string MissingInView(const IServiceLocator& container);

}  // namespace Qel::Quarvo
