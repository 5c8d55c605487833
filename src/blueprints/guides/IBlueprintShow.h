// The show of a finished building: a model grows while the camera flies around it, and afterwards the blocks are
// written. Main thread.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "blueprints/model/RichItemId.h"
#include "core/jobs/Action.h"

namespace Qel::Quarvo {

class IBlueprintShow {
 public:
  virtual ~IBlueprintShow() = default;

  struct Building {
    KitloCore::Guid Guide;  // Empty: the plan is built without a guide
    BlueprintPtr Plan;      // null: the plan was deleted
    std::string Name;
    DimensionType Dimension = DimensionType::Upper;
    Blueprint::Placement Placement;  // with the turned blocks
  };
  // Calls `begin` first, and `build`, which writes the blocks, at the end. Each is always called once: at once while
  // another building is shown, and in any case before the world is saved. `build` deletes guides and may close screens,
  // so the caller must not use those afterwards.
  virtual void Build(Building building, Core::Action begin, Core::Action build) = 0;
};

}  // namespace Qel::Quarvo
