// What tests of building plans do with pieces of their world.
#pragma once

#include <string>

#include "blocks/Is.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "kitlo/bytes/ByteWriter.h"
#include "mechanics/fixtures/Sign.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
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

// Two signs with a stone between them, and their texts as older versions kept them.
inline BlueprintPtr PlanWithSigns() {
  ByteWriter contents;
  for (const std::string text : {"first", "second"}) {
    ByteWriter record;
    record(int16_t(ItemId::Standing_Sign), Vector3i(7, 7, 7), int32_t(text.size()), int32_t(0));
    record.WriteText(text);
    contents.WriteLittle(int32_t(record.Size()));
    contents.WriteBytes(record.Bytes());
  }
  auto plan = std::make_shared<Blueprint>();
  plan->Size = {1, 1, 3};
  plan->Items = {BlockData(ItemId::Standing_Sign, 0), BlockData(ItemId::Stone, 0), BlockData(ItemId::Standing_Sign, 0)};
  plan->AdditionalData = contents.Take();
  plan->SetName("Signpost");
  return plan;
}

// What stands on the signs of that plan, built at `start`.
inline std::string SignsOf(TestPlay& play, Vector3i start, Blueprint::Rotation turn) {
  const auto read = [&](int z) -> std::string {
    const auto* sign = play.Services().TileEntityManager()->GetSign(
        DimensionType::Upper, Blueprint::ToWorld(start, turn, 0, 0, z), ItemId::Standing_Sign);
    return sign ? sign->Text() : "none";
  };
  return read(0) + ", " + read(2);
}

}  // namespace Qel::Quarvo
