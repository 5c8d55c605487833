// The show of a building that is finished: it grows while the camera flies around it, and only then do its blocks
// stand there. Main thread.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "blueprints/model/RichItemId.h"
#include "core/jobs/Action.h"

namespace Qel::Quarvo {

class IBlueprintShow {
 public:
  virtual ~IBlueprintShow() = default;

  struct Building {
    KitloCore::Guid Guide;  // Empty: a plan that is built at once
    BlueprintPtr Plan;      // null: it has gone
    std::string Name;
    DimensionType Dimension = DimensionType::Upper;
    Blueprint::Placement Placement;  // with its turned blocks
  };
  // `begin` is called first, `build` lays the blocks. Each is called once in any case: at once while another building
  // is shown, and before anything is saved. Calling `build` removes guides and may close screens, so let go of it
  // first.
  virtual void Build(Building building, Core::Action begin, Core::Action build) = 0;
};

}  // namespace Qel::Quarvo
