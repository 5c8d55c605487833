// The byte form of every message, typed from the agreed layouts. Peers rely on them: change none.
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>

#include "kitlo/EncryptionLib.h"
#include "kitlo/Utils.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/messages/ConnectionMessages.h"
#include "kitlo/messages/PlayerMessages.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/messages/WorldMessages.h"

namespace Qel::KitloCore {
namespace {

using Bytes = std::vector<uint8_t>;

// Reads two digits at a time, so a byte must not be split by a blank. A repeat needs a byte in
// front of it.
Bytes FromHex(std::string_view text) {  // blanks separate fields, "x*n" repeats a byte
  Bytes bytes;
  for (size_t at = 0; at < text.size();) {
    if (text[at] == ' ') {
      ++at;
    } else if (text[at] == '*') {
      size_t digits = text.find(' ', at);
      // The byte before the star is already stored, so "00*16" adds 15 more. At the end of the
      // text digits is npos, for which substr simply takes the rest.
      bytes.resize(bytes.size() + std::stoul(std::string(text.substr(at + 1, digits - at - 1))) - 1, bytes.back());
      at = std::min(digits, text.size());
    } else {
      bytes.push_back(static_cast<uint8_t>(std::stoul(std::string(text.substr(at, 2)), nullptr, 16)));
      at += 2;
    }
  }
  return bytes;
}

// Write and ReadAndWrite hide the record's type behind std::function, so that messages of all
// types fit into one table.
struct Case {
  const char* Name;
  int Version;
  const char* Body;  // the bytes behind the head
  std::function<Bytes(uint8_t)> Write;
  std::function<Bytes(const Bytes&, uint8_t)> ReadAndWrite;
  MessageType Type;
  // In "player" this is the last byte alone. In "hello 0" it is the five bytes of the name, which
  // has no length in front of it and takes whatever is left.
  size_t Unneeded;  // bytes at the end that reading can do without
};

// The record is captured by copy, because the table outlives the locals of Cases(). Reading starts
// from a blank record, so any value that is written again must have come from the bytes.
template <class Record>
Case Of(const char* name, int version, const Record& record, const char* body, size_t unneeded = 0) {
  return {name,
          version,
          body,
          [record](uint8_t v) { return record.Serialize(v); },
          [](const Bytes& bytes, uint8_t v) { return Record().Deserialize(bytes).Serialize(v); },
          Record::TYPE,
          unneeded};
}

// 0x0102030405060708 and the like show the order of the bytes.
constexpr int64_t USER = 0x0102030405060708, WORLD = -2;
const Guid ROOM("00112233-4455-6677-8899-aabbccddeeff");
// These are macros because neighbouring literals are joined by the compiler, which constants would
// not be. Each ends in a blank to keep it apart from the next field.
#define ROOM_HEX "33221100 5544 7766 8899aabbccddeeff "
#define USER_HEX "0102030405060708 "
// Floats are low byte first in every version, so the same text serves old and new layouts.
#define FLOATS_1_TO_4 "0000803f 00000040 00004040 00008040 "
// In order: id 1007, decor 2, potion level 3, count 5, maximum 64, then a list with one
// enchantment, 0C at level 2. The values are those set in Item().
#define ITEM "03EF 02 03 00000005 00000040 00000001 0C 02 "  // without the slot, which follows from version 5 on
// The block data is led by its length 8, and the tile entity data is missing, which is written as
// length 0.
#define BLOCK "00000008 0102030405060708 00000000 "

// The fields differ from one another, so two that change places would be noticed. Slot 7 appears
// in the bodies only where the version carries it.
MinigameItem Item() {
  MinigameItem item;
  item.ItemId = ItemId::QuadCopter;
  item.DecorId = 2;
  item.PotionLvl = 3;
  item.SetStackCount(5);
  item.SetMaxStackCount(64);
  item.SetBackpackId(7);
  item.Enchants = {{EnchantmentType::Sharpness, 2}};
  return item;
}

MinigameBlock Block() { return {.BlockData = MinigameBlockData{1, 2, 3, 4, 5, 6, 7, 8}}; }

// Has tile entity data but no block data, the reverse of Block(). Its form is therefore length 0,
// then length 8 for the id 44 (68), a four-byte count and the three letters.
MinigameBlock Sign() {
  MinigameBlock block;
  block.TileEntityData.emplace().Serialize(ItemId::Wall_Sign, "abc");
  block.TileEntityData->ItemId = 68;
  return block;
}

// The numbers run from 1 to 12 in the order of the fields, so the body shows at a glance where
// each one went.
DistributorData Distributor() {
  return {.Id = EntityId::DistributorGold,
          .Tier = 1,
          .MaxTier = 2,
          .Position = {3, 4, 5},
          .Item = ItemId::Coal,
          .DecorId = 6,
          .DropPosition = {7, 8, 9},
          .StackCount = 10,
          .DropInterval = 11,
          .UpgradeCost = 12};
}

std::vector<Case> Cases() {
  // The é takes two bytes in UTF-8, so the name has four letters but a length of 5. A count of
  // characters would be caught here.
  HelloMessage hello{.Provider = Provider::PC,
                     .CloneId = CloneId::Ulbran,
                     .UserId = USER,
                     .WorldId = WORLD,
                     .RoomId = ROOM,
                     .Gender = 1,
                     .Skin = 2,
                     .NickName = "Rosé",
                     .MultiplayerType = MultiplayerType::EggWars,
                     .Team = Team::Team_2,
                     .SystemLanguage = 10,
                     .Peer2PeerClientType = 1,
                     .ResponseCode = 3};
  ChatMessage chat{.UserId = USER, .WorldId = WORLD, .ReceiverId = 3, .IsPrivate = true, .Message = "hi"};
  // The empty nickname is still written as a length of 0, in version 0 as well, where the lengths
  // are low byte first.
  ChatResponseMessage line{.UserId = USER, .WorldId = WORLD, .NickName = "", .Message = "hi"};
  // Version 5 writes the dimension as one byte and version 1 as eight. Both put it in front of the
  // floats.
  PlayerDataMessage place{.UserId = USER, .Filter = WORLD, .PosX = 1, .PosY = 2, .PosZ = 3, .Yaw = 4, .Dimension = 1};
  SetBlockMessage set{
      .UserId = USER, .Dimension = DimensionType::Nether, .WorldPos = {1, 2, -1}, .CurrentBlock = Block()};
  // A copy that differs only in the reference block. In version 5 a byte of 0 or 1 says whether
  // that block follows, and version 2 has neither the byte nor the block.
  SetBlockMessage setFirst = set;
  setFirst.ReferenceBlock = Sign();
  ChunkDiffMessage diff{.Dimension = DimensionType::Nether, .Filter = 5};
  // The place is in the key and in the block itself, but the body carries it once, ahead of the
  // block data.
  diff.Blocks[{1, 2, -1}].CurrentBlock = Block();
  diff.Blocks[{1, 2, -1}].CurrentBlock.WorldPos = {1, 2, -1};
  diff.Items[ROOM] = {{1, 2, 3}, Item()};
  ChunkDiffMessage oldDiff = diff;
  // The version 2 body has no field for the filter and goes from the dimension straight to the
  // number of blocks.
  oldDiff.Filter = 0;
  // The order of the fields depends on the version: version 5 writes place, item and id, version 2
  // writes id, item and place. Both must stay as they are.
  DropItemMessage drop{.UserId = USER,
                       .FromBackpack = true,
                       .Dimension = DimensionType::Nether,
                       .WorldPos = {1, 2, 3},
                       .Item = Item(),
                       .Guid = ROOM};
  // The last three numbers, 7, 8 and 9, are written in version 5 but not in version 3, which ends
  // after the spawn points.
  InitSnowballFightMessage snow{.DropPoints = {{Team::Team_1, {1, 2, 3}}},
                                .TeamSpawnPoints = {{Team::Team_2, {4, 5, 6}}},
                                .ReconnectTimeoutInSec = 7,
                                .RoomSize = 8,
                                .TeamsCount = 9};
  // This message has grown at its end: version 2 stops after the timeout 09, version 3 adds the
  // type 05, and version 5 adds 07 08 02.
  InitEggWarsMessage eggs{.Distributors = {Distributor()},
                          .Eggs = {{Team::Team_1, {1, 2, 3}}},
                          .Goods = {{ItemId::QuadCopter, 1, 2, 3, ItemId::Coal, 4, 5, true}},
                          .TeamSpawnPoints = {{Team::Team_2, {4, 5, 6}}},
                          .ResurectTimeout = 9,
                          .MultiplayerType = MultiplayerType::BedWars,
                          .ReconnectTimeoutInSec = 7,
                          .RoomSize = 8,
                          .TeamsCount = 2};
// The part common to the three versions: four lists, each led by its count of 1, and then the
// timeout. The distributor comes first, from its id 70 (112) to its cost 0C (12), and the eggs,
// goods and spawn points follow.
#define EGGS                                                                                    \
  "00000001 00000070 01 02 000000030000000400000005 0107 06 000000070000000800000009 0A 0B 0C " \
  "00000001 01 000000010000000200000003 00000001 03EF 01 02 03 0107 04 05 01 00000001 02 000000040000000500000006 09 "
  UpdateInventoryMessage inventory{.UserId = USER, .Items = {Item()}};
  // Here the type, the timeout and the three room numbers come before both lists, unlike the egg
  // wars layout, where the lists lead.
  InitSkyWarsMessage sky{.TeamSpawnPoints = {{Team::Team_1, {1, 2, 3}}},
                         .Chests = {{{4, 5, 6}, ChestRarity::High}},
                         .ResurectTimeout = 9,
                         .MultiplayerType = MultiplayerType::SkyWars,
                         .ReconnectTimeoutInSec = 7,
                         .RoomSize = 8,
                         .TeamsCount = 2};

  // In version 0 whole numbers are low byte first, from version 1 on high byte first. USER makes
  // this visible as 0807060504030201 against 0102030405060708, and WORLD shows that the sign
  // survives.
  return {
      Of("hello", 5, hello,
         "04 00000200 " USER_HEX "0A FFFFFFFFFFFFFFFE 01 02 00000005 526F73C3A9 03 " ROOM_HEX "02 01 03"),
      Of("hello 0", 0, hello, "04 00020000 0807060504030201 FEFFFFFFFFFFFFFF 01 02 00*16 526F73C3A9", 5),
      Of("system", 5, SystemMessage{.Message = "hi"}, "00000002 6869"),
      Of("chat", 5, chat, USER_HEX "FFFFFFFFFFFFFFFE 0000000000000003 01 00000002 6869"),
      Of("chat 0", 0, chat, "0807060504030201 FEFFFFFFFFFFFFFF 0300000000000000 01 6869", 2),
      Of("request hello", 1, RequestHelloMessage{.UserId = USER, .RequestId = 3}, USER_HEX "0000000000000003"),
      Of("request hello 0", 0, RequestHelloMessage{.UserId = USER, .RequestId = 3},
         "0807060504030201 00*8 0300000000000000"),
      Of("ping", 5, PingMessage{.UserId = USER}, USER_HEX),
      Of("disconnect", 5, DisconnectMessage{.UserId = USER}, USER_HEX),
      Of("disconnect 0", 0, DisconnectMessage{.UserId = USER}, "0807060504030201 00*24", 24),
      Of("chat request", 5, ChatRequestMessage{.UserId = USER, .WorldId = WORLD}, USER_HEX "FFFFFFFFFFFFFFFE"),
      Of("chat request 0", 0, ChatRequestMessage{.UserId = USER, .WorldId = WORLD},
         "0807060504030201 FEFFFFFFFFFFFFFF"),
      Of("chat response", 5, line, USER_HEX "FFFFFFFFFFFFFFFE 00000000 00000002 6869"),
      Of("chat response 0", 0, line, "0807060504030201 FEFFFFFFFFFFFFFF 00000000 02000000 6869"),
      Of("peer to peer", 5,
         Peer2PeerMessage{.UserId = USER,
                          .Peer2PeerMessageType = 1,
                          .Targets = 2,
                          .ReliabilityMode = 1,
                          .Receiver = 3,
                          .RawMessage = {9, 8}},
         USER_HEX "01 02 01 0000000000000003 00000002 0908"),
      Of("show messages", 5, ServerShowMessages{.Messages = {{MessageType::Chat, 2}}, .Blocks = {{1, 3}}},
         "00000001 03 00000002 00000001 01 00000003"),

      Of("player", 5, place, USER_HEX "FFFFFFFFFFFFFFFE 01 " FLOATS_1_TO_4 "00", 1),
      Of("player 1", 1, place, USER_HEX "FFFFFFFFFFFFFFFE 0000000000000001 " FLOATS_1_TO_4),
      Of("player 0", 0, place, "0807060504030201 00*8 FEFFFFFFFFFFFFFF 0100000000000000 " FLOATS_1_TO_4),
      Of("shoot", 5,
         ShootMessage{.UserId = USER, .Item = Item(), .DirX = 1, .DirY = 2, .DirZ = 3, .AngleX = 4, .PosZ = 1},
         USER_HEX ITEM "00000007 " FLOATS_1_TO_4 "00*16 0000803f"),
      Of("shoot 4", 4, ShootMessage{.UserId = USER, .Item = Item()}, USER_HEX ITEM "00*36"),
      Of("hit", 5,
         HitMessage{.UserId = USER, .TargetId = 3, .PosX = 1, .PosY = 2, .PosZ = 3, .DirectionX = 4, .Damage = 1},
         USER_HEX "0000000000000003 " FLOATS_1_TO_4 "00*8 0000803f"),
      Of("end of game", 5, EndGameMessage{.Results = {{USER, Team::Team_1, 5, true, "ab"}}},
         "00000001 " USER_HEX "01 00000005 01 00000002 6162"),
      Of("health", 5, UpdateHealthMessage{.UserId = USER, .Health = 1, .MaxHealth = 2, .ChangeHealth = 3},
         USER_HEX "0000803f 00000040 00004040"),
      Of("nickname", 5, UpdateNicknameMessage{.UserId = USER, .Nickname = "ab"}, USER_HEX "00000002 6162"),
      Of("equipment", 5, UpdateEquipmentMessage{.UserId = USER, .Item = Item(), .ArmorType = ArmorType::Shield},
         USER_HEX ITEM "00000007 06"),
      Of("receive item", 5, ReceiveItemMessage{.Item = Item(), .UserId = USER}, ITEM "00000007 " USER_HEX),
      Of("inventory", 4, inventory, USER_HEX "00*64 00000001 " ITEM),
      Of("remove item", 5, RemoveFromInventory{.UserId = USER, .Item = Item()}, USER_HEX ITEM "00000007"),
      Of("resurrect", 5, ResurrectMessage{.UserId = USER}, USER_HEX),
      Of("animation", 5,
         PlayAnimationMessage{.UserId = USER, .AnimationType = AnimantionType::Crossbow, .Active = true},
         USER_HEX "0C 01"),

      Of("subscribe", 5, SubscribeMessage{.UserId = USER, .Filter = WORLD, .Dimension = 1},
         USER_HEX "FFFFFFFFFFFFFFFE 01 00*7"),
      Of("subscribe 1", 1, SubscribeMessage{.UserId = USER, .Filter = WORLD, .Dimension = 1},
         USER_HEX "FFFFFFFFFFFFFFFE 0000000000000001"),
      Of("unsubscribe 0", 0, UnsubscribeMessage{.UserId = USER, .Filter = WORLD, .Dimension = 1},
         "0807060504030201 00*8 FEFFFFFFFFFFFFFF 0100000000000000"),
      Of("set block", 5, set, USER_HEX "01 0000000100000002FFFFFFFF " BLOCK "00"),
      Of("set block first", 5, setFirst,
         USER_HEX "01 0000000100000002FFFFFFFF " BLOCK "01 00000000 00000008 44 00000003 616263"),
      Of("set block 2", 2, set, USER_HEX "01 0000000100000002FFFFFFFF " BLOCK),
      Of("column", 5, diff,
         "01 0000000000000005 00000001 0000000100000002FFFFFFFF " BLOCK "00000001 " ROOM_HEX ITEM
         "00000007 000000010000000200000003"),
      Of("column 2", 2, oldDiff,
         "01 00000001 0000000100000002FFFFFFFF " BLOCK "00000001 " ROOM_HEX ITEM "000000010000000200000003"),
      Of("drop", 5, drop, USER_HEX "01 01 000000010000000200000003 " ITEM "00000007 " ROOM_HEX),
      Of("drop 2", 2, drop, USER_HEX "01 01 " ROOM_HEX ITEM "000000010000000200000003"),
      Of("collect", 5, CollectItemMessage{.UserId = USER, .Guid = ROOM}, USER_HEX ROOM_HEX),
      Of("chest", 5,
         UpdateChestMessage{.UserId = USER,
                            .WorldPos = {1, 2, 3},
                            .Dimension = DimensionType::Nether,
                            .Operation = UpdateChestMessage::OperationType::Refill,
                            .Items = {Item()}},
         USER_HEX "000000010000000200000003 01 02 00000001 " ITEM "00000007"),

      Of("snowballs", 5, snow, "00000001 01 000000010000000200000003 00000001 02 000000040000000500000006 07 08 09"),
      Of("snowballs 3", 3, snow, "00000001 01 000000010000000200000003 00000001 02 000000040000000500000006"),
      Of("eggs", 5, eggs, EGGS "05 07 08 02"),
      Of("eggs 3", 3, eggs, EGGS "05"),
      Of("eggs 2", 2, eggs, EGGS),
      Of("spectator", 5,
         InitSpectatorMessage{.ReconnectTimeoutInSec = 1, .RoomSize = 2, .TeamsCount = 3, .SpawnPos = {4, 5, 6}},
         "01 02 03 000000040000000500000006"),
      Of("sky", 5, sky, "06 09 07 08 02 00000001 01 000000010000000200000003 00000001 000000040000000500000006 03"),
      Of("distributor", 5, UpgradeDistributorMessage{.UserId = USER, .Distributor = Distributor()},
         USER_HEX "000000030000000400000005 01 0A 0B 0C"),
      Of("egg", 5, BrokenEggMessage{.KillingTeam = Team::Team_1, .LosingTeam = Team::Team_2}, "01 02"),
  };
}

TEST(Messages, EveryLayoutIsWrittenAndReadAsAgreed) {
  for (const Case& c : Cases()) {
    SCOPED_TRACE(c.Name);
    auto version = static_cast<uint8_t>(c.Version);
    // Old versions are only read: chat lines are never written in version 0.
    Bytes expected = {version, static_cast<uint8_t>(c.Type), 0, 0, 0, 0, 0, 0, 0, 0}, body = FromHex(c.Body);
    // The head takes ten bytes: version, type and eight for the time, which stay zero here.
    expected.insert(expected.end(), body.begin(), body.end());

    Bytes written = c.Write(version);
    // A version that does not know the message writes nothing, and the fill below would then run
    // past the end.
    ASSERT_GE(written.size(), Message::HEAD_SIZE);
    // The time differs with each run, so it is blanked before comparing. Comparing hex text
    // instead of bytes makes a mismatch readable.
    std::fill(written.begin() + 2, written.begin() + 10, uint8_t{0});
    EXPECT_EQ(Hex::ToHexString(written), Hex::ToHexString(expected));

    // Writing again stamps a new time, so that has to be blanked once more.
    Bytes again = c.ReadAndWrite(expected, version);
    std::fill(again.begin() + 2, again.begin() + 10, uint8_t{0});
    EXPECT_EQ(Hex::ToHexString(again), Hex::ToHexString(expected)) << "read and written again";

    for (size_t cut = 0; cut < expected.size(); ++cut) {
      Bytes part(expected.begin(), expected.begin() + static_cast<ptrdiff_t>(cut));
      // The "player" message has 44 bytes, one of them unneeded: cuts from 0 to 42 must throw, and
      // 43 must be read. The cuts also go through the head.
      if (cut + c.Unneeded < expected.size()) {
        EXPECT_THROW(c.ReadAndWrite(part, version), RecordError) << "cut to " << cut;
      } else {
        EXPECT_NO_THROW(c.ReadAndWrite(part, version)) << "cut to " << cut;
      }
    }
    // Done after the cuts, which rely on the exact size. A peer may send more than this reader
    // knows, so the extra byte must do no harm.
    expected.push_back(1);
    EXPECT_NO_THROW(c.ReadAndWrite(expected, version)) << "more bytes than needed";
  }
}

// An empty result tells the caller that this version has no such message. Each line uses the last
// version before the message exists, for instance 3 for the spectator message, which starts at 4.
TEST(Messages, VersionsThatDoNotKnowAMessageWriteNothing) {
  EXPECT_TRUE(PingMessage().Serialize(0).empty());
  EXPECT_TRUE(SetBlockMessage().Serialize(1).empty());
  EXPECT_TRUE(PlayAnimationMessage().Serialize(1).empty());
  EXPECT_TRUE(InitSpectatorMessage().Serialize(3).empty());
  EXPECT_TRUE(InitSkyWarsMessage().Serialize(4).empty());
  // Ten bytes of head, three single bytes and a place of 3 * 4 = 12.
  EXPECT_EQ(InitSpectatorMessage().Serialize(4).size(), 25u);
}

TEST(Messages, HeadCarriesTheTimeOfWriting) {
  PingMessage ping;
  // Serialize must put in the current time and not this value, which the check against 2022
  // proves.
  ping.Timestamp = 1;
  Bytes bytes = ping.Serialize(5);
  ping.Deserialize(bytes);
  EXPECT_EQ(ping.Version, 5);
  EXPECT_EQ(ping.MsgType, MessageType::Ping);
  EXPECT_GT(ping.Timestamp, 638000000000000000) << "2022";
  HelloMessage old;
  old.Deserialize(old.Serialize(0));
  // The time counts steps of 100 ns, so 1e9 allows 100 seconds between the two writes. Read in the
  // wrong byte order, the number would be far outside that.
  EXPECT_NEAR(static_cast<double>(old.Timestamp), static_cast<double>(ping.Timestamp), 1e9) << "low byte first";
}

TEST(Messages, OldSkyWarsAreReadAsFarAsTheVersion) {
  Bytes bytes = InitSkyWarsMessage{.TeamSpawnPoints = {{Team::Team_1, {}}}}.Serialize(5);
  // Version 4 has no sky wars layout, so reading stops after the version byte without an error.
  // Time and spawn points keep their defaults although the bytes are there.
  bytes[0] = 4;
  InitSkyWarsMessage read;
  read.Deserialize(bytes);
  EXPECT_EQ(read.Version, 4);
  EXPECT_EQ(read.Timestamp, 0);
  EXPECT_TRUE(read.TeamSpawnPoints.empty());
}

TEST(Messages, TheSameKeyTwiceIsAnError) {
  Bytes bytes = ServerShowMessages{.Blocks = {{1, 1}, {2, 1}}}.Serialize(5);
  // A block entry is one byte of key and four of value, so this is the key of the last entry.
  // Changing it from 2 to 1 repeats the first key, which must not silently overwrite that entry.
  bytes[bytes.size() - 5] = 1;
  EXPECT_THROW(ServerShowMessages().Deserialize(bytes), RecordError);
}

TEST(MinigameRecords, SameItemLooksAtItsOwnEnchantments) {
  MinigameItem plain = Item(), enchanted = Item();
  plain.Enchants.clear();
  // The comparison is not symmetric. An item without enchantments accepts an enchanted one, but
  // not the other way round, so it matters which of the two is asked.
  EXPECT_TRUE(plain.IsSameItem(enchanted));
  EXPECT_FALSE(enchanted.IsSameItem(plain));
}

TEST(MinigameRecords, BlocksKnowTheirSize) {
  constexpr size_t HEAD = 10 + 9;  // version, type and time; player and dimension
  // The three blocks cover no data at all, block data alone and tile entity data alone. The sizes
  // are worked out apart from the writing, so both must change together.
  for (const MinigameBlock& block : {MinigameBlock(), Block(), Sign()}) {
    const SetBlockMessage message{.CurrentBlock = block};
    // Version 2 has no reference block, so everything after the 19 bytes is the current block,
    // including its place.
    EXPECT_EQ(message.Serialize(2).size(), HEAD + size_t(block.SerializationSizeV1()));
    // What both messages share cancels out, which leaves the size of the reference block.
    EXPECT_EQ(SetBlockMessage{.ReferenceBlock = block}.Serialize(3).size() - SetBlockMessage().Serialize(3).size(),
              size_t(block.SerializationSizeV3()));
  }
}

TEST(MinigameRecords, ChestsAndSignsReadBack) {
  MinigameTileEntityData data;
  data.Serialize(5, ItemId::Chest, {});
  // An empty chest is still written, as its id 54 and a count of zero.
  EXPECT_THAT(data.Data, testing::ElementsAre(54, 0, 0, 0, 0));
  std::vector<MinigameItem> items = {Item(), Item()};
  data.Serialize(5, ItemId::Chest, items);
  // Serializing again replaces the earlier content; otherwise the count of 0 would be read first.
  ASSERT_EQ(data.DeserializeChest(5).size(), 2u);
  EXPECT_EQ(data.DeserializeChest(5)[1].BackpackId(), 7);
  EXPECT_EQ(Sign().TileEntityData->DeserializeSign(), "abc");
  // Missing data is an error and must not pass for a sign without text.
  EXPECT_THROW(MinigameTileEntityData().DeserializeSign(), RecordError);
}

TEST(WorldChanges, ABlockThatIsBackIsForgotten) {
  WorldChangesRepository changes;
  MinigameBlock air{.BlockData = MinigameBlockData{}}, otherAir{.BlockData = MinigameBlockData{.StateData = 3}}, now;
  // The first block is what stood there before and the second what stands there now. The
  // repository remembers the former to notice when it comes back.
  changes.SetBlock({1, 2, 3}, air, Block(), DimensionType::Upper);
  EXPECT_TRUE(changes.ContainsBlock({1, 2, 3}, DimensionType::Upper, &now));
  EXPECT_EQ(now, Block());
  EXPECT_FALSE(changes.ContainsBlock({1, 2, 3}, DimensionType::Nether));
  changes.SetBlock({1, 2, 3}, Block(), Sign(), DimensionType::Upper);  // the block that came first stays
  changes.ContainsBlock({1, 2, 3}, DimensionType::Upper, &now);
  EXPECT_EQ(now.BlockData, Block().BlockData);
  // Sign() brings no block data, so the earlier block data stays and only the tile entity data is
  // new.
  EXPECT_EQ(now.TileEntityData, Sign().TileEntityData);
  // The air differs from the first one in StateData and still counts as the same block, so the
  // entry goes away.
  changes.SetBlock({1, 2, 3}, {}, otherAir, DimensionType::Upper);
  EXPECT_FALSE(changes.ContainsBlock({1, 2, 3}, DimensionType::Upper));
}

TEST(WorldChanges, ColumnsAreReplacedWhole) {
  WorldChangesRepository changes;
  changes.SetBlock({-1, 2, 3}, {}, Block(), DimensionType::Upper);
  changes.SetBlock({0, 2, 3}, {}, Block(), DimensionType::Upper);
  // Names one block at x = -16, and that replaces its whole column from -16 to -1. The block at -1
  // is therefore gone, while the one at 0 lies in the next column.
  changes.Update(DimensionType::Upper, {{{-16, 0, 0}, {}}}, {});
  EXPECT_FALSE(changes.ContainsBlock({-1, 2, 3}, DimensionType::Upper));
  EXPECT_TRUE(changes.ContainsBlock({0, 2, 3}, DimensionType::Upper));
  // Empty maps name no column, so nothing is replaced.
  changes.Update(DimensionType::Upper, {}, {});
  EXPECT_TRUE(changes.ContainsBlock({-16, 0, 0}, DimensionType::Upper));

  ComplexFilter column(15.9f, -1, 0);
  // Coordinates are rounded down to a multiple of 16, so 15.9 gives 0 and -1 gives -16. Cutting
  // off towards zero would put -1 into column 0.
  EXPECT_EQ(column, ComplexFilter(0, -16, 0));
  // This float is one more than the largest int32_t, and casting it directly is undefined in C++.
  // The expected result is the lowest value.
  EXPECT_EQ(ComplexFilter(2147483648.0f, 0, 0).Filter(), MakeLong(INT32_MIN, 0)) << "a server may name any place";
  changes.AddDrop({1, 2, 3}, ROOM, Item(), column);
  // An id can lie on the ground only once; adding it again throws and leaves the first drop in
  // place.
  EXPECT_THROW(changes.AddDrop({1, 2, 3}, ROOM, Item(), column), std::invalid_argument);
  DroppedItem found;
  EXPECT_TRUE(changes.TryGetItem(ROOM, found));
  EXPECT_EQ(found.first, Vector3i(1, 2, 3));
  EXPECT_TRUE(changes.RemoveDrop(ROOM));
  // The second removal finds nothing and says so, which lets a caller see whether the item was
  // still there.
  EXPECT_FALSE(changes.RemoveDrop(ROOM));
}

}  // namespace
}  // namespace Qel::KitloCore
