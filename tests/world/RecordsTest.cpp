#include <gmock/gmock.h>

#include "world/records/WorldData.h"

namespace Qel::Quarvo {

TEST(WorldData, MarkersHaveOneFixedForm) {
  PositionMarker marker{"ab", {1, 0.5f, 0, 1}, {1, 64, -1}, DimensionType::Nether, true, PositionMarkerType::Death};
  ByteWriter out;
  marker.Serialize(out);
  EXPECT_THAT(out.Bytes(),
              testing::ElementsAre(0, 0, 0, 0, 2, 'a', 'b', 0, 0, 0x80, 0x3F, 0, 0, 0, 0x3F, 0, 0, 0, 0,  //
                                   0, 0, 0x80, 0x3F, 0, 0, 0, 1, 0, 0, 0, 64, 0xFF, 0xFF, 0xFF, 0xFF, 1, 1, 1));
  ByteReader in(out.Bytes());
  EXPECT_EQ(PositionMarker::Deserialize(in).ToString(), marker.ToString());
}

TEST(WorldData, PortalsCanBeRead) {
  PortalData portal{.Position = {1, 64, 5}, .Corners = {{1, 64, 5}, {1, 66, 5}}};
  EXPECT_EQ(portal.ToString(),
            "{ Position: [1,64,5], PlayerPosition: [0,0,0], DimensionType: Upper, IsDirectionX: False, "
            "Corners: [ [1,64,5], [1,66,5] ], IsMainInArea: False, Entities: [  ] }");
}

}  // namespace Qel::Quarvo
