/*
 * Checks that world records keep a fixed form, in bytes and in text, and that DataMapper turns
 * items and blocks into records and back without losing what a record can hold. The byte test
 * writes one marker and reads it again. The mapper tests call Convert twice, as the argument's
 * type picks the direction: one call makes the record, the next makes the game's value.
 */
#include <gmock/gmock.h>

#include "items/CrossbowHelper.h"
#include "items/ItemSet.h"
#include "shell/records/WorldData.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

TEST(WorldData, MarkersHaveOneFixedForm) {
  PositionMarker marker{"ab", {1, 0.5f, 0, 1}, {1, 64, -1}, DimensionType::Nether, true, PositionMarkerType::Death};
  ByteWriter out;
  marker.Serialize(out);
  // Numbers stand in little endian order: 1.0f is 00 00 80 3F and -1 is FF four times. A length
  // byte, 2, comes before the text, and the dimension, the flag and the type take one byte each at
  // the end.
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

TEST(DataMapper, ItemsComeBackFromTheirRecords) {
  // A missing item comes back as null, so an empty slot can be converted without asking first.
  EXPECT_EQ(DataMapper::Convert(DataMapper::Convert(ItemPtr())), nullptr);
  EXPECT_EQ(DataMapper::Convert(ItemData()), nullptr) << "air";

  ItemPtr pick = ItemSet::GetItemClone(ItemId::Iron_Pickaxe, 0);
  pick->SetDurability(12.5f);
  pick->SetBackpackId(7);
  pick->ItemName = "Old friend";
  pick->ItemProperties.Enchantment = {{{3, EnchantmentType::Efficiency}}, 2};
  ItemData record = DataMapper::Convert(pick);
  ItemPtr back = DataMapper::Convert(record);
  ASSERT_TRUE(back);
  EXPECT_NE(back, pick);
  EXPECT_TRUE(back->IsSameItem(*pick));
  EXPECT_EQ(back->ItemProperties.Durability(), 12.5f);
  EXPECT_EQ(back->ItemProperties.Enchantment.WorkPenalty, 2);
  EXPECT_EQ(back->BackpackId(), 7);
  EXPECT_EQ(back->StackCount(), 1);
}

TEST(DataMapper, ACrossbowThatLostItsProjectileOnTheWayIsLoaded) {
  ItemData record = DataMapper::Convert(ItemSet::GetItemClone(ItemId::Crossbow, 1));
  record.MetaData = nullptr;  // as it travels between players
  const ItemPtr arrow = CrossbowHelper::GetProjectile(DataMapper::Convert(record));
  ASSERT_TRUE(arrow);
  EXPECT_EQ(arrow->ItemId, ItemId::Arrow);
}

TEST(DataMapper, BlocksKeepWhatTheRecordHasRoomFor) {
  BlockData stairs = BlockData(ItemId::Oak_Wood_Stairs, 3).WithFace(Direction::West).WithHeight(7).WithAdditional(2);
  stairs.SetStateData(2);
  // Compared before the extra data is set: the record has no place for it, so 9 comes back as 0
  // and SameBytes would fail.
  EXPECT_TRUE(DataMapper::Convert(DataMapper::Convert(stairs, 5)).SameBytes(stairs));
  stairs.SetExtraData(9);
  EXPECT_EQ(DataMapper::Convert(DataMapper::Convert(stairs, 5)).ExtraData(), 0);
}

}  // namespace Qel::Quarvo
