// Two monkeys share a world, while the guest's line and program suffer whatever a line and a program can. Each time he
// comes back, and the land is the same for both.
#include <array>
#include <bit>
#include <cstdio>
#include <set>
#include <sstream>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/platform/Window.h"
#include "engine/ui/Button.h"
#include "kitlo/bytes/ByteReader.h"
#include "network/session/Peer2PeerManager.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Monkey.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

Peer2PeerManager& Company() { return *Services().Network()->Peer2PeerManager(); }

constexpr const char* LINE = "127.0.0.2";  // where the guest finds his host

void JoinOverLine() { JoinFriendsWorld({}, LINE); }

// Runs `act`; false when something has come between, such as a dialog or a loading screen that a monkey has left.
template <class F>
bool Try(F&& act) {
  using Kind = Engine::RawEvent::Kind;
  for (Kind kind : {Kind::TouchDown, Kind::TouchUp})  // a touch shows the HUD's buttons
    PlaySession::Current().App().Window()->Received.Raise({.What = kind, .Id = 1});
  try {
    act();
    return true;
  } catch (const AssertionFailed&) {
    if (Utils::IsActive(Paths::DIALOG_OK)) Utils::ClickAndSleep<Engine::Button>({}, Paths::DIALOG_OK, 2);
    return false;
  }
}

void PlayAsGuest(int seed, double seconds) { Monkey::Wake(seed, &JoinOverLine)->Play(seconds); }

bool ReturnToHost() {
  if (!IServiceLocator::Instance) Utils::StartGame({});
  return Try([] {
    if (Services().GameInjected() && !Company().IsGuest()) LeaveWorld({});  // the monkey has gone into its own world
    if (!Services().GameInjected()) StayInMenu({});
    if (!Services().GameInjected()) JoinOverLine();
    GoToHud({});
  });
}

bool IsInCompany() {
  return Monkey::IsPlaying() && Company().IsRunning() && Services().Network()->PlayerManager().Count() == 2;
}

// The contents of chests, furnaces and the like, without what each device counts by a clock of its own. Names are left
// out, too: a block that a command has made is called by its kind in the language of whoever gave the command.
std::vector<TileEntityRecord> ContentsOf(const Chunk& column) {
  using enum ItemId;
  std::vector<TileEntityRecord> records;
  Services().TileEntityManager()->Save(column.WorldPos(), records);
  for (TileEntityRecord& record : records) {
    const size_t counted = record.Block == Furnace           ? 20
                           : record.Block == Brewing_stand   ? 12
                           : record.Block == Monster_Spawner ? 4
                                                             : 0;
    ByteReader in(std::span(record.Payload).subspan(TileEntityRecord::HEAD));
    if (Is::OneOf<Furnace, Brewing_stand, Chest, Dropper, Dispenser, Hopper, Enchantment_Table>(record.Block))
      in.Read<std::string>();
    const auto start = record.Payload.begin() + std::ptrdiff_t(TileEntityRecord::HEAD);
    record.Payload.erase(start, start + std::ptrdiff_t(in.Position() + counted));
  }
  return records;
}

// A checksum of all blocks and contents of a column, in whatever order the contents came.
std::string MarkOf(const Chunk& column) {
  std::string all;
  for (const Native::SectionCells& cells : column.Sections().Cells)
    for (int i = 0; i < Native::SECTION_CELLS; ++i) {
      const BlockData block = cells[i];
      const uint64_t bits = block == BlockData() ? 0 : block.Bits();  // air may keep bytes of what stood there
      all.append(reinterpret_cast<const char*>(&bits), sizeof bits);
    }
  std::multiset<std::string> contents;
  for (const TileEntityRecord& record : ContentsOf(column))
    contents.insert(std::string(record.Payload.begin(), record.Payload.end()) + char(record.Block));
  for (const std::string& each : contents) all += each;
  return ToWord(std::hash<std::string>()(all));
}

std::string ColumnMarks() {  // corner and checksum of each column
  std::string text;
  for (const Chunk* column : Services().World()->GetAllChunks())
    text += ToWord(column->WorldPos().Pos.x) + " " + ToWord(column->WorldPos().Pos.z) + " " + MarkOf(*column) + " ";
  return text;
}

// One line for each cell of a section, or, above the highest one, for each block with contents.
std::string ColumnLines(Vector3i corner, int section) {
  const Chunk* column = Services().World()->GetChunk(DimensionType::Upper, corner);
  if (!column) return "It has left.";
  std::string text;
  const auto add = [&](Vector3i place, ItemId id, std::span<const uint8_t> bytes) {
    text += ToWord(place) + " " + ToString(id);
    for (uint8_t byte : bytes) text += " " + ToWord(int(byte));
    text += '\n';
  };
  if (section == Native::SECTIONS) {
    for (const TileEntityRecord& record : ContentsOf(*column)) add(record.Place(), record.Block, record.Payload);
    return text;
  }
  for (int i = 0; i < Native::SECTION_CELLS; ++i) {
    const BlockData block = column->Sections().Cells[size_t(section)][i];
    if (block == BlockData()) continue;
    const auto bytes = std::bit_cast<std::array<uint8_t, sizeof block>>(block);
    add(corner + Vector3i(i >> 4 & 15, section * 16 + (i >> 8), i & 15), block.InnerItemId(), bytes);
  }
  return text;
}

class MonkeysTogetherTests final : public PlayTestBase {
 public:
  void Play() {
    const PlaySession::Options& wishes = PlaySession::Current().Wishes();
    Forwarder line({.To = 7755, .At = LINE, .Port = 7755});
    EnterNewWorld(2, wishes.Seed);
    const std::unique_ptr<Monkey> monkey = Monkey::Wake(wishes.Seed, [] {
      WaitForPlayScreen({});
      QuickStart({}, true);
    });
    Monkey& host = *monkey;
    OtherGame& guest = StartOtherGame("guest");
    const double end = Engine::Time::Now() + wishes.Minutes * 60;
    for (double told = Engine::Time::Now();; ++_rounds) {
      Meet(host, guest);
      Compare(guest);
      constexpr double FIVE_MINUTES = 300;
      if (Engine::Time::Now() > told + FIVE_MINUTES) {
        told += FIVE_MINUTES;
        std::printf("  Still equal after %d rounds; the host takes %d MB, and uses %d.\n", _rounds,
                    int(Engine::Device::ProcessMemoryBytes() >> 20), int(Engine::Device::GivenOutBytes() >> 20));
        std::fflush(stdout);
      }
      if (Engine::Time::Now() > end) break;
      constexpr double ROUND = 20;  // s, before and after the mishap
      guest.Begin("PlayAsGuest", host.Draw(1'000'000), 2 * ROUND);
      host.Play(ROUND);
      const bool isAlive = Suffer(host, guest, line);
      host.Play(ROUND);
      if (isAlive) guest.Finish(600);
      line.Mend();
    }
    host.Report();
    std::printf("  They met %d times, and %d columns were the same each time, on average.\n", _rounds + 1,
                _compared / (_rounds + 1));
  }

 private:
  // Brings both monkeys into one world, where they rest for a while.
  static void Meet(Monkey& host, OtherGame& guest) {
    constexpr double REST = 5;  // s
    constexpr int TRIES = 15;
    bool isStrange = false;
    for (int i = 0; i < TRIES; ++i) {
      if (!Try([&] { OpenWorld(host, isStrange); })) continue;
      guest.Begin("ReturnToHost");
      if (guest.Finish(600) != ToWord(true)) continue;
      guest.Begin("Sleep", REST);
      Utils::Sleep({}, REST);
      guest.Finish();
      if (IsInCompany() && guest.Ask<bool>("IsInCompany")) return;
    }
    throw AssertionFailed("The two do not find each other");
  }
  // Opens a world to the guest. `isStrange`: the last one could not be shared, since the host has gone through a portal
  // or to others.
  static void OpenWorld(Monkey& host, bool& isStrange) {
    if (!Services().GameInjected()) {
      WaitForPlayScreen({});
      isStrange ? Utils::CreateWorld({}, 2, host.Draw(1000)) : QuickStart({}, true);
      Utils::WaitForWorldLoaded({});
    }
    GoToHud({});
    if (!Company().IsHost() && Company().MayShare()) PressTogether({});
    isStrange = !Company().IsHost();
    if (!isStrange) return;
    LeaveWorld({});
    throw AssertionFailed("The world cannot be opened to friends");
  }

  // Lets a mishap befall the guest's line or program; false when the program has been killed.
  static bool Suffer(Monkey& host, OtherGame& guest, Forwarder& line) {
    const double time = 1 + host.Draw(20);
    const auto tell = [&](const char* what) {
      Core::DebugQel::LogWarning(std::string("The monkeys: ") + what + ", " + ToWord(time) + " s");
    };
    switch (host.Draw(8)) {
      case 0:
        tell("the guest is killed");
        guest.Kill();
        host.Play(time);
        guest.Start();
        return false;
      case 1:
        tell("the line is cut");
        line.Cut();
        host.Play(time);
        line.Mend();
        break;
      case 2:
        tell("the line is silent");
        line.Silence();
        host.Play(time);
        line.Mend();
        break;
      case 3:
        tell("the guest stands still");
        guest.Halt();
        host.Play(time);
        guest.GoOn();
        break;
      case 4:
        tell("the world is closed and opened");
        for (int i = 0; i < 2; ++i)
          if (Monkey::IsPlaying() && (Company().IsHost() || Company().MayShare())) Try([] { PressTogether({}); });
        break;
      default:  // the line stays slow until they meet again
        tell("the line is slow");
        line.Slow(0.02 * time, 20'000 + host.Draw(200'000));
    }
    return true;
  }

  // Compares all columns several times: one that changes by itself is the same for both at some moment.
  void Compare(OtherGame& guest) {
    std::set<std::pair<int, int>> same;
    std::vector<Vector3i> different;
    const auto areEqual = [&] {
      different.clear();
      std::istringstream marks(guest.Ask<std::string>("ColumnMarks"));
      std::string mark;
      for (int x, z; marks >> x >> z >> mark;) {
        const Chunk* column = Services().World()->GetChunk(Chunk2i(x, z, DimensionType::Upper));
        if (!column || same.contains({x, z})) continue;
        if (MarkOf(*column) == mark)
          same.emplace(x, z);
        else
          different.emplace_back(x, 0, z);
      }
      return different.empty();
    };
    for (int i = 0; i < 10 && !areEqual(); ++i) Utils::Sleep({}, 0.5);
    if (!different.empty()) TellDifference(guest, different);
    Assert::IsTrue(same.size() > 20, "The guest has hardly any land");
    _compared += int(same.size());
  }
  [[noreturn]] static void TellDifference(OtherGame& guest, const std::vector<Vector3i>& columns) {
    std::string text = std::to_string(columns.size()) + " columns differ. Host, guest:";
    int told = 0;
    for (Vector3i column : columns)
      for (int section = 0; section <= Native::SECTIONS; ++section) {
        std::istringstream here(ColumnLines(column, section)),
            there(guest.Ask<std::string>("ColumnLines", column, section));
        std::set<std::string> lines[2];
        for (std::string line; std::getline(here, line);) lines[0].insert(line);
        for (std::string line; std::getline(there, line);)
          if (!lines[0].erase(line)) lines[1].insert(line);
        constexpr int ENOUGH = 20;
        for (int side = 0; side < 2; ++side)
          for (const std::string& line : lines[side])
            if (++told <= ENOUGH) text += (side ? "\n  guest: " : "\n  host:  ") + line;
      }
    throw AssertionFailed(text);
  }

  int _rounds = 0, _compared = 0;
};

}  // namespace

Suite MonkeysTogetherSuite() {
  constexpr TestTraits ENDLESS{.Limit = 100'000, .OnlyWhenNamed = true};
  Suite suite =
      MakeSuite<MonkeysTogetherTests>("MonkeysTogether", {{"Play", &MonkeysTogetherTests::Play, ENDLESS}},
                                      {MakeStep("PlayAsGuest", &PlayAsGuest), MakeStep("ReturnToHost", &ReturnToHost),
                                       MakeStep("IsInCompany", &IsInCompany), MakeStep("ColumnMarks", &ColumnMarks),
                                       MakeStep("ColumnLines", &ColumnLines)});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
