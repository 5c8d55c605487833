/*
 * Checks records through their public interface: what a new player holds, how generator settings
 * go to bytes and back and into JSON, and how metadata seen through its base reference still finds
 * its concrete type. The cases share no state.
 */
#include <gmock/gmock.h>

#include "kitlo/records/GeneratorData.h"
#include "kitlo/records/PlayerData.h"

namespace Qel::KitloCore {

TEST(Records, NewPlayerWearsNothing) {
  PlayerData player(4);
  ASSERT_EQ(player.ArmorItems.size(), 4u);
  EXPECT_EQ(player.ArmorItems[3].ItemId, ItemId::Void);
  EXPECT_EQ(player.ArmorItems[3].BackpackId, -1);
  EXPECT_EQ(player.ArmorItems[3].StackCount, -1);
  EXPECT_FALSE(HadDeathInDimension(player, DimensionType::Upper));
}

TEST(Records, GeneratorDataHasABinaryAndATextForm) {
  GeneratorData data{1, true, true, false, true, true}, back;
  ByteWriter out;
  GeneratorData::Serialize(data, out);
  // The leading 1 takes four bytes, highest first, and each flag one byte after it, so the 0 at
  // index 6 is the false flag.
  EXPECT_THAT(out.Bytes(), testing::ElementsAre(0, 0, 0, 1, 1, 1, 0, 1, 1));
  ByteReader in(out.Bytes());
  GeneratorData::Deserialize(in, back);
  EXPECT_EQ(back, data);
  EXPECT_EQ(data.PackJson(),
            R"({"Version":1,"UseDecorations":true,"UseDungeons":true,"UseWaterLakes":false,"UseLavaLakes":true,)"
            R"("UseVillages":true})");
}

TEST(Records, MetaDataKnowsItsKind) {
  CrossbowItemMetaData loaded;
  const ItemMetaData& any = loaded;
  EXPECT_EQ(any.OfType<CrossbowItemMetaData>(), &loaded);
  EXPECT_EQ(any.Type(), ItemMetaDataType::CrossbowProjectile);
}

}  // namespace Qel::KitloCore
