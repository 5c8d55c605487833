// Draws pictures of models that came without them, as a host's furniture does: one a frame, as soon as his world
// stands. Main thread.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

// Draws until the returned object is destroyed. Null: no picture is missing, as in one's own worlds.
std::shared_ptr<void> DrawMissingIcons(IServiceLocator& container);

}  // namespace Qel::Quarvo
