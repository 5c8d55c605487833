// The server of visited worlds, against strangers who come to spoil them, and for visitors on slow lines. All players
// are made.
#include "tools/standin/Rounds.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <deque>
#include <fstream>
#include <thread>

#include "kitlo/messages/SetupMessages.h"
#include "kitlo/net/Socket.h"
#include "tests/support/ExpectedLog.h"
#include "tools/standin/MadeGuest.h"
#include "tools/standin/RoundsFiles.h"
#include "tools/standin/RoundsWorld.h"

namespace Qel::Tools {
namespace {

using namespace std::chrono_literals;
using KitloCore::ItemId;
using KitloCore::MessageType;
using KitloCore::Vector3i;

std::atomic<bool> isDiskBusy = false;
std::atomic<int> syncs = 0;  // how often something was to be forced onto the disk

constexpr int64_t WORLD = 7;
constexpr Vector3i START{8, 6, 8};
constexpr KitloCore::MinigameBlockData STONE{.ItemId = uint8_t(ItemId::Stone)};

// A chest that takes nearly as much as one may.
KitloCore::SetBlockMessage ChestOfSwords(int64_t user, Vector3i place, size_t count = 27) {
  std::vector<KitloCore::MinigameItem> swords(count);
  for (size_t slot = 0; slot < count; ++slot) {
    swords[slot].ItemId = ItemId::Diamond_Sword;
    swords[slot].SetStackCount(1);
    swords[slot].SetBackpackId(int(slot));
    for (int type = 1; type <= 36; ++type) swords[slot].Enchants[KitloCore::EnchantmentType(type)] = 5;
  }
  KitloCore::SetBlockMessage change{.UserId = user, .WorldPos = place};
  change.CurrentBlock.BlockData = {.ItemId = uint8_t(ItemId::Chest)};
  change.CurrentBlock.TileEntityData.emplace().Serialize(MadeGuest::VERSION, ItemId::Chest, swords);
  return change;
}

class RoundsServerTest : public testing::Test {
 protected:
  RoundsServerTest() {
    std::filesystem::remove_all(Folder);
    std::filesystem::create_directories(Folder);
  }
  ~RoundsServerTest() override {
    Server.reset();
    std::filesystem::remove_all(Folder);
  }

  void Open() {
    Server.reset();
    Server = std::make_unique<Rounds>(Rounds::Options{.Port = 0, .IsFound = false, .Folder = Folder});
  }
  std::unique_ptr<MadeGuest> Enter(int64_t user, Vector3i start = START, int bytesPerSecond = 0,
                                   int64_t world = WORLD) {
    auto guest = std::make_unique<MadeGuest>(MadeGuest::Options{
        .Port = Server->Port(), .UserId = user, .WorldId = world, .Start = start, .BytesPerSecond = bytesPerSecond});
    EXPECT_TRUE(guest->Wait([&] { return guest->IsInRoom(); })) << user;
    return guest;
  }

  // The guest sets one block after the other until then. False: the server has not answered one of them.
  static bool AnswersUntil(MadeGuest& guest, const std::function<bool()>& test) {
    for (int y = 0; !test(); y = (y + 1) % 100) {
      const int before = guest.Counts[MessageType::SetBlock];
      guest.Put({24, y, 24}, STONE);
      if (!guest.Wait([&] { return guest.Counts[MessageType::SetBlock] > before; })) return false;
    }
    return true;
  }

  // A box of stone that is 160 blocks long and wide.
  static void Build(int height, RoundsWorld& world) {
    for (int x = 0; x < SIDE; ++x)
      for (int z = 0; z < SIDE; ++z)
        for (int y = 0; y < height; ++y) {
          KitloCore::SetBlockMessage change{.WorldPos = {x, y, z}};
          change.CurrentBlock.BlockData = STONE;
          world.Set(change);
        }
  }
  static std::shared_ptr<RoundsVisit> Visit(int height) {
    const auto visit =
        std::make_shared<RoundsVisit>(KitloCore::HelloMessage{.WorldId = 8},
                                      KitloCore::InitSpectatorMessage{.SpawnPos = START}.Serialize(MadeGuest::VERSION));
    visit->IsRead = true;
    Build(height, visit->World);
    return visit;
  }
  void Build(int height, const char* file) const {
    RoundsWorld built;
    Build(height, built);
    built.Save(Folder / file);
  }

  static constexpr int SIDE = 160;
  const std::filesystem::path Folder =
      std::filesystem::temp_directory_path() / ("quarvo-rounds-" + std::to_string(getpid()));
  std::unique_ptr<Rounds> Server;
};

// Nobody can dig around the start. A stranger who comes first and says that it is elsewhere could wall it in for good.
TEST_F(RoundsServerTest, WhoeverNamesAnotherStartIsInAWorldOfHisOwn) {
  for (const bool isRestarted : {false, true}) {
    Open();
    const auto stranger = Enter(9, {500, 6, 500});
    stranger->Put(START, STONE);
    stranger->Watch(START);
    EXPECT_TRUE(stranger->Wait([&] { return stranger->Blocks.contains(START); }));
    const auto one = Enter(1),
               other = Enter(2, START + Vector3i(0, 120, 0));  // whose game has not found the ground yet
    one->Watch(START);
    EXPECT_TRUE(one->Wait([&] { return one->Counts[MessageType::ChunkDiff] == 1 && one->Others.contains(2); }));
    EXPECT_FALSE(one->Blocks.contains(START)) << isRestarted;
    EXPECT_FALSE(one->Others.contains(9));
  }
}

// Somebody who enters asks for all columns at once. They were sent at once, too, which ended his link.
TEST_F(RoundsServerTest, WhereMuchWasBuiltAllOfItArrivesOnASlowLine) {
  constexpr int HEIGHT = 10;
  Build(HEIGHT, "7.changes");
  Open();
  const auto guest = Enter(1, START, 4'000'000), builder = Enter(2);
  for (int x = 0; x < SIDE; x += 16)
    for (int z = 0; z < SIDE; z += 16) guest->Watch({x, 0, z});
  constexpr Vector3i LAST{SIDE - 1, HEIGHT, SIDE - 1};  // built while the guest waits for that column
  builder->Put(LAST, STONE);
  EXPECT_TRUE(guest->Wait([&] { return guest->Blocks.size() == size_t(SIDE * SIDE * HEIGHT) + 1; }, 20s));
  EXPECT_TRUE(guest->Blocks.contains(LAST));
  builder->Put(LAST + Vector3i::Up, STONE);
  EXPECT_TRUE(guest->Wait([&] { return guest->Blocks.contains(LAST + Vector3i::Up); }));
}

// Each change goes to everybody who is near. What a slow line cannot take is left out, up to the last one.
TEST_F(RoundsServerTest, WhoeverChangesAChestWithoutPauseEndsNobodysLink) {
  Open();
  const auto guest = Enter(1, START, 500'000);
  constexpr Vector3i CHEST{24, 6, 24};
  guest->Watch(CHEST);
  ASSERT_TRUE(guest->Wait([&] { return guest->Counts[MessageType::ChunkDiff] == 1; }));
  for (const int64_t user : {7, 8, 9}) {
    const auto stranger = Enter(user);
    for (int i = 0; i < 1200; ++i) stranger->Send(ChestOfSwords(user, CHEST));
    stranger->Send(ChestOfSwords(user, CHEST, size_t(user)));
    EXPECT_TRUE(stranger->Wait([&] { return stranger->Counts[MessageType::SetBlock] == 1201; }));
  }
  const auto hasLast = [&] {
    const auto& chest = guest->Blocks[CHEST].TileEntityData;
    return chest && chest->DeserializeChest(MadeGuest::VERSION).size() == 9;
  };
  EXPECT_TRUE(guest->Wait(hasLast, 20s));
}

// Strangers send in a moment what keeps the server busy for seconds, each in a world of his own.
TEST_F(RoundsServerTest, WhoeverKeepsTheServerBusyWaitsBehindOthers) {
  constexpr int CHESTS = 2500;
  constexpr Vector3i PLACE{24, 6, 24};
  Open();
  const auto guest = Enter(1), friendOfHis = Enter(2);
  friendOfHis->Watch(PLACE);
  std::vector<std::unique_ptr<MadeGuest>> strangers;
  for (int64_t user = 10; user < 14; ++user) strangers.push_back(Enter(user, START, 0, user));
  for (int i = 0; i < CHESTS; ++i)
    for (int64_t user = 10; user < 14; ++user) strangers[size_t(user - 10)]->Send(ChestOfSwords(user, PLACE));
  guest->Put(PLACE, STONE);
  EXPECT_TRUE(friendOfHis->Wait([&] { return friendOfHis->Blocks.contains(PLACE); }));
  int done = 0;
  for (const auto& stranger : strangers) {
    stranger->Update();
    done += stranger->Counts[MessageType::SetBlock];
  }
  EXPECT_LT(done, 4 * CHESTS);
  EXPECT_TRUE(strangers[0]->Wait([&] { return strangers[0]->Counts[MessageType::SetBlock] == CHESTS; }));
}

// That takes seconds, and only those who enter wait for it.
TEST_F(RoundsServerTest, WhileALargeWorldIsReadOrSavedOthersGoOn) {
  constexpr int64_t LARGE = 8;
  constexpr Vector3i OLD{SIDE - 1, 0, SIDE - 1}, NEW{SIDE - 1, 100, SIDE - 1};
  const std::filesystem::path file = Folder / "8_8_8.changes";
  Build(40, file.filename().c_str());
  const auto visit = [&](int64_t user) {
    return std::make_unique<MadeGuest>(
        MadeGuest::Options{.Port = Server->Port(), .UserId = user, .WorldId = LARGE, .Start = START});
  };
  Open();
  visit(2);
  Open();  // restarts the server, which was closed while it still read the world

  // After the world's file the server reads an older one. Here that is a pipe, at which it waits until the test opens
  // it.
  const std::filesystem::path pipe = Folder / "8.changes";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  const Testing::ExpectedLog expected("it is not a file");
  const auto guest = Enter(1);
  const auto one = visit(2), before = visit(3);
  before->Leave();
  const auto other = visit(3);  // player 3 comes back while both others wait for the world
  int blocks = 0;
  EXPECT_TRUE(AnswersUntil(*guest, [&] { return blocks++ == 50; }));
  std::ofstream(pipe).close();
  std::filesystem::remove(pipe);
  EXPECT_TRUE(one->Wait([&] { return one->IsInRoom(); }));
  other->Put(NEW, STONE);
  EXPECT_TRUE(other->Wait([&] { return other->Blocks.contains(NEW); }));
  EXPECT_TRUE(one->Wait([&] { return one->Others.contains(3); }));

  const auto size = std::filesystem::file_size(file);
  one->Leave();
  other->Leave();
  const auto isSaved = [&] { return std::filesystem::file_size(file) != size; };
  const auto isHalfSaved = [&] {
    std::error_code missing;
    const auto written = std::filesystem::file_size(file.string() + ".part", missing);
    return (!missing && written > size / 2) || isSaved();
  };
  EXPECT_TRUE(AnswersUntil(*guest, isHalfSaved));
  const auto late = Enter(4, START, 0, LARGE);  // builds where the file is written already, and elsewhere
  for (int i = 16; i < SIDE; i += 16) late->Put({i, 100, i}, STONE);
  EXPECT_TRUE(late->Wait([&] { return late->Blocks.size() == SIDE / 16 - 1; }));
  EXPECT_TRUE(AnswersUntil(*guest, isSaved));
  Open();
  const auto again = Enter(2, START, 0, LARGE);
  again->Watch(NEW);
  EXPECT_TRUE(again->Wait([&] { return again->Blocks.contains(NEW) && again->Blocks.contains(OLD); }));
  for (int i = 16; i < SIDE; i += 16) again->Watch({i, 100, i});
  EXPECT_TRUE(again->Wait([&] { return again->Counts[MessageType::ChunkDiff] == SIDE / 16; }));
  for (int i = 16; i < SIDE; i += 16) EXPECT_TRUE(again->Blocks.contains({i, 100, i})) << i;
}

// The thread that saves a world is that of the rooms. It has time for the players between two parts.
TEST_F(RoundsServerTest, ALargeWorldIsSavedInManyParts) {
  const auto visit = Visit(40);
  RoundsFiles files(Folder);
  int parts = 0;
  for (; files.MustSave(visit); ++parts) files.Save({visit});
  EXPECT_GT(parts, SIDE / 16);
}

// After a power cut the file would be empty on some file systems. A slow disk takes seconds, and the players wait for
// none of them.
TEST_F(RoundsServerTest, AWorldIsOnTheDiskBeforeItTakesThePlaceOfTheOldOne) {
  const auto visit = Visit(1);
  RoundsFiles files(Folder);
  const int before = syncs;
  isDiskBusy = true;
  while (files.MustSave(visit) && syncs == before) files.Save({visit});
  for (int i = 0; i < 10; ++i) files.Save({visit});
  EXPECT_TRUE(std::filesystem::exists(Folder / "8_8_8.changes.part"));
  EXPECT_FALSE(std::filesystem::exists(Folder / "8_8_8.changes"));
  isDiskBusy = false;
  while (files.MustSave(visit)) files.Save({visit});
  EXPECT_TRUE(std::filesystem::exists(Folder / "8_8_8.changes"));
}

// On a nearly full disk a large world may not fit twice, but small ones still do.
TEST_F(RoundsServerTest, AWorldThatCannotBeSavedLeavesTimeAndRoomToOthers) {
  Open();
  const auto one = Enter(1, START, 0, 8), other = Enter(2, START, 0, 9);
  std::filesystem::create_directories(Folder / "8_8_8.changes" / "in the way");
  for (const auto& guest : {one.get(), other.get()}) {
    guest->Put({24, 6, 24}, STONE);
    EXPECT_TRUE(guest->Wait([&] { return guest->Counts[MessageType::SetBlock] == 1; }));
  }
  one->Leave();
  other->Wait([] { return false; }, 300ms);  // time for the server's save to fail
  other->Leave();
  EXPECT_TRUE(other->Wait([&] { return std::filesystem::exists(Folder / "9_8_8.changes"); }, 10s));
  EXPECT_FALSE(std::filesystem::exists(Folder / "8_8_8.changes.part"));
}

// While the server reads a large world, strangers send as much as it bears.
TEST_F(RoundsServerTest, WhateverStrangersSendOthersKeepTheirLinks) {
  Build(40, "8.changes");
  Open();
  const auto guest = Enter(1);
  std::vector<std::unique_ptr<MadeGuest>> strangers;
  for (int64_t user = 10; user < 40; ++user) strangers.push_back(Enter(user));
  MadeGuest visitor({.Port = Server->Port(), .UserId = 9, .WorldId = 8, .Start = START});
  constexpr int BLOCKS = 3000;
  for (int i = 0; i < BLOCKS; ++i) {
    // The last strangers take what little room is left.
    const std::vector<uint8_t> nonsense(i < BLOCKS / 3 ? 60'000 : 600);
    for (int k = 0; k < 2; ++k) strangers[size_t(i) * strangers.size() / BLOCKS]->SendRaw(nonsense);
    guest->Put({24, i % 100, 24}, STONE);
  }
  EXPECT_TRUE(guest->Wait([&] { return guest->Counts[MessageType::SetBlock] == BLOCKS; }));
}

// Each world has its limits, but a crowd can open any number of worlds.
TEST_F(RoundsServerTest, OneAddressFillsNoMoreChestsInManyWorldsThanInOne) {
  constexpr int CHESTS = 100;  // within the limit of a column
  Open();
  int standing = 0;
  bool isRefused = false;  // the limit grows while a slow machine is still sending
  for (int64_t user = 10; user < 110 && !isRefused; ++user) {
    const auto stranger = Enter(user, START, 0, user);
    for (int i = 0; i < CHESTS; ++i) stranger->Send(ChestOfSwords(user, {24, 6 + i, 24}));
    stranger->Put({24, 6 + CHESTS, 24}, STONE);
    EXPECT_TRUE(stranger->Wait([&] { return stranger->Blocks.contains({24, 6 + CHESTS, 24}); })) << user;
    const int taken = int(stranger->Blocks.size()) - 1;
    standing += taken;
    isRefused = taken < CHESTS;
  }
  EXPECT_GE(standing, 1000);
  EXPECT_TRUE(isRefused);
}

// What he said on his last link may still wait there, above all that he leaves.
TEST_F(RoundsServerTest, WhoeverLeavesAndComesBackAtOnceStays) {
  constexpr int MOVES = 1000;
  constexpr Vector3i CHEST{24, 6, 24};
  Open();
  const auto before = Enter(1);
  before->Send(ChestOfSwords(1, CHEST));
  const KitloCore::UpdateChestMessage wrong{.UserId = 1,
                                            .WorldPos = CHEST,
                                            .Operation = KitloCore::UpdateChestMessage::OperationType::Remove,
                                            .Items = {KitloCore::MinigameItem()}};
  for (int i = 0; i < MOVES; ++i) before->Send(wrong);  // the server tells him each time what is in it
  before->Leave();
  before->Wait([&] { return before->Counts[MessageType::UpdateChest] > MOVES / 10; });
  const auto again = Enter(1);
  const auto answers = [&] {
    before->Update();
    return before->Counts[MessageType::UpdateChest] + again->Counts[MessageType::UpdateChest];
  };
  again->Wait([&] { return answers() == MOVES; }, 2s);
  again->Put(CHEST, STONE);
  EXPECT_TRUE(again->Wait([&] { return again->Blocks.contains(CHEST); }, 5s));
}

TEST_F(RoundsServerTest, OneAddressTakesHalfOfThePlaces) {
  Open();
  const auto connect = [&](const char* from) {
    KitloCore::Socket socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const auto address = [](const char* ip, int port) {
      sockaddr_in place{.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {}, .sin_zero = {}};
      inet_pton(AF_INET, ip, &place.sin_addr);
      return place;
    };
    const sockaddr_in own = address(from, 0), server = address("127.0.0.1", Server->Port());
    EXPECT_EQ(bind(socket.Handle(), reinterpret_cast<const sockaddr*>(&own), sizeof own), 0);
    EXPECT_EQ(::connect(socket.Handle(), reinterpret_cast<const sockaddr*>(&server), sizeof server), 0);
    return socket;
  };
  const auto isClosed = [](const KitloCore::Socket& socket) {
    char byte = 0;
    return recv(socket.Handle(), &byte, 1, MSG_DONTWAIT) == 0;
  };
  constexpr int CROWD = 400, PLACES = 40;
  std::deque<KitloCore::Socket> crowd;
  for (int i = 0; i < CROWD; ++i) crowd.push_back(connect("127.0.0.2"));
  const auto closed = [&] { return std::ranges::count_if(crowd, isClosed); };
  const auto guest = Enter(1);  // also while the server still shuts the crowd out
  EXPECT_TRUE(guest->Wait([&] { return closed() == CROWD - PLACES; }, 3s)) << closed();
}

}  // namespace
}  // namespace Qel::Tools

// Takes the place of the C library's function in the whole program.
extern "C" int fsync(int file) {
  ++Qel::Tools::syncs;
  for (int i = 0; Qel::Tools::isDiskBusy && i < 1000; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return int(syscall(SYS_fsync, file));
}
