/*
 * Tests the binary form of items: writing and reading back, its size, and its refusal of damaged
 * bytes. Pack and Unpack are the two halves of the round trip, and Unpack also insists that no
 * byte is left over. Damage is made by cutting or changing the bytes of a good record at known
 * positions, so those tests depend on the exact layout.
 */
#include "items/ItemRecord.h"

#include <gtest/gtest.h>

#include "items/ItemSet.h"

namespace Qel::Quarvo {
namespace {

std::vector<uint8_t> Pack(const Item& item) {
  ByteWriter out;
  ItemRecord::Write(out, item);
  return out.Take();
}

ItemPtr Unpack(std::span<const uint8_t> bytes) {
  ByteReader in(bytes);
  ItemPtr item = ItemRecord::Read(in);
  EXPECT_EQ(in.Left(), 0u);
  return item;
}

// IsSameItem overlooks differences in count and durability, so the item that was read is packed
// again and its bytes compared, which covers everything that is written.
TEST(ItemRecord, KeepsEveryKindOfItem) {
  for (auto list : {ItemSet::GetFoodItems(), ItemSet::GetEquipmentItems(), ItemSet::GetDecorationItems(),
                    ItemSet::GetBlocksItems(), ItemSet::GetOtherItems(), ItemSet::GetMechanismsItems()}) {
    for (const Item* item : list) {
      std::vector<uint8_t> bytes = Pack(*item);
      ItemPtr read = Unpack(bytes);
      EXPECT_TRUE(read->IsSameItem(*item)) << item->ToString();
      EXPECT_EQ(read->Height, item->Height) << item->ToString();
      EXPECT_EQ(Pack(*read), bytes) << item->ToString();
    }
  }
}

TEST(ItemRecord, KeepsWhatHappenedToAnItem) {
  ItemPtr sword = ItemSet::GetItemClone(ItemId::Iron_Sword, 0);
  // The half is exact in binary, so the value can be compared for equality after the round trip.
  sword->SetDurability(120.5f);
  sword->SetBackpackId(35);
  sword->ItemName = "Schärfe";
  sword->ItemProperties.Enchantment = {{{5, EnchantmentType::Sharpness}, {1, EnchantmentType::Mending}}, 7};
  ItemPtr read = Unpack(Pack(*sword));
  EXPECT_TRUE(read->IsSameItem(*sword));
  EXPECT_EQ(read->BackpackId(), 35);
  EXPECT_EQ(read->ItemProperties.Durability(), 120.5f);
  EXPECT_EQ(read->ItemProperties.MaxDurability(), 251);
  EXPECT_EQ(read->ItemProperties.Damage(), 7);
  EXPECT_EQ(read->ItemProperties.Enchantment.WorkPenalty, 7);
}

TEST(ItemRecord, IsAsLongAsNeeded) {
  struct Case {
    const char* Name;
    ItemId Id;
    const char* ItemName;
    int WorkPenalty;
    size_t Size;
  };
  // Optional parts cost nothing when absent: stone takes 36 bytes and a sword 4 more. A name of
  // five letters or a work penalty each bring stone to 52.
  constexpr Case CASES[] = {
      {"plain stone", ItemId::Stone, "", 0, 36},
      {"named stone", ItemId::Stone, "Rocky", 0, 52},
      {"repaired stone", ItemId::Stone, "", 3, 52},
      {"sword", ItemId::Iron_Sword, "", 0, 40},
  };
  for (const Case& c : CASES) {
    ItemPtr item = ItemSet::GetItemClone(c.Id, 0);
    item->ItemName = c.ItemName;
    item->ItemProperties.Enchantment.WorkPenalty = c.WorkPenalty;
    std::vector<uint8_t> bytes = Pack(*item);
    EXPECT_EQ(bytes.size(), c.Size) << c.Name;
    EXPECT_EQ(Unpack(bytes)->ItemName, c.ItemName) << c.Name;
    EXPECT_EQ(Unpack(bytes)->ItemProperties.Enchantment.WorkPenalty, c.WorkPenalty) << c.Name;
  }
}

TEST(ItemRecord, LargeStacksStopAtWhatFits) {
  // The count stops at 255, the largest value of an unsigned byte, instead of wrapping round to
  // 1000 % 256 = 232.
  EXPECT_EQ(Unpack(Pack(*ItemSet::GetItemClone(ItemId::Coin, 0, 1000)))->StackCount(), 255);
}

TEST(ItemRecord, LoadedCrossbowsStayLoaded) {
  ItemPtr crossbow = Unpack(Pack(*ItemSet::GetItem(ItemId::Crossbow, 2)));
  const auto* load = crossbow->MetaData->OfType<CrossbowItemMetaData>();
  ASSERT_NE(load, nullptr);
  EXPECT_EQ(load->Projectile.ItemId, ItemId::Rocket);
  // The unloaded variant must come back without any metadata, not with an empty load.
  EXPECT_EQ(Unpack(Pack(*ItemSet::GetItem(ItemId::Crossbow, 0)))->MetaData, nullptr);
}

TEST(ItemRecord, RefusesDamagedOnes) {
  ItemPtr sword = ItemSet::GetItemClone(ItemId::Iron_Sword, 0);
  sword->ItemName = "Edge";
  sword->ItemProperties.Enchantment.Enchantments = {{5, EnchantmentType::Sharpness}};
  const std::vector<uint8_t> good = Pack(*sword);
  // Refusal may be an empty pointer or a RecordError. Any other exception leaves the lambda and
  // fails the test.
  auto isRefused = [](std::span<const uint8_t> bytes) {
    ByteReader in(bytes);
    try {
      return !ItemRecord::Read(in);
    } catch (const KitloCore::RecordError&) {
      return true;
    }
  };
  // The cuts leave nothing, one byte less than the 36 of a plain item, one byte less than the 40
  // of a plain sword, and a record without its last 8 bytes.
  for (size_t length : {size_t(0), size_t(35), size_t(39), good.size() - 8}) {
    EXPECT_TRUE(isRefused(std::span(good).first(length))) << length;
  }
  // These offsets hold for this sword only. Its plain part ends at 40, and the four letters of
  // "Edge" are part of the distance to 48, so another name would shift the later two.
  constexpr size_t NAME_LENGTH = 40, ENCHANTMENT_LENGTH = 48, ENCHANTMENT_COUNT = 56;
  for (size_t at : {NAME_LENGTH, ENCHANTMENT_LENGTH, ENCHANTMENT_COUNT}) {
    for (uint8_t high : {0x7F, 0xFF}) {
      std::vector<uint8_t> bad = good;
      bad[at] = high;
      EXPECT_TRUE(isRefused(bad)) << at;
    }
  }

  // An item behind a damaged one can still be read.
  std::vector<uint8_t> two = good;
  // Spoils the count but leaves both lengths alone. Reading then gives an empty pointer without
  // throwing, and the reader stands at the start of the next record.
  two[ENCHANTMENT_COUNT + 3] = 2;
  two.insert(two.end(), good.begin(), good.end());
  ByteReader in(two);
  EXPECT_FALSE(ItemRecord::Read(in));
  EXPECT_EQ(ItemRecord::Read(in)->ItemName, "Edge");

  // A changed variant byte, unlike a wrong length, does not make the record unreadable.
  std::vector<uint8_t> oddVariant = Pack(*ItemSet::GetItem(ItemId::Stone, 0));
  oddVariant[34] = 200;
  EXPECT_EQ(Unpack(oddVariant)->Height, 15);
}

TEST(TileCfg, StandsBeforeTheContentsOfABlock) {
  ByteWriter out;
  // Written by hand in the order id, position, count, so the test fixes the layout independently
  // of any writer for TileCfg. The negative coordinate checks that the sign survives.
  out(ItemId::Chest, Vector3i(-5, 64, 1000), int32_t(2));
  ASSERT_EQ(out.Size(), TileCfg::SIZE);
  ByteReader in(out.Bytes());
  TileCfg tile = TileCfg::Deserialize_TC(in);
  EXPECT_EQ(tile.Id, ItemId::Chest);
  EXPECT_EQ(tile.Position, Vector3i(-5, 64, 1000));
  EXPECT_EQ(tile.Count, 2);
}

}  // namespace
}  // namespace Qel::Quarvo
