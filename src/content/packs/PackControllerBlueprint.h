// The pack of a building plan: its file and its picture.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "content/packs/PackController.h"

namespace Qel::Quarvo {

class PackControllerBlueprint final : public PackController<Blueprint> {
 public:
  // `forEditor`: the saved plan is marked as one that came with the game, too.
  InfoData Pack(const Blueprint& data, bool forEditor, bool caching) override;

  // Packs one of the player's own plans into the export folder of that request, from which moderators publish it. Any
  // thread; throws.
  InfoData PackBlueprint(const std::string& requestId, const std::string& localBlueprintId);

 protected:
  Path GetDataDirectoryPath(const Blueprint& data, bool caching) const override;

 private:
  InfoData PackTo(const Blueprint& data, bool caching, const Path& target);
};

}  // namespace Qel::Quarvo
