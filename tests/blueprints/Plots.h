// What tests of building plans do with pieces of their world.
#pragma once

#include <string>

#include "blocks/Is.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

inline std::string Show(BlockData block) {
  std::string text = ToString(block.InnerItemId());
  for (int i = 1; i < 8; ++i) text += " " + std::to_string(block.ReadToNetwork(i));
  return text;
}

// Panes and bars have no front, and the rules set one anew.
inline bool IsPane(BlockData block) { return Is::OneOf<ItemId::Glass_Pane, ItemId::Iron_Bars>(block.ItemId()); }

inline void Empty(TestPlay& play, Vector3i corner, Vector3i size) {
  BlueprintBatch batch(play.Services());
  for (int y = size.y - 1; y >= 0; --y)
    for (int x = 0; x < size.x; ++x)
      for (int z = 0; z < size.z; ++z)
        batch.Write(play.World().GetBlockDataPosition(corner + Vector3i(x, y, z)), BlockData());
  batch.Apply();
}

}  // namespace Qel::Quarvo
