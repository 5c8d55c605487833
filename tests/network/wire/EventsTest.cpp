// The events of a shared game on the wire. Peers rely on every byte: change none.
#include <gmock/gmock.h>

#include "network/wire/LumvexListeners.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::DamageType;
using KitloCore::DimensionType;
using KitloCore::ItemId;
using KitloCore::RecordError;
using KitloCore::Vector3i;
using Bytes = std::vector<uint8_t>;

// Receives what an event's Send hands over and keeps it, so that a test can inspect the bytes or
// pass them on to LumvexListeners.
struct Wire : IEventSender {  // what was sent last
  GlobalTargets Targets{};
  ReliabilityModes Mode{};
  int64_t Receiver = 0;
  Bytes Payload;

  void SendEventMessage(GlobalTargets targets, ReliabilityModes mode, int64_t receiver, Bytes payload) override {
    Targets = targets, Mode = mode, Receiver = receiver, Payload = std::move(payload);
  }
};

template <class Event>
struct Listener : ILumvexMessageListener<Event> {
  // Empty until OnEvent has been called, which lets a test tell silence from an event with default
  // values.
  std::optional<Event> Heard;
  void OnEvent(Event& evnt) override { Heard = evnt; }
};

// Sends an event, checks its size, delivers it to a fresh listener and returns what was heard.
// payloadSize leaves out the 8 leading bytes, the last of which carries the event's type id.
template <class Event>
Event Travel(const Event& evnt, size_t payloadSize) {
  Wire wire;
  evnt.Send(wire);
  EXPECT_EQ(wire.Payload.size(), 8 + payloadSize) << Event::UniqueTypeId;
  EXPECT_EQ(wire.Payload[7], Event::UniqueTypeId);
  Listener<Event> listener;
  LumvexListeners listeners;
  // The registry is given a bare pointer; listener is declared before listeners and therefore
  // outlives it.
  listeners.RegisterEventListener<Event>(&listener);
  listeners.OnMessageReceived(wire.Targets, wire.Mode, 77, wire.Payload);
  // RaisedBy comes from the sender's number given on delivery, not from the event's own bytes.
  EXPECT_EQ(listener.Heard->RaisedBy, 77);

  // Lengths run from 0 to one byte less than the whole, so cuts inside the 8 leading bytes are
  // tried too. Heard must still be the full event afterwards, since it is returned.
  for (size_t length = 0; length < wire.Payload.size(); ++length) {  // cut anywhere, it is refused
    Bytes cut(wire.Payload.begin(), wire.Payload.begin() + ptrdiff_t(length));
    EXPECT_THROW(listeners.OnMessageReceived(wire.Targets, wire.Mode, 77, cut), RecordError) << length;
  }
  return *listener.Heard;
}

// The sizes are written as sums where texts or lists vary, so that a changed field width shows up
// at once. Fields that were not set travel as well and count in the size.
TEST(LumvexEventsTest, EachEventArrivesAsItWasSent) {
  const KitloCore::Guid ID("00112233-4455-6677-8899-aabbccddeeff");

  auto chat = ChatMessageEvent::Create(GlobalTargets::Everyone, ReliabilityModes::Unreliable);
  // The accented letter takes two bytes in UTF-8, so this text has 4 bytes, not 3.
  chat.Message = "Hé!";
  chat.MessageType = ChatMessageType::System;
  auto heard = Travel(chat, 4 + 4 + 4 + 4 + 4);
  EXPECT_EQ(heard.Message, "Hé!");
  EXPECT_EQ(heard.MessageType, ChatMessageType::System);
  EXPECT_EQ(heard.Sender, "");

  auto chunk = ChunkDataEvent::Create(5);
  chunk.Z = -3, chunk.Dimension = DimensionType::Nether, chunk.Data = {1, 2, 3};
  // The 3 bytes of Data and their 4-byte length leave 12 for the other fields.
  auto land = Travel(chunk, 19);
  EXPECT_EQ(land.Z, -3);
  EXPECT_EQ(land.Dimension, DimensionType::Nether);
  EXPECT_EQ(land.Data, chunk.Data);

  auto death = DeathEntityEvent::Create(GlobalTargets::AllClients);
  death.Guid = ID;
  EXPECT_EQ(Travel(death, 16).Guid, ID);
  auto disposal = DisposeEntityEvent::Create(GlobalTargets::AllClients);
  disposal.IsNeedRemoving = true;
  EXPECT_TRUE(Travel(disposal, 17).IsNeedRemoving);
  EXPECT_FALSE(Travel(disposal, 17).Refusal) << "as earlier versions send it";

  auto world = GameDataEvent::Create(5);
  world.Difficulty = KitloCore::LevelDifficulty::Hard, world.Data = {9}, world.FurnitureInfo = {8, 7};
  // The 5 is a length of 4 and the one byte of Data; the 6 is a length of 4 and the two bytes of
  // FurnitureInfo.
  auto entered = Travel(world, 1 + 4 + 5 + 6);
  EXPECT_EQ(entered.Difficulty, KitloCore::LevelDifficulty::Hard);
  EXPECT_EQ(entered.FurnitureInfo, world.FurnitureInfo);

  auto settings = GameSettingsChangeEvent::Create(GlobalTargets::AllClients);
  settings.AlwaysDay = true;
  EXPECT_TRUE(Travel(settings, 5).AlwaysDay);
  auto greeting = HandshakeEvent::Create(GlobalTargets::OnlyServer);
  greeting.UserId = "ab", greeting.Performance = KitloCore::DevicePerformance::ExtraLow;
  EXPECT_EQ(Travel(greeting, 10).Performance, KitloCore::DevicePerformance::ExtraLow);

  auto hit = HitEntityEvent::Create(GlobalTargets::Others);
  hit.Damage = 4, hit.Dir = {0, 1, 0}, hit.DamageType = DamageType::Blast, hit.PlayerId = "ab";
  hit.ItemId = ItemId::Diamond_Sword, hit.DecorId = 2, hit.PotionLvl = 3;
  // The 2 is the text "ab" in PlayerId; its length is already part of the 49.
  auto struck = Travel(hit, 49 + 2);
  EXPECT_EQ(struck.DamageType, DamageType::Blast);
  EXPECT_EQ(struck.ItemId, ItemId::Diamond_Sword);
  EXPECT_EQ(struck.PotionLvl, 3);
  auto blast = HitPlayerEvent::Create(5);
  blast.Direction = {1, 2, 3};
  EXPECT_EQ(Travel(blast, 20).Direction, blast.Direction);

  auto move = MoveCreatureEvent::Create(GlobalTargets::AllClients);
  move.NeedRun = true;
  EXPECT_TRUE(Travel(move, 29).NeedRun);
  auto position = UpdatePositionEvent::Create(GlobalTargets::AllClients);
  position.Rotation = 90;
  EXPECT_EQ(Travel(position, 32).Rotation, 90);

  Travel(RequestChunkEvent::Create(GlobalTargets::OnlyServer), 12);
  auto answer = ResponseChunkEvent::Create(5);
  answer.IsSaved = true;
  EXPECT_TRUE(Travel(answer, 13).IsSaved);

  auto shot = ShootEvent::Create(GlobalTargets::Others);
  shot.ItemId = ItemId::Bow, shot.Angle = {1, 2, 3};
  EXPECT_EQ(Travel(shot, 44).Angle, shot.Angle);
  auto advert = ShowAdEvent::Create(GlobalTargets::Everyone, ReliabilityModes::Unreliable);
  // The mode asked for in Create is overruled: this event goes out as ReliableOrdered even when
  // Unreliable is passed.
  EXPECT_EQ(advert.ReliabilityMode, ReliabilityModes::ReliableOrdered);
  Travel(advert, 4);
  auto time = SyncTimeEvent::Create(GlobalTargets::AllClients, ReliabilityModes::Unreliable);
  // Does not fit into 32 bits; a narrower field would bring back 0.
  time.Time = 1LL << 40;
  EXPECT_EQ(Travel(time, 8).Time, time.Time);

  auto spawn = SpawnEntityEvent::Create(GlobalTargets::AllClients);
  spawn.AgeLove = -5;
  // A missing list and an empty one both take 75 bytes but must arrive as different things, so the
  // two cases are checked one after the other. The numbers 3 and 4 then add 8 bytes, which makes
  // 83.
  EXPECT_EQ(Travel(spawn, 75).AdditionalData, std::nullopt);
  spawn.AdditionalData.emplace();
  EXPECT_EQ(Travel(spawn, 75).AdditionalData->size(), 0u);
  spawn.AdditionalData = {{3, 4}};
  auto spawned = Travel(spawn, 83);
  EXPECT_EQ(spawned.AdditionalData, spawn.AdditionalData);
  EXPECT_EQ(spawned.AgeLove, -5);

  auto box = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  box.Item.ItemId = ItemId::Stone, box.ItemName = "x";
  // The stack takes 36 bytes, and the name "x" takes a length of 4 and one letter.
  EXPECT_EQ(Travel(box, 20 + 36 + 4 + 5).Item.ItemId, ItemId::Stone);
  auto ask = RequestTileEvent::Create(5);
  ask.ItemId = ItemId::Chest;
  EXPECT_EQ(Travel(ask, 15).ItemId, ItemId::Chest);
  auto contents = ResponseTileEvent::Create(5);
  contents.TileData = {1, 2};
  EXPECT_EQ(Travel(contents, 13 + 4 + 2).TileData, contents.TileData);

  auto change = WorldChangeEvent::Create(GlobalTargets::Others);
  // Without changes only the count of 4 bytes travels; one change adds 12 for the position and 8
  // for the block, giving 24.
  Travel(change, 4);
  change.Changes = {{Vector3i(1, 2, 3), BlockData(ItemId::Stone, 4).WithAdditional(5)}};
  auto changed = Travel(change, 24);
  EXPECT_EQ(changed.Changes[0].WorldPos, Vector3i(1, 2, 3));
  EXPECT_TRUE(changed.Changes[0].Block.SameBytes(change.Changes[0].Block));
}

// Spells out the whole message: 8 leading bytes ending in the type id 19, a count of 1, the
// position as three big-endian numbers with -1 as four 0xFF, then the block. The block's bytes all
// differ, so two that changed places would be noticed.
TEST(LumvexEventsTest, ABlockTakesItsBytesInTheAgreedOrder) {
  Wire wire;
  auto change = WorldChangeEvent::Create(GlobalTargets::Others);
  const uint8_t BLOCK[8] = {1, 2, 3, 4, 5, 6, 7, 8};  // id, state, decor, height and width, directions, additional...
  change.Changes = {{Vector3i(1, -1, 0), BlockData::FromBytes(BLOCK)}};
  change.Send(wire);
  EXPECT_THAT(wire.Payload, testing::ElementsAre(0, 0, 0, 0, 0, 0, 0, 19, 0, 0, 0, 1, 0, 0, 0, 1, 0xFF, 0xFF, 0xFF,
                                                 0xFF, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8));
  EXPECT_EQ(wire.Targets, GlobalTargets::Others);
  EXPECT_EQ(wire.Receiver, 0);
}

// A second registration for the same event replaces the first without an error. A message nobody
// listens for is logged rather than thrown.
TEST(LumvexEventsTest, OneListenerHearsEachClass) {
  Wire wire;
  SyncTimeEvent::Create(GlobalTargets::AllClients).Send(wire);
  Listener<SyncTimeEvent> first, second;
  LumvexListeners listeners;
  // Captures by reference, so the changed type id further down is used by the last call.
  auto receive = [&] { listeners.OnMessageReceived(wire.Targets, wire.Mode, 1, wire.Payload); };
  {
    // Lives in its own block so that this expectation ends before listeners are registered and the
    // next one begins.
    Testing::ExpectedLog log("Can't find listener of event #16");
    receive();
  }
  listeners.RegisterEventListener<SyncTimeEvent>(&first);
  listeners.RegisterEventListener<SyncTimeEvent>(&second);
  receive();
  EXPECT_FALSE(first.Heard);
  EXPECT_TRUE(second.Heard);
  Testing::ExpectedLog log("Can't find listener of event #22");
  // Only the type id changes; nothing is registered under 22, so the rest of the payload does not
  // matter.
  wire.Payload[7] = 22;
  receive();
}

TEST(LumvexEventsTest, HugeCountsAreRefusedBeforeMemoryIsTaken) {
  Listener<WorldChangeEvent> listener;
  LumvexListeners listeners;
  // Without a listener the message would merely be logged as unheard, and its count would not be
  // tested.
  listeners.RegisterEventListener<WorldChangeEvent>(&listener);
  // The count says 2,147,483,647 changes while only 4 bytes follow. At 20 bytes a change,
  // reserving room first would ask for more than 40 GB.
  Bytes forged{0, 0, 0, 0, 0, 0, 0, 19, 0x7F, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0};
  EXPECT_THROW(listeners.OnMessageReceived(GlobalTargets::Others, ReliabilityModes::ReliableOrdered, 1, forged),
               RecordError);
}

}  // namespace
}  // namespace Qel::Quarvo
