// Draws pictures of models that came without them, as a host's furniture does: one a frame, as soon as his world
// stands. Main thread.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

// Goes on as long as what it gives lives. Null where nothing is missing: in one's own worlds.
std::shared_ptr<void> DrawMissingIcons(IServiceLocator& container);

}  // namespace Qel::Quarvo
