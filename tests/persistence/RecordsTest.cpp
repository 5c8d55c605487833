/*
 * Writes items, creatures, players, worlds and blueprint information with their serializers and
 * compares what is read back. The records nest, and so do the helpers that make the samples: a
 * world holds a player, who holds items and a creature. Three kinds of check recur: a round trip,
 * a record of an older version put together by hand, and a record cut off at each possible length.
 * A creature's record contains the time of writing, so two writings of the same thing are compared
 * by size, or with those bytes left out.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "attic/world/EntityDataCreator.h"
#include "core/DebugQel.h"
#include "entities/CreatureInfoSerializer.h"
#include "items/ItemRecord.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/columns/BlocksSerializerExtensions.h"
#include "persistence/records/BaseSafeEntitySerializer.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "persistence/records/PlayerSerializer.h"
#include "persistence/records/SharedInfoSerializationExtensions.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/records/DiffController.h"
#include "shell/records/EntityData.h"
#include "shell/records/EntityDataExtensions.h"
#include "shell/records/LeadData.h"
#include "tests/support/ExpectedLog.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::CrossbowItemMetaData;

// Gives two capital digits for each byte, the high half first, so 0x2C becomes "2C". Byte n
// therefore starts at character 2 * n, which the comparison of creature records below relies on.
std::string Hex(std::span<const uint8_t> bytes) {
  std::string text;
  for (uint8_t byte : bytes) {
    constexpr char DIGITS[] = "0123456789ABCDEF";
    text += {DIGITS[byte >> 4], DIGITS[byte & 15]};
  }
  return text;
}

// Wherever a record is cut off, reading it must end with an exception or with a value.
template <class F>
void ExpectSafeWhenCut(std::span<const uint8_t> bytes, F read) {
  // Tries the lengths from 0 to one less than the whole. Nothing is asked of the value that is
  // read, and RecordError is the one exception that is swallowed: any other leaves this function
  // and fails the test.
  for (size_t length = 0; length < bytes.size(); ++length) {
    const std::vector<uint8_t> cut(bytes.begin(), bytes.begin() + ptrdiff_t(length));  // to notice reading past its end
    try {
      read(ByteReader(cut));
    } catch (const RecordError&) {
    }
  }
}

// The plain item of these tests, whose numbers reappear in the expected bytes. BackpackId is also
// the slot in which a container puts the item when it is read.
ItemData Dirt() {
  ItemData dirt;
  dirt.ItemId = ItemId::Dirt;
  dirt.BackpackId = 2;
  dirt.StackCount = 5;
  dirt.Durability = 1;
  dirt.IsBlock = true;
  return dirt;
}

// Has what a plain item lacks: a name with a letter outside ASCII, an enchantment, and metadata
// that contains another whole item. That nesting is what the tests of damaged and endless metadata
// build on.
ItemData LoadedCrossbow() {
  auto load = std::make_shared<CrossbowItemMetaData>();
  load->Projectile = Dirt();
  ItemData crossbow;
  crossbow.ItemId = ItemId::Crossbow;
  crossbow.ItemName = "Äxte";
  crossbow.Enchantments->push_back({2, KitloCore::EnchantmentType::Piercing});
  crossbow.MetaData = std::move(load);
  return crossbow;
}

TEST(ItemSerializerExtensions, HasFixedForms) {
  ByteWriter out;
  // The numbers can be traced through the text: slot 2 and count 5 stand with their highest byte
  // first, but the durability 1.0f, 0x3F800000, with its lowest byte first. A change in any of
  // these bytes would make stored items unreadable. The last byte belongs to the metadata, which
  // version 1 does not have.
  ItemSerializerExtensions::SerializeItem(out, Dirt());
  EXPECT_EQ(Hex(out.Bytes()),
            "0003"
            "00"
            "00000002"
            "00000005"
            "0000803F"
            "01"
            "00000000"
            "00000000"
            "00000000"
            "00000000"
            "00000000"
            "00");
  out.Clear();
  ArmorItemsSerializerExtentions::Serialize(out, {});
  // Empty places are written too, so the size is not zero, and they come back as null pointers
  // instead of items made of air.
  EXPECT_EQ(out.Size(), 181u);
  ByteReader in(out.Bytes());
  for (const ItemPtr& item : ArmorItemsSerializerExtentions::Deserialize(in)) EXPECT_FALSE(item);
}

TEST(ItemSerializerExtensions, KeepsEverythingButWhatItsVersionLacks) {
  // Version 1 has no place for metadata, so the projectile is lost there and counts as Air below.
  // Name and enchantments have to survive in both versions, and the reader must end exactly at the
  // end of the record.
  for (uint8_t version : {uint8_t(1), uint8_t(2)}) {
    ByteWriter out;
    ItemSerializerExtensions::SerializeItem(out, LoadedCrossbow(), version);
    ByteReader in(out.Bytes());
    const ItemData item = ItemSerializerExtensions::DeserializeItem(in, version);
    EXPECT_EQ(in.Left(), 0u);
    EXPECT_EQ(item.ItemName, "Äxte");
    EXPECT_EQ(item.Enchantments, LoadedCrossbow().Enchantments);
    const auto* load = item.MetaData ? item.MetaData->OfType<CrossbowItemMetaData>() : nullptr;
    EXPECT_EQ(load ? load->Projectile.ItemId : ItemId::Air, version == 2 ? ItemId::Dirt : ItemId::Air);
    ExpectSafeWhenCut(out.Bytes(), [&](ByteReader cut) { ItemSerializerExtensions::DeserializeItem(cut, version); });
  }
}

TEST(ItemSerializerExtensions, AnItemOutlivesItsDamagedMetadata) {
  ByteWriter out, plain;
  ItemSerializerExtensions::SerializeItem(out, LoadedCrossbow());
  ItemSerializerExtensions::SerializeItem(plain, Dirt());
  // The length of the metadata: 2 bytes and then the projectile, written like a plain item. This
  // holds because a plain item without name, enchantments or metadata has the same size wherever
  // it stands. The four bytes in front of the metadata hold this length.
  const size_t load = 2 + plain.Size();
  for (int claimed : {0, 1, 10, int(load) - 1}) {
    // Keeps just the claimed number of bytes and writes the same number into the length field. The
    // record is then whole from the outside, while its metadata ends too early: of 39 bytes there
    // are 0, 1, 10 or 38.
    std::vector<uint8_t> bytes(out.Bytes().begin(), out.Bytes().end() - long(load) + claimed);
    KitloCore::ByteConverter::ToByteArray(int32_t(claimed), bytes, out.Size() - load - 4);
    ByteReader in(bytes);
    const Testing::ExpectedLog log("size");
    const ItemData item = ItemSerializerExtensions::DeserializeItem(in);
    EXPECT_EQ(item.ItemId, ItemId::Crossbow) << claimed;
    EXPECT_FALSE(item.MetaData) << claimed;
    // The reader has to move on by the claimed length even though the metadata was given up, or
    // whatever follows the item would be read from the wrong place.
    EXPECT_EQ(in.Left(), 0u) << claimed;
  }
}

// A record could claim that a crossbow is loaded with a crossbow that is loaded with a crossbow, and so on.
TEST(ItemSerializerExtensions, DoesNotFollowEndlessNesting) {
  ItemData item = Dirt();
  // Wraps the item from the inside outwards, so the dirt ends up within 2000 crossbows. The item
  // is assigned anew after the move because its old content now belongs to the load.
  for (int i = 0; i < 2000; ++i) {
    auto load = std::make_shared<CrossbowItemMetaData>();
    load->Projectile = std::move(item);
    item = ItemData();
    item.ItemId = ItemId::Crossbow;
    item.MetaData = std::move(load);
  }
  ByteWriter out;
  ItemSerializerExtensions::SerializeItem(out, item);
  ByteReader in(out.Bytes());
  // Just the outermost metadata is asked for, so the depth at which nesting ends is left open. All
  // bytes must be consumed all the same.
  EXPECT_TRUE(ItemSerializerExtensions::DeserializeItem(in).MetaData);
  EXPECT_EQ(in.Left(), 0u);
}

TEST(ItemSerializerExtensions, ContainersKeepTheirSlots) {
  ItemsHolder<Item> chest(27), read(27);
  const ItemPtr apples = ItemSet::GetItemClone(ItemId::Apple, 0, 7);
  // Seven apples go into slot 20 of 27. One occupied slot after reading shows that the empty ones
  // were not filled with anything.
  chest.AddByIndex(apples, 7, 20, false);
  ByteWriter out;
  BackpackSerializerExtensions::Serialize(out, chest);
  ByteReader in(out.Bytes());
  BackpackSerializerExtensions::Deserialize(in, read);
  EXPECT_EQ(read.OccupiedSlots(), 1);
  EXPECT_EQ(read.GetByIndex(20)->StackCount(), 7);

  ItemData lapis = Dirt();  // its name in lists of version 2
  lapis.ItemId = ItemId::Dye;
  lapis.DecorId = 4;
  out.Clear();
  // The head of a list of version 2 with one item, written by hand. Reading such a list turns dye
  // with DecorId 4 into Lapis_Lazuli, and puts it into slot 2, the BackpackId that Dirt gave it.
  out(uint8_t(2), int32_t(1));
  ItemSerializerExtensions::SerializeItem(out, lapis);
  ByteReader old(out.Bytes());
  BackpackSerializerExtensions::Deserialize(old, read);
  EXPECT_EQ(read.GetByIndex(2)->ItemId, ItemId::Lapis_Lazuli);
}

// --- Entities

EntityData Camel() {
  // Each call makes a new Guid, so two camels are never the same one; a test that compares has to
  // keep the camel it wrote. The position belongs to the column that starts at 16, -16, since 20
  // and -3 are rounded down to multiples of 16.
  EntityData camel;
  camel.Id = EntityId::Camel;
  camel.Pos = {20, 7, -3};
  camel.Rotation = 90;
  camel.Guid = Guid::NewGuid();
  camel.PotionData.emplace().push_back({KitloCore::PotionType::Akward, 2, 100, 200});
  return camel;
}

TEST(EntitySerializerExtensions, KeepsWhatItCannotRead) {
  ByteWriter out;
  EntityData plain = Camel();
  // Without potions and a lead the record has its smallest size, the 60 bytes that the test of the
  // single kinds takes as its common part.
  plain.PotionData.reset();
  EntitySerializerExtensions::SerializeEntity(out, plain);
  EXPECT_EQ(out.Size(), 60u);

  EntityData camel = Camel();
  // Stands for data that the reader does not understand. It has to be carried along unchanged,
  // both through the record and through the buffer form below, or saving a world again would drop
  // it.
  camel.Unread = {7, {42, 43}};
  camel.LeadKnot = std::make_shared<LeadData>(LeadData{"somebody", {1, 2, 3}});
  out.Clear();
  EntitySerializerExtensions::SerializeEntity(out, camel);
  std::vector<EntityData> read;
  ByteReader in(out.Bytes());
  EntitySerializerExtensions::DeserializeEntity(in, read);
  ASSERT_EQ(read.size(), 1u);
  EXPECT_EQ(read[0].Pos, camel.Pos);
  EXPECT_EQ(read[0].Guid, camel.Guid);
  EXPECT_EQ(read[0].PotionData, camel.PotionData);
  ASSERT_TRUE(read[0].LeadKnot);
  EXPECT_EQ(read[0].LeadKnot->PlayerId, "somebody");
  EXPECT_EQ(read[0].LeadKnot->Pos, Engine::Vec3(1, 2, 3));
  EXPECT_EQ(read[0].Unread, camel.Unread);
  EXPECT_EQ(EntityData::FromBuf(read[0].ToBuf()).Unread, camel.Unread);
}

TEST(EntityRecord, TheHeadOfOlderColumnsHas18Bytes) {
  // A negative coordinate and one above 255 show sign and byte order: after the first two bytes
  // come FFFFFFFF for -1, 00000040 for 64 and 0000012C for 300. The rotation, 90.0f or 0x42B40000,
  // has its highest byte first, unlike the durability of an item. Together that is 2 + 12 + 4 = 18
  // bytes.
  const EntityCfg horse{.Id = uint8_t(EntityId::Horse), .Pos = {-1, 64, 300}, .Rotation = 90};
  ByteWriter out;
  EntityDataExtensions::Serialize_MC(horse, out);
  EXPECT_EQ(Hex(out.Bytes()), "0115FFFFFFFF000000400000012C42B40000");
  ByteReader in(out.Bytes());
  EXPECT_EQ(EntityDataExtensions::Deserialize_MC(in), horse);
}

TEST(EntityRecord, TheSameOneMayHaveTurnedOrBeenHurt) {
  EntityData pig = EntityDataExtensions::Random(EntityId::Pig, {1, 2, 3}), other = pig;
  // Rotation and health may differ between two sights of the same creature, but a position four
  // blocks away makes it another one. Smaller moves are not tried here.
  other.Rotation += 10;
  other.HealF = 3;
  EXPECT_TRUE(EntityDataExtensions::Equals(pig, other));
  other.Pos.x = 5;
  EXPECT_FALSE(EntityDataExtensions::Equals(pig, other));
  EntityDataExtensions::Clear(pig);
  EXPECT_TRUE(pig.IsEmpty());
}

TEST(Lists, OneThatIsNotThereIsNotAnEmptyOne) {
  // The first pass needs both lists to be absent; the second creates them empty.
  ItemData item = ItemData::Undefined;
  EntityData camel = Camel();
  camel.PotionData.reset();
  for (bool isThere : {false, true}) {
    if (isThere) item.Enchantments.emplace(), camel.PotionData.emplace();
    ByteWriter out;
    // In version 1 the enchantments are the last thing in the record, so its final four bytes are
    // their count: -1 for a list that is not there, 0 for an empty one. Version 2 writes more
    // behind them.
    ItemSerializerExtensions::SerializeItem(out, item, 1);
    EXPECT_TRUE(Hex(out.Bytes()).ends_with(isThere ? "00000000" : "FFFFFFFF"));
    EntitySerializerExtensions::SerializeEntity(out, camel);
    ByteReader in(out.Bytes());
    EXPECT_EQ(ItemSerializerExtensions::DeserializeItem(in, 1).Enchantments.has_value(), isThere);
    EXPECT_EQ(EntitySerializerExtensions::DeserializeEntities(in, 1).at(0).PotionData.has_value(), isThere);
  }
}

TEST(EntitySerializerExtensions, ABadRecordNeverHarmsTheNext) {
  ByteWriter out;
  // The length in front counts the kind and what follows it, but not itself: 2 + 2 = 4 here, and 2
  // + 2 + 1 = 5 for the next. It lets the reader step over a record it can do nothing with.
  out(int32_t(4), int16_t(-1), int16_t(0));                    // no such kind
  out(int32_t(5), int16_t(EntityId::Camel), int16_t(0), 'x');  // too short
  out(int32_t(0));                                             // could not be written
  // The result counts the creatures that were written. With the three records above, the one camel
  // makes four, and it is the only one that can be read.
  EXPECT_EQ(
      EntitySerializerExtensions::SerializeEntities(out, {16, -16, DimensionType::Upper}, {Camel(), EntityData()}), 1)
      << "the second one stands in another column";
  Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
  Testing::ExpectedLog log("");
  ByteReader in(out.Bytes());
  EXPECT_EQ(EntitySerializerExtensions::DeserializeEntities(in, 4).size(), 1u);
  ExpectSafeWhenCut(out.Bytes(), [&](ByteReader cut) { EntitySerializerExtensions::DeserializeEntities(cut, 4); });
}

// The bytes that each kind adds to the common part of a record.
TEST(EntitySerializerExtensions, EachKindKeepsWhatIsItsOwn) {
  // Sizes without the common part. Where a sum is split, 7 is "Ann" as four bytes of length and
  // three letters, and the 8 in the middle of Boat is "Bert" in the same way. Other sample strings
  // below would change these sums.
  const struct {
    EntityId Kind;
    size_t Bytes;
  } CASES[] = {{EntityId::Trader, 0},           {EntityId::Zombie, 4},
               {EntityId::Spider, 4},           {EntityId::Cow, 6},
               {EntityId::CursedFrank, 8},      {EntityId::Pig, 10},
               {EntityId::Creeper, 12},         {EntityId::Sheep, 18},
               {EntityId::Wolf, 14 + 7},        {EntityId::Horse, 22 + 7},
               {EntityId::Blueprint, 8 + 7},    {EntityId::Boat, 7 + 8 + 4},
               {EntityId::Cart, 7 + 4},         {EntityId::CartTNT, 8},
               {EntityId::Fireball, 28},        {EntityId::Rocket, 16},
               {EntityId::QuadCopter, 12},      {EntityId::Farmer, 10 + 2 + 2},
               {EntityId::ZombieTrader, 8 + 16}};
  // Carries values for all the kinds at once, and each kind writes just those it needs. That is
  // why the records are compared below and not the creatures: fields that a kind does not write
  // would differ.
  EntityData one = Camel();
  one.PotionData.reset();
  one.HealF = 3.5f;
  one.AgeLove = -77;
  one.AdditionalData = {1, 2, 3, 4};
  one.StrData = "Ann";
  one.StrData2 = "Bert";
  one.VectorsData = {{1, 2, 3}};
  one.OwnerGuid = Guid::NewGuid();
  one.BlockedBargains = {5, 6};
  one.FinishedBargains = {{7, 8}};
  constexpr size_t COMMON = 60;
  for (const auto& kind : CASES) {
    SCOPED_TRACE(KitloCore::ToString(kind.Kind));
    one.Id = kind.Kind;
    ByteWriter out, again;
    EntitySerializerExtensions::SerializeEntity(out, one);
    EXPECT_EQ(out.Size(), COMMON + kind.Bytes);
    ByteReader in(out.Bytes());
    const std::vector<EntityData> read = EntitySerializerExtensions::DeserializeEntities(in, 1);
    ASSERT_EQ(read.size(), 1u);
    EntitySerializerExtensions::SerializeEntity(again, read[0]);
    // Where the time starts: after 4 bytes of length, 2 of kind and 37 more. It takes 8 bytes, or
    // 16 characters of the text, so the comparison stops at character 86 and goes on at 102.
    constexpr size_t TIME = 4 + 2 + 37;  // of writing
    const std::string first = Hex(out.Bytes()), second = Hex(again.Bytes());
    EXPECT_EQ(first.substr(0, 2 * TIME), second.substr(0, 2 * TIME));
    EXPECT_EQ(first.substr(2 * TIME + 16), second.substr(2 * TIME + 16));
  }

  // A cart with a chest, and one that has lost it.
  one.Id = EntityId::CartChest;
  for (int apples : {0, 3}) {
    // A cart whose chest is null must still come back with a container, just an empty one. Slot 20
    // then holds nothing and counts as 0 apples.
    one.Backpack = apples ? std::make_shared<ItemsHolder<Item>>(27) : nullptr;
    if (apples) one.Backpack->AddByIndex(ItemSet::GetItemClone(ItemId::Apple, 0), apples, 20, false);
    ByteWriter out;
    EntitySerializerExtensions::SerializeEntity(out, one);
    ByteReader in(out.Bytes());
    const EntityData read = EntitySerializerExtensions::DeserializeEntities(in, 1).at(0);
    EXPECT_EQ(read.HealF, 3.5f);
    ASSERT_TRUE(read.Backpack);
    EXPECT_EQ(read.Backpack->GetByIndex(20) ? read.Backpack->GetByIndex(20)->StackCount() : 0, apples);
  }
}

// New land wrote creatures before their kinds had anything to add.
TEST(EntitySerializerExtensions, ACreatureIsKeptWhenItsRecordIsTooShort) {
  // Stands for a kind that has since begun to store its health. It asks for four bytes that the
  // general serializer, which writes the record below, did not put there.
  struct HealthSerializer : BaseSafeEntitySerializer {
    uint8_t GetVersion() const override { return 1; }
    void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const override { out.Write(entity.HealF); }
    void DeserializeSpecificData(ByteReader& in, uint8_t, EntityData& entity) const override { in(entity.HealF); }
  };
  ByteWriter out;
  SafeGeneralEntitySerializer().Serialize(out, Camel());
  ByteReader in(out.Bytes());
  std::vector<EntityData> read;
  Testing::ExpectedLog log("deserialize wrong size: Camel");
  HealthSerializer().Deserialize(in, read);
  // The missing part is reported, yet the creature stays, with what the common part said of it.
  EXPECT_EQ(read.size(), 1u);
}

TEST(CreatureInfoSerializer, KeepsARecordForEachEdition) {
  using KitloCore::CloneId;
  // Differs from the default in a number, in a list that gains an entry and in one that loses all
  // of them. The last shows that an empty list comes back empty and is not filled with defaults.
  CreatureInfo bear;
  bear.MovementData.WalkSpeed = 2.5f;
  bear.Immunity = {KitloCore::PotionType::Akward};
  bear.OccupiedBlocks.clear();
  const std::vector<uint8_t> bytes =
      CreatureInfoSerializer::Serialize({{CloneId::Ulbran, bear}, {CloneId::All, CreatureInfo()}});
  // Four bytes for the count, then for each edition a key of two bytes and its record. The records
  // differ in length because their lists do.
  EXPECT_EQ(bytes.size(), 4u + 2 + 222 + 2 + 242);
  EXPECT_EQ(CreatureInfoSerializer::Deserialize(bytes),
            (std::map<int16_t, CreatureInfo>{{512, bear}, {-1, CreatureInfo()}}));
  ExpectSafeWhenCut(bytes, [](ByteReader cut) { CreatureInfoSerializer::Deserialize(cut.ReadBytes(cut.Left())); });
}

TEST(EntityDataCreator, ChangesOneEditionAndKeepsTheOthers) {
  using KitloCore::CloneId;
  const std::filesystem::path folder = testing::TempDir();
  // An earlier run may have left the file, and the first Load has to find none. Removing a file
  // that does not exist is no error.
  std::filesystem::remove(folder / "PolarBear.dat");
  EntityDataCreator editor(folder);
  editor.EntityId = EntityId::PolarBear;
  editor.CloneId = CloneId::All;
  editor.Load();
  EXPECT_EQ(editor.EntityId, EntityId::NotSet) << "there is no file";
  // The kind has to be set again, because the failed Load has reset it to NotSet. Both passes save
  // into the file of the same kind, speed 1 for All and then speed 2 for Ulbran.
  for (float speed : {1.0f, 2.0f}) {
    editor.EntityId = EntityId::PolarBear;
    editor.CloneId = speed == 1 ? CloneId::All : CloneId::Ulbran;
    editor.CreatureInfo.MovementData.WalkSpeed = speed;
    ASSERT_TRUE(editor.Save());
  }
  editor.CloneId = CloneId::All;
  // Reading 1 and not 2 shows that the second Save left the record of the first edition in place.
  editor.Load();
  EXPECT_EQ(editor.CreatureInfo.MovementData.WalkSpeed, 1);
}

// --- Players

PlayerData Somebody() {
  // Fills lists that are empty in a new player, so that each has at least one entry to get wrong.
  // The first item is dye with DecorId 4 on purpose: the current version must leave it alone,
  // while older ones rename it.
  PlayerData player(5);
  player.PlayerId = "somebody";
  player.SpawnPosition = {1, 2, 3};
  player.PlayerRotation = {90, -10, 0};
  player.FoodLevel = 17;
  player.DimensionType = DimensionType::Nether;
  player.LastDeathData = {{1, 1, 1}, {0, 0, 0}, DimensionType::Upper, DamageType::Hunger, 3};
  player.InventoryItems = {Dirt(), LoadedCrossbow()};
  player.InventoryItems[0].ItemId = ItemId::Dye;
  player.InventoryItems[0].DecorId = 4;
  player.EnchantmentTables.resize(1);
  player.EnchantmentTables[0].ArmorType = KitloCore::ArmorType::Boots;
  player.EnchantmentTables[0].Enchants = {{{{3, KitloCore::EnchantmentType::Protection}}, 30, 0}};
  player.HotbarIds = {1, 2, 3};
  player.ActiveQuests = {{5, {{KitloCore::ConditionType::Craft, 1, 2, {3, 4, 5}, {6, 7}}}, 99}};
  player.UncollectedQuestsGold = {10};
  player.Effects = {{KitloCore::PotionType::Thick, 1, 2, 3}};
  player.PlayerMobs = {Camel().ToBuf()};
  return player;
}

TEST(PlayerSerializer, KeepsThePlayer) {
  const PlayerData player = Somebody();
  ByteWriter out;
  PlayerSerializer::Serialize(out, player);
  ByteReader in(out.Bytes());
  // A reader that is not at its end here has missed a field or taken one too many, which would
  // spoil whatever follows the player in a world.
  const PlayerData read = PlayerSerializer::Deserialize(in);
  EXPECT_EQ(in.Left(), 0u);
  ByteWriter again;
  PlayerSerializer::Serialize(again, read);
  EXPECT_EQ(again.Size(), out.Size());  // the same but for the time of writing in the creature's record
  EXPECT_EQ(read.PlayerId, "somebody");
  EXPECT_EQ(read.DimensionType, DimensionType::Nether);
  EXPECT_EQ(read.LastDeathData, player.LastDeathData);
  EXPECT_EQ(read.InventoryItems[0].ItemId, ItemId::Dye);
  EXPECT_EQ(read.EnchantmentTables[0].ArmorType, KitloCore::ArmorType::Boots);
  EXPECT_EQ(read.ActiveQuests, player.ActiveQuests);
  EXPECT_EQ(read.Effects, player.Effects);
  EXPECT_EQ(read.PlayerMobs[0].Guid, player.PlayerMobs[0].Guid);

  ExpectSafeWhenCut(out.Bytes(), [](ByteReader cut) { PlayerSerializer::Deserialize(cut); });
}

TEST(PlayerSerializer, PutsNobodyWhereNoWorldCanBe) {
  PlayerData player = Somebody();
  // None of these values can be used: an angle that is no finite number, a dimension that does not
  // exist and a coordinate at the limit of int. They go through writing and reading, so the test
  // does not tell which of the two replaces them.
  player.PlayerRotation = {NAN, INFINITY, 0};
  player.DimensionType = DimensionType(2);
  player.SpawnPosition = {INT_MIN, 60, 5};
  ByteWriter out;
  PlayerSerializer::Serialize(out, player);
  ByteReader in(out.Bytes());
  const PlayerData read = PlayerSerializer::Deserialize(in);
  EXPECT_EQ(read.PlayerRotation.x, 0);
  EXPECT_EQ(read.PlayerRotation.y, 0);
  EXPECT_EQ(read.DimensionType, DimensionType::Upper);
  // One impossible coordinate discards the whole position, including the 60 and the 5.
  EXPECT_EQ(read.SpawnPosition, Vector3i());
}

// The record of a player in the form of an older version: only the records inside differ.
std::vector<uint8_t> OldPlayer(int16_t version, int creatures) {
  // The player must have empty lists, since the end of the record is cut off by a fixed size.
  PlayerData player(0);
  player.PlayerId = "old";
  ByteWriter out;
  PlayerSerializer::Serialize(out, player);
  std::vector<uint8_t> bytes = out.Take();
  constexpr size_t TAIL = 11 * 4;  // the lists at the end, all empty
  ByteWriter old;
  old.Write(version);
  // Takes the middle of the current record, without its own version of two bytes and without the
  // eleven counts at the end. These are then written anew: 1 + 3 + 6 + 1 numbers, with items and
  // creatures between them.
  old.WriteBytes(std::span(bytes).subspan(2, bytes.size() - 2 - TAIL));
  ItemData lapis = Dirt();
  lapis.ItemId = ItemId::Dye;
  lapis.DecorId = 4;
  // The form of an item depends on the version of the player around it: the old ItemRecord before
  // version 3, items of version 1 in version 3, and of version 2 in version 4.
  auto writeItem = [&] {
    if (version < 3)
      ItemRecord::Write(old, *DataMapper::Convert(lapis));
    else
      ItemSerializerExtensions::SerializeItem(old, lapis, version == 3 ? 1 : 2);
  };
  old.Write(int32_t(1));
  writeItem();
  // Two empty lists, then the count of the worn things.
  old(int32_t(0), int32_t(0), int32_t(1));
  writeItem();
  old.WriteZeros(6 * 4);
  old.Write(int32_t(creatures));
  for (int i = 0; i < creatures; ++i) EntitySerializerExtensions::SerializeEntity(old, Camel());
  return old.Take();
}

TEST(PlayerSerializer, ReadsOlderVersions) {
  for (int16_t version = 1; version <= 4; ++version) {
    // Version 1 gets no creature, just a count of 0; the comparison gives 0 or 1 as their number.
    const std::vector<uint8_t> bytes = OldPlayer(version, version > 1);
    ByteReader in(bytes);
    const PlayerData player = PlayerSerializer::Deserialize(in);
    EXPECT_EQ(in.Left(), 0u) << version;
    EXPECT_EQ(player.PlayerId, "old");
    // The same item was written to both lists, so a renaming applied to the wrong list shows up in
    // one of these two checks.
    EXPECT_EQ(player.InventoryItems.at(0).ItemId, ItemId::Lapis_Lazuli) << version;
    EXPECT_EQ(player.InventoryItems[0].StackCount, 5);
    EXPECT_EQ(player.ArmorItems[0].ItemId, ItemId::Dye) << "worn things keep their names";
    EXPECT_EQ(player.PlayerMobs.size(), size_t(version > 1));
  }
}

// --- Worlds

GameData SomeWorld() {
  // Puts something into nearly each part of a world, with a player and a portal that contain
  // creatures. Some values are made to differ from the defaults, so that a field that is skipped
  // does not go unnoticed.
  GameData game;
  WorldData& w = game.WorldData;
  w.WorldId = 17;
  w.WorldName = "Home$17";
  w.Time = 123456;
  w.RandomSeed = -5;
  w.WorldType = WorldType::Flat;
  w.GameType = GameType::Creative;
  w.Size = 1.5;
  w.WeatherData = {WeatherType::Rain, 5, 6, WeatherType::Snow};
  w.SharedInfo.SharingType = SharedWorldSortType(2);
  w.SharedInfo.Url = "address";
  PortalData portal;
  portal.Position = {1, 2, 3};
  portal.Corners = {{1, 1, 1}, {2, 2, 2}};
  portal.Entities = {Camel()};
  w.Portals = {portal};
  w.TeamSpawnPoints = {{Team::Team_1, {4, 5, 6}}};
  w.DropPoints = {{Team::Team_2, {7, 8, 9}}};
  w.Chests = {{{1, 2, 3}, ChestRarity::High}};
  w.GeneratorVersion = 1;
  w.GeneratorData = {0, true, false, true, false, true};
  auto marker = std::make_shared<PositionMarker>();
  marker->Name = "here";
  w.Markers[1] = {marker};
  game.SetPlayerData(std::make_shared<PlayerData>(Somebody()));
  game.Diffs->Add({5, 6, 7}, DimensionType::Upper, BlockData(ItemId::Sand, 0));
  game.Diffs->Flows = {{ItemId::Flowing_Lava, DimensionType::Nether, {15, 6, 7}, BlockData(ItemId::Stone, 0)}};
  return game;
}

TEST(WorldSerializer, KeepsTheWorld) {
  GameData game = SomeWorld(), read;
  const std::vector<uint8_t> bytes = WorldSerializer::Serialize(game);
  WorldSerializer::Deserialize(bytes, read);
  const WorldData& w = read.WorldData;
  // The sample sets no version: 12 is the one that the serializer writes.
  EXPECT_EQ(w.DataVersion, 12);
  EXPECT_EQ(w.WorldName, "Home$17");
  EXPECT_EQ(w.RandomSeed, -5);
  EXPECT_EQ(w.WeatherData, game.WorldData.WeatherData);
  // Never set in the sample either; it follows from the game type being Creative.
  EXPECT_TRUE(w.WasCreative);
  EXPECT_EQ(w.Portals.at(0).Corners, game.WorldData.Portals[0].Corners);
  EXPECT_EQ(w.Portals[0].Entities.at(0).Guid, game.WorldData.Portals[0].Entities[0].Guid);
  EXPECT_EQ(w.TeamSpawnPoints, game.WorldData.TeamSpawnPoints);
  EXPECT_EQ(w.Chests, game.WorldData.Chests);
  EXPECT_EQ(w.GeneratorData, game.WorldData.GeneratorData);
  EXPECT_EQ(w.Markers.at(1).at(0)->Name, "here");
  EXPECT_EQ(read.GetPlayers().at(0)->PlayerId, "somebody");
  EXPECT_EQ(read.Diffs->BlocksCount(), 1u);
  EXPECT_EQ(read.Diffs->Flows.at(0).Place, Vector3i(15, 6, 7));
  // Sizes and not bytes, because the creatures of the portal and of the player carry the time of
  // writing.
  EXPECT_EQ(WorldSerializer::Serialize(read).size(), bytes.size());

  ExpectSafeWhenCut(bytes, [](ByteReader cut) {
    // A new world for each length, so that nothing read from a longer part can hide what a shorter
    // one lacks.
    GameData part;
    WorldSerializer::Deserialize(cut.ReadBytes(cut.Left()), part);
  });
}

// Builds the raw record of a blueprint. Version 1 has no field for the number of blocks, so it
// must be called with 0 blocks; otherwise packed blocks would follow that no count announces.
std::vector<uint8_t> PlacedBlueprint(int16_t version, int32_t blocks) {
  ByteWriter out;
  out(version, std::string_view("0f8fad5b-d9cb-469f-a165-70867728950e"), int32_t(1));
  out(int32_t(1), int32_t(ItemId::Stone), uint8_t(0), int32_t(2));
  out(int32_t(2), Vector3i(1, 2, 3), uint8_t(1), Vector3i(1, 3, 3), uint8_t(0));
  out(int32_t(1), Vector3i(1, 1, 3), int32_t(2), std::string_view("Hut"), std::string_view(""));
  out(Vector3i(1, 2, 3), int32_t(0x010201), uint8_t(3));
  if (version >= 2) out.Write(blocks);
  if (blocks > 0) BlocksSerializerExtensions::SerializeBlocks(out, std::vector<BlockData>(size_t(blocks)));
  return out.Take();
}

TEST(WorldSerializer, WritesBackBlueprintsThatNobodyLooksAfter) {
  GameData game = SomeWorld(), read;
  game.BlueprintsLastUpdated = 99;
  // Three forms with different ends: packed blocks, no count at all, and a count of 0. The reader
  // has to find where each one stops to give back the same three pieces.
  game.WaitingBlueprints = {PlacedBlueprint(2, 2), PlacedBlueprint(1, 0), PlacedBlueprint(2, 0)};
  const std::vector<uint8_t> bytes = WorldSerializer::Serialize(game);
  WorldSerializer::Deserialize(bytes, read);
  EXPECT_EQ(read.BlueprintsLastUpdated, 99);
  EXPECT_EQ(read.WaitingBlueprints, game.WaitingBlueprints);
  EXPECT_EQ(read.WorldData.Markers.at(1).at(0)->Name, "here") << "what stands behind them";

  // Leaves two blueprints against the three that the other world has already read with time 99.
  // Saved with the same time they change nothing, so three remain; with 100 they are newer and
  // replace them. The order of the two passes matters, because both read into the same world.
  game.WaitingBlueprints.pop_back();
  for (const int64_t updated : {99, 100}) {
    game.BlueprintsLastUpdated = updated;
    WorldSerializer::Deserialize(WorldSerializer::Serialize(game), read);
    EXPECT_EQ(read.WaitingBlueprints.size(), updated == 99 ? 3u : 2u) << "older ones replace nothing";
  }
}

// The record of a world as the given version wrote it, field by field.
std::vector<uint8_t> OldWorld(int32_t version, std::string_view sharedId = "") {
  // Later versions add fields at certain places, so the conditions below must keep the order of
  // the record. A field written for the wrong version would shift all that follow.
  ByteWriter out;
  out(version, int32_t(9), std::string_view("Old$9"), int32_t(1), uint8_t(0), Vector3i(1, 2, 3), int64_t(77));
  out(int32_t(0), int64_t(42), false, int32_t(1), sharedId, false, false, int32_t(2), int32_t(0), int32_t(0));
  out(int32_t(0), false, 0.5, int64_t(5), int32_t(0), int64_t(0), int64_t(0), int32_t(0));
  out(int32_t(1), Vector3i(5, 5, 5), true, int32_t(1), Vector3i(), int32_t(0));  // a portal
  if (version >= 10) out.Write(int32_t(0));
  out(int32_t(2), std::string_view("icon"), false, int64_t(8), int64_t(0), int32_t(0));
  // Version 3 ends here, and so does the record of a downloaded world, which is known by its
  // shared id.
  if (version < 4 || !sharedId.empty()) return out.Take();
  out(std::string_view("peer"), int32_t(0), int32_t(1), int32_t(0));
  // The number of zeros is in bytes: version 12 has one more than those before it.
  if (version >= 5) out(uint8_t(2), true), out.WriteZeros(version >= 12 ? 6 : 5);
  if (version >= 6) out.Write(int32_t(0));
  if (version >= 9) {
    out(std::string_view("url"), int64_t(6), int32_t(7), int32_t(1), int32_t(0));
    for (int i = 0; i < 5; ++i) out.Write(true);
  }
  if (version >= 11) out.Write(int32_t(0));
  return out.Take();
}

TEST(WorldSerializer, ReadsOlderVersions) {
  for (int32_t version = 3; version <= 12; ++version) {
    GameData game;
    const std::vector<uint8_t> bytes = OldWorld(version);
    // Stops at the first version that cannot be read, as the values checked below would then mean
    // nothing.
    ASSERT_NO_THROW(WorldSerializer::Deserialize(bytes, game)) << version;
    const WorldData& w = game.WorldData;
    EXPECT_EQ(w.DataVersion, version);
    EXPECT_EQ(w.Portals.size(), 1u);
    EXPECT_EQ(w.ChangedBlocksCount, 8);
    // Nothing that OldWorld writes changes at version 8, so the two results come from the reader,
    // which takes the same stored number differently before that version.
    EXPECT_EQ(int(w.SharedInfo.SharingType), version < 8 ? 4 : 2) << version;
    EXPECT_EQ(game.Peer2PeerId, version < 4 ? "" : "peer") << version;
    // From here on, a field that came with a later version must have its default in the older
    // ones: no peer before 4, no whole world before 5, and no address or villages before 9.
    EXPECT_EQ(w.LoadWholeWorld, version >= 5) << version;
    EXPECT_EQ(w.SharedInfo.Url, version < 9 ? "" : "url") << version;
    EXPECT_EQ(w.GeneratorData.UseVillages, version >= 9) << version;
    EXPECT_EQ(w.Markers.size(), 2u);
  }
  for (int32_t version : {10, 12}) {  // the record of a download may end early
    GameData game;
    ASSERT_NO_THROW(WorldSerializer::Deserialize(OldWorld(version, "12345"), game)) << version;
    EXPECT_TRUE(game.WorldData.SharedInfo.IsDownloaded);
  }
}

// --- Blueprints

TEST(SharedInfoSerializationExtensions, KeepsWhatTheServicesSaidOfABlueprint) {
  ClientSharedBlueprintInfo info;
  info.UniqeId = "12";
  info.Category = "1:Houses";  // the number in front is the services' own
  info.BlocksCount = 99;
  info.IsPurchased = true;
  info.SharingType = SharedWorldSortType(3);
  ByteWriter out;
  SharedInfoSerializationExtensions::ToByteArray(out, &info);
  // Null is allowed and takes four bytes, which are what is left in the reader after the first
  // record. Reading them gives information that says it is not shared, not an error.
  SharedInfoSerializationExtensions::ToByteArray(out, nullptr);
  ByteReader in(out.Bytes());
  const ClientSharedBlueprintInfo read = SharedInfoSerializationExtensions::FromByteArray(in);
  // By the time it has been written, the original has lost the number in front as well, so the
  // caller must not expect its own text to be unchanged.
  EXPECT_EQ(info.Category, "Houses");
  EXPECT_EQ(read.UniqeId, "12");
  EXPECT_EQ(read.Category, "Houses");
  EXPECT_EQ(read.BlocksCount, 99);
  EXPECT_TRUE(read.IsPurchased);
  EXPECT_EQ(read.SharingType, info.SharingType);
  EXPECT_EQ(in.Left(), 4u);
  EXPECT_FALSE(SharedInfoSerializationExtensions::FromByteArray(in).IsShared());
  ExpectSafeWhenCut(out.Bytes(), [](ByteReader cut) { SharedInfoSerializationExtensions::FromByteArray(cut); });
}

}  // namespace
}  // namespace Qel::Quarvo
