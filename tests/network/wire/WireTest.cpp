// The byte forms that all players' devices share, typed from the agreed layouts: change none.
#include <gmock/gmock.h>

#include <functional>

#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/scene/Scenes.h"
#include "network/wire/PlayerInitialSetting.h"
#include "network/wire/PlayerState.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using KitloCore::ItemId;
using KitloCore::RecordError;
using Bytes = std::vector<uint8_t>;

// Starts from an empty packet, which grows with each write; one made with a fixed length would
// keep its unused bytes at the end.
Bytes BytesOf(auto&& write) {  // gives exactly the bytes that were written
  UdpPacket packet{Bytes()};
  write(packet);
  return packet.ReadAlldata();
}

TEST(UdpPacketTest, WritesEveryValueInItsForm) {
  struct Case {
    const char* Name;
    std::function<void(UdpPacket&)> Write;
    Bytes Expected;
  };
  // Integers and lengths go high byte first, but the float goes low byte first: 1 is 0x3F800000
  // and becomes 0, 0, 0x80, 0x3F. A text's length counts bytes, so "a€" gives 1 + 3 = 4. In the
  // guid the first three groups are reversed and the last eight bytes keep their order.
  const Case CASES[] = {
      {"bool", [](UdpPacket& p) { p.WriteBool(true); }, {1}},
      {"int16", [](UdpPacket& p) { p.WriteInt16(-2); }, {0xFF, 0xFE}},
      {"int32", [](UdpPacket& p) { p.WriteInt32(0x01020304); }, {1, 2, 3, 4}},
      {"int64", [](UdpPacket& p) { p.WriteInt64(5); }, {0, 0, 0, 0, 0, 0, 0, 5}},
      {"float", [](UdpPacket& p) { p.WriteFloat(1); }, {0, 0, 0x80, 0x3F}},
      {"text in UTF-8", [](UdpPacket& p) { p.WriteString("a€"); }, {0, 0, 0, 4, 'a', 0xE2, 0x82, 0xAC}},
      {"empty text", [](UdpPacket& p) { p.WriteString(""); }, {0, 0, 0, 0}},
      {"bytes",
       [](UdpPacket& p) {
         p.WriteBytes(Bytes{7, 8});
       },
       {0, 0, 0, 2, 7, 8}},
      {"guid",
       [](UdpPacket& p) { p.WriteKitloGuid(Guid("00112233-4455-6677-8899-aabbccddeeff")); },
       {0x33, 0x22, 0x11, 0, 0x55, 0x44, 0x77, 0x66, 0x88, 0x99, 0xAA, 0xBB, 0xCC, 0xDD, 0xEE, 0xFF}},
  };
  for (const Case& c : CASES) EXPECT_EQ(BytesOf(c.Write), c.Expected) << c.Name;
}

// The 4 bytes of the first write fit into 10. The next 8 start at position 4 and need 12, so the
// packet grows by just 2.
TEST(UdpPacketTest, KeepsItsLengthAndGrowsByWhatIsMissing) {
  UdpPacket packet(10);
  packet.WriteInt32(1);
  EXPECT_EQ(packet.Length(), 10);
  packet.WriteInt64(1);
  EXPECT_EQ(packet.Length(), 12);
  packet.Seek(-8, SeekOrigin::Current);
  EXPECT_EQ(packet.ReadInt64(), 1);
  packet.Seek(0, SeekOrigin::Begin);
  // Seeking past the end stops at the end, here 12.
  packet.Seek(3, SeekOrigin::End);
  EXPECT_EQ(packet.Position(), 12u);
  EXPECT_THROW(UdpPacket(0), std::invalid_argument);
}

TEST(UdpPacketTest, RefusesWhatDoesNotFitIntoItsBytes) {
  // A count far beyond the one byte that follows, a count of -1, and two bytes that cannot even
  // hold a count. All three are also shorter than the 8 bytes of an int64.
  const Bytes HUGE_COUNT{0x7F, 0xFF, 0xFF, 0xFF, 1}, NEGATIVE{0xFF, 0xFF, 0xFF, 0xFF, 1}, SHORT{0, 0};
  for (const Bytes& bytes : {HUGE_COUNT, NEGATIVE, SHORT}) {
    // A fresh packet for each read, so that none starts where another stopped.
    EXPECT_THROW(UdpPacket(bytes).ReadString(), RecordError);
    EXPECT_THROW(UdpPacket(bytes).ReadBytes(), RecordError);
    EXPECT_THROW(UdpPacket(bytes).ReadInt64(), RecordError);
  }
  // Only 1 is read as true.
  EXPECT_FALSE(UdpPacket(Bytes{2}).ReadBool());
}

// --- Fields

struct Field : ICompressedNetworkDataSubscriber<int32_t>, ICompressedNetworkArrayDataSubscriber<int32_t> {
  // Must stay above One and Many, which are given it when they are constructed.
  std::mutex Lock;
  CompressedNetworkData<int32_t> One{Lock};
  CompressedNetworkArrayData<int32_t> Many{Lock, 6};
  // Single values are appended here, while an update of the list replaces the contents with its
  // indexes.
  std::vector<int32_t> Told;

  // Both values are given a reference to this object, so it has to stay where it is; the mutex
  // already forbids copying.
  Field() { One.Subscribe(*this), Many.Subscribe(*this); }
  void OnValueUpdated(CompressedNetworkData<int32_t>& value) override { Told.push_back(value.Value()); }
  void OnValueUpdated(CompressedNetworkArrayData<int32_t>&, std::span<const int32_t> indexes) override {
    Told.assign(indexes.begin(), indexes.end());
  }
  Bytes Write() {
    return BytesOf([this](UdpPacket& packet) { One.Serialize(packet); });
  }
  Bytes WriteMany() {
    return BytesOf([this](UdpPacket& packet) { Many.Serialize(packet); });
  }
};

// An unchanged value is a single 0; a changed one is a 1 followed by the value. Writing clears the
// change, and setting the same value again does not bring it back.
TEST(NetworkDataTest, AValueTravelsOnceAfterEachChange) {
  Field owner, friends;
  EXPECT_EQ(owner.Write(), Bytes{0});
  owner.One.SetValue(5);
  Bytes change = owner.Write();
  EXPECT_EQ(change, (Bytes{1, 0, 0, 0, 5}));
  EXPECT_EQ(owner.Write(), Bytes{0});
  owner.One.SetValue(5);
  EXPECT_EQ(owner.Write(), Bytes{0});

  for (const Bytes& bytes : {change, Bytes{0}}) {
    UdpPacket packet(bytes);
    friends.One.Deserialize(packet);
  }
  // The packet with the single 0 does not notify, so 5 is told once.
  EXPECT_EQ(friends.Told, std::vector{5});
  // A received value does not count as the receiver's own change, or it would be sent on again.
  EXPECT_EQ(friends.Write(), Bytes{0});
}

TEST(NetworkDataTest, OnlyChangedElementsOfAListTravel) {
  Field owner, friends;
  owner.Many.SetValue(2, 17);
  owner.Many.SetValue(5, -1);
  Bytes change = owner.WriteMany();
  // A 1 for changed, the count 2, both indexes 2 and 5, and only then both values, 17 and -1.
  EXPECT_EQ(change, (Bytes{1, 0, 0, 0, 2, 0, 0, 0, 2, 0, 0, 0, 5, 0, 0, 0, 17, 0xFF, 0xFF, 0xFF, 0xFF}));
  EXPECT_EQ(owner.WriteMany(), Bytes{0});

  UdpPacket packet(change);
  friends.Many.Deserialize(packet);
  // Subscribers get as many indexes as the list has elements, six here, with -1 filling the unused
  // places; they must stop at the first -1.
  EXPECT_EQ(friends.Told, (std::vector{2, 5, -1, -1, -1, -1}));
  EXPECT_EQ(friends.Many.GetValue(5), -1);

  // Nine changes for a list of six, index 6 just behind the last element, and index -1.
  const Bytes FORGED[] = {
      {1, 0, 0, 0, 9}, {1, 0, 0, 0, 1, 0, 0, 0, 6, 0, 0, 0, 1}, {1, 0, 0, 0, 1, 0xFF, 0xFF, 0xFF, 0xFF}};
  for (const Bytes& bytes : FORGED) {
    UdpPacket forged(bytes);
    EXPECT_THROW(friends.Many.Deserialize(forged), RecordError);
  }
  EXPECT_THROW(owner.Many.SetValue(6, 1), std::invalid_argument);
}

TEST(NetworkDataTest, WhoeverComesLaterGetsAllAndNobodyMissesAChangeBackToTheDefault) {
  Field owner;
  owner.One.SetValue(7);
  owner.Write();
  // Makes the value travel again although it has not changed since the last write.
  owner.One.AddDirtyFlag();
  EXPECT_EQ(owner.Write(), (Bytes{1, 0, 0, 0, 7}));

  // 0 is the default, but readers still hold 7, so it must be written all the same.
  owner.One.SetValue(0);
  owner.One.AddDirtyFlag();  // as when a third player asks for the state
  EXPECT_EQ(owner.Write(), (Bytes{1, 0, 0, 0, 0}));

  owner.One.SetValue(7);
  owner.One.SetValue(0);
  owner.One.MarkDataAsDirty();
  // After MarkDataAsDirty a value equal to the default is not written, since whoever starts from
  // the default has it already. AddDirtyFlag above does write it.
  EXPECT_EQ(owner.Write(), Bytes{0});
}

TEST(NetworkDataTest, SmallStepsOfAFloatCountOnceTheyAddUp) {
  std::mutex lock;
  CompressedNetworkData<float> field(lock);
  for (float value : {0.004f, 0.008f}) field.SetValue(value);
  EXPECT_EQ(field.Value(), 0);
  field.SetValue(0.012f);
  EXPECT_EQ(field.Value(), 0.012f);
}

TEST(NetworkDataTest, AStackArrivesAsItWasButForWhatOnlyItsKindCarries) {
  ItemData sword{.ItemId = ItemId::Diamond_Sword, .DecorId = 3, .BackpackId = 4, .StackCount = 1, .Durability = 0.5f};
  sword.Enchantments = {{2, KitloCore::EnchantmentType::Protection}};
  sword.ItemName = "Sting";
  sword.MetaData = std::make_shared<KitloCore::CrossbowItemMetaData>();
  Bytes bytes = BytesOf([&](UdpPacket& packet) { NetworkSerializerHelpers::Serialize(sword, packet); });
  // 36 bytes for the stack itself, 5 for the letters of "Sting" and 8 for the one enchantment.
  EXPECT_EQ(bytes.size(), 36u + 5 + 8);

  UdpPacket packet(bytes);
  ItemData arrived = NetworkSerializerHelpers::DeserializeItemData(packet);
  // The sword has MetaData and the arrived stack has none, so Equals must not take it into
  // account.
  EXPECT_TRUE(ItemDataComparer::Equals(sword, arrived));
  EXPECT_EQ(arrived.MetaData, nullptr);

  const std::function<void(ItemData&)> CHANGES[] = {[](ItemData& i) { i.ItemId = ItemId::Stone; },
                                                    [](ItemData& i) { i.StackCount = 2; },
                                                    [](ItemData& i) { i.Durability = 0.4f; },
                                                    [](ItemData& i) { i.ItemName = ""; },
                                                    [](ItemData& i) { i.Enchantments->front().Level = 1; },
                                                    [](ItemData& i) { i.Enchantments.reset(); }};
  for (const auto& change : CHANGES) {
    // A new copy for each change, so that every difference is tested alone.
    ItemData other = arrived;
    change(other);
    EXPECT_FALSE(ItemDataComparer::Equals(arrived, other)) << &change - CHANGES;
  }
}

// The host saves the backpacks of all who ever came.
TEST(NetworkDataTest, OfALongNameAndAListOfEnchantmentsOnlyTheBeginningArrives) {
  namespace Helpers = NetworkSerializerHelpers;
  ItemData sword{.ItemId = ItemId::Diamond_Sword, .StackCount = 1};
  // Each of the thousand letters takes two bytes.
  for (int i = 0; i < 1'000; ++i) sword.ItemName += "ß", sword.Enchantments->push_back({i});
  UdpPacket packet(BytesOf([&](UdpPacket& out) {
    Helpers::Serialize(sword, out);
    // Marks the end of the stack: if the reader took more or fewer bytes than the shortened stack
    // has, it would not find 7 here.
    out.WriteInt32(7);
  }));
  const ItemData arrived = Helpers::DeserializeItemData(packet);
  // LONGEST_NAME counts letters, not bytes, hence the factor 2; the cut must not split a letter.
  EXPECT_EQ(arrived.ItemName, sword.ItemName.substr(0, 2 * Helpers::LONGEST_NAME));
  EXPECT_EQ(arrived.Enchantments->size(), Helpers::MOST_ENCHANTMENTS);
  EXPECT_EQ(packet.ReadInt32(), 7) << "what follows is read from the right place";
}

// --- The state of a player

Bytes WriteState(PlayerState& state) {
  // Writing also uses up the pending changes, so a second call in a row gives a different result.
  return BytesOf([&](UdpPacket& packet) { state.Write(packet); });
}
void ReadState(PlayerState& state, const Bytes& bytes) {
  UdpPacket packet(bytes);
  state.Read(packet);
}

TEST(PlayerStateTest, NothingChangedTakes29Bytes) {
  PlayerState state;
  // Round brackets matter: these are 29 zero bytes, whereas braces would mean one byte of value
  // 29.
  EXPECT_EQ(WriteState(state), Bytes(29));
  state.MarkDataAsDirty();
  // The other fields still have their defaults and stay at one byte each, as MarkDataAsDirty does
  // not send defaults.
  EXPECT_EQ(WriteState(state).size(), 29u + 32);  // both poses
}

TEST(PlayerStateTest, ArrivesWithAllItsFields) {
  PlayerState owner, friends;
  owner.Nickname.SetValue("Mira");
  owner.PlayerData.HealthLevel.SetValue(12);
  owner.PlayerData.InventoryItems.SetValue(39, {.ItemId = ItemId::Stone, .StackCount = 64});
  owner.Armors.SetValue(3, {.ItemId = ItemId::Diamond_Helmet});
  owner.HeadRotation.SetValue({1, 2, 3});
  // friends starts with defaults, so each value checked below can only have come through the
  // packet.
  ReadState(friends, WriteState(owner));
  EXPECT_EQ(friends.Nickname.Value(), "Mira");
  EXPECT_EQ(friends.PlayerData.HealthLevel.Value(), 12);
  EXPECT_EQ(friends.PlayerData.InventoryItems.GetValue(39).StackCount, 64);
  EXPECT_EQ(friends.Armors.GetValue(3).ItemId, ItemId::Diamond_Helmet);
  EXPECT_EQ(friends.HeadRotation.Value(), Vec3(1, 2, 3));
}

// Two swings before one write merge into one. The second write carries none, because the first has
// used it up.
TEST(PlayerStateTest, ASwingArrivesOnce) {
  struct Swings {
    int Count = 0;
    void Add() { ++Count; }
  } swings;
  PlayerState owner, friends;
  // The delegate keeps the address of swings, which is declared before both states and so outlives
  // them.
  friends.OnDig.AddListener(Engine::Delegate<>::Bind<&Swings::Add>(&swings));
  owner.OnDig.Send();
  owner.OnDig.Send();
  ReadState(friends, WriteState(owner));
  ReadState(friends, WriteState(owner));
  EXPECT_EQ(swings.Count, 1);
}

TEST(PlayerStateTest, ABodyFollowsItsOwnersFromAfar) {
  Engine::FrameLoop frames;
  Engine::SceneSystem scene(frames);
  PlayerState owner, friends;
  Engine::ObjectRef here = Engine::SceneObject::Create("Owner"), there = Engine::SceneObject::Create("Replica");
  PlayerState::SetTransforms(owner.PlayerTransform, here, true);
  PlayerState::SetTransforms(friends.PlayerTransform, there, false);
  // One round of the whole path, and the order matters: StoreData copies the body's pose into the
  // state, the bytes carry it over, and ExtractData moves the replica. Returns where the replica
  // then stands.
  auto travel = [&](Vec3 position) {
    here->Pose.SetPosition(position);
    owner.StoreData();
    ReadState(friends, WriteState(owner));
    friends.ExtractData();
    return there->Pose.Position();
  };
  here->Pose.SetEuler({30, 90, 0});
  EXPECT_EQ(travel({6, 0, 0}), Vec3(6, 0, 0)) << "farther than five blocks";
  // The owner's body is tilted by 30 degrees, but the tilt around x is left out of the pose that
  // is sent.
  EXPECT_EQ(friends.PlayerTransform.Value().Rotation.x, 0);
  Engine::Time::UseVirtualClock(0.025f);
  frames.RunFrame();
  // The replica is 4 blocks behind, near enough to glide. A frame of 0.025 s is a fifth of 0.125
  // s, so it covers 0.2 * 4 = 0.8 and reaches 6.8.
  EXPECT_FLOAT_EQ(travel({10, 0, 0}).x, 6.8f) << "an eighth of a second";
  Engine::Time::UseVirtualClock(0);
  travel({10.005f, 0, 0});
  EXPECT_EQ(friends.PlayerTransform.Value().Position.x, 10) << "a step too small to be sent";
  // Measured from the 10 that was last sent, the step is 0.012, although it is only 0.007 from the
  // position before.
  travel({10.012f, 0, 0});
  EXPECT_EQ(friends.PlayerTransform.Value().Position.x, 10.012f) << "small steps add up";
  Engine::Destroy(here);
  // The state still refers to the destroyed body; the test passes if storing simply returns.
  owner.StoreData();
}

TEST(PlayerInitialSettingTest, ComesWholeOrNotAtAll) {
  PlayerInitialSetting token("ab12", "", 1, 7, true), arrived;
  Bytes bytes = BytesOf([&](UdpPacket& packet) { token.Write(packet); });
  UdpPacket packet(bytes);
  arrived.Read(packet);
  EXPECT_EQ(arrived.PlayerId, "ab12");
  // An empty name is replaced by "guest" on the way.
  EXPECT_EQ(arrived.PlayerName, "guest");
  EXPECT_EQ(arrived.Skin, 7);
  EXPECT_TRUE(arrived.IsWorldOwner);

  Bytes longer = bytes, shorter = bytes, foreign = bytes;
  // One byte too many, one too few, and a different first byte; Read must refuse a surplus as
  // strictly as a lack.
  longer.push_back(0), shorter.pop_back(), ++foreign[0];
  for (const Bytes& wrong : {longer, shorter, foreign}) {
    UdpPacket forged(wrong);
    EXPECT_THROW(arrived.Read(forged), RecordError);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
