// A season that the online service names brings something to find.
#include <gtest/gtest.h>

#include <set>

#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "entities/trade/Trader.h"
#include "shell/GameData.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "simulation/seasons/SeasonEventsController.h"
#include "tests/support/SeasonalClient.h"
#include "tests/support/game/TestPlay.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::SeasonEventType;

// Plays worlds whose online service names a chosen season, and checks what that brings: items,
// gift boxes, a trader, and which creatures are let in. The options made here replace the service
// before the world starts; the tests then let ticks pass, search the loaded world and often leave
// and come back. The slow client shares static state with its test, so the season can become known
// before or after the saved creatures are loaded.
TestPlay::Options In(SeasonEventType type) {
  TestPlay::Options options;
  options.WorldType = KitloCore::WorldType::Endless;
  options.RenderDistance = 9;
  // The season is captured by value, because the lambda is called after this function has
  // returned.
  options.Services = [type](ServiceTable& services) { services.Replace("RestApiClient", Seasonal(type)); };
  return options;
}

std::vector<Vector3i> Items(TestPlay& play) {
  std::vector<Vector3i> places;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == ItemId::EventItem)
      places.emplace_back(item->ItemPosition.x, item->ItemPosition.y, item->ItemPosition.z);
  return places;
}

std::vector<Vector3i> Gifts(TestPlay& play) {
  std::vector<Vector3i> places;
  // A block's index holds y from bit 8 up, x in bits 4 to 7 and z in the lowest four. Index 1315
  // is 5 * 256 + 2 * 16 + 3, so it gives (2, 5, 3) inside the chunk, to which the chunk's own
  // position is added.
  for (const Chunk* chunk : play.World().GetAllChunks())
    for (int i = 0; i < Chunk::BLOCKS_COUNT; ++i)
      if (chunk->GetBlockUnsafe(i).ItemId() == ItemId::GiftBox)
        places.push_back(Vector3i(i >> 4 & 15, i >> 8, i & 15) + chunk->WorldPos().Pos);
  return places;
}

TEST(SeasonEvents, AFewThingsLieAroundThePlayerAndStayAsTheyAre) {
  const struct {
    SeasonEventType Type;
    std::vector<Vector3i> (*Find)(TestPlay&);
    // An upper limit, not the exact count; 0 also demands that nothing is found at all.
    size_t Most;
  } CASES[] = {{SeasonEventType::EasterEggsItemGathering, Items, 6},
               {SeasonEventType::TreasureChestsBoxGathering, Gifts, 1},
               {SeasonEventType::ChristmasMobsGathering, Items, 0}};
  for (const auto& season : CASES) {
    SCOPED_TRACE(int(season.Type));
    TestPlay play(In(season.Type));
    play.Tick(5);
    const auto there = season.Find(play);
    EXPECT_LE(there.size(), season.Most);
    EXPECT_EQ(there.empty(), season.Most == 0);
    std::set<std::pair<int, int>> columns;
    // Clearing the low four bits gives the corner of the column, also below zero: 37 becomes 32
    // and -3 becomes -16. The set merges equal corners, so two finds in one column would make it
    // smaller than the list.
    for (Vector3i place : there) columns.emplace(place.x & ~15, place.z & ~15);
    EXPECT_EQ(columns.size(), there.size()) << "one in each column";
    const Vector3i own = play.Player().CurrentPosChunk();
    EXPECT_FALSE(columns.contains({own.x, own.z}));
    EXPECT_EQ(play.Services().SeasonEvents()->EventEndDate(), 7);
    const Trader* guest = play.Services().SeasonEvents()->EventTrader();
    // Only the first row expects a trader with bargains: the second searches for gifts, and the
    // third has a limit of 0. No trader and a trader without bargains count the same.
    EXPECT_EQ(guest && !guest->GetBargains().empty(), season.Find == Items && season.Most > 0);
    play.ComeBack();
    EXPECT_EQ(season.Find(play).size(), there.size()) << "none is doubled by coming back";
  }
}

// A service that answers at once if it knows the season already, else when the test says so.
struct SlowClient final : NoRestApiClient {
  // Static, because the service table owns the client and the test has no other way to reach it.
  // Each request replaces it, and it is empty until the first one, so calling it earlier throws.
  static inline std::function<void(SeasonEventType)> Answer;
  // Read at the moment of the request, so it has to be set before the world is entered again.
  static inline bool KnowsIt = false;

  RestRequest RequestSeasonEvents(RestAnswer<SeasonEventsViewModel> done, RestFailure, bool update) override {
    // Copies the callback, so that the answer can still be given after this method has returned.
    Answer = [done](SeasonEventType type) { done(200, {.EventType = type}); };
    if (KnowsIt) Answer(SeasonEventType::ChristmasMobsGathering);
    // The base class gets a failure handler that does nothing, so a failure it reports does not
    // reach the caller.
    return NoRestApiClient::RequestSeasonEvents(
        done, [](int64_t, const ErrorViewModel&) {}, update);
  }
};

TEST(SeasonEvents, ItsCreaturesComeBackWithTheWorldWhileItLasts) {
  TestPlay::Options options = In(SeasonEventType::None);
  options.HasCreatures = true;
  // Replaces the service that In has set up, so the None given there has no effect; only its world
  // type and render distance remain.
  options.Services = [](ServiceTable& services) {
    services.Replace("RestApiClient", Service(&IServiceLocator::Services::RestApiClient,
                                              [](ServiceLocator&) { return std::make_unique<SlowClient>(); }));
  };
  TestPlay play(options);
  SlowClient::Answer(SeasonEventType::ChristmasMobsGathering);
  play.Tick();
  const Entity* cookie = play.Spawn(EntityId::CookieGood, play.Player().CurrentPosWorld() + Vector3i(3, 1, 3));
  ASSERT_TRUE(cookie);
  // The guid outlives the creature itself, which is looked up anew after each return.
  const KitloCore::Guid guid = cookie->Guid();
  // Each row goes on from the world that the row before has left. The season is known at once,
  // then learned late, then learned to be over.
  const struct {
    bool IsKnown;
    SeasonEventType Season;
    bool HasCome;
  } CASES[] = {{true, SeasonEventType::ChristmasMobsGathering, true},
               {false, SeasonEventType::ChristmasMobsGathering, true},
               {false, SeasonEventType::None, false}};
  for (const auto& answer : CASES) {
    SlowClient::KnowsIt = answer.IsKnown;
    play.ComeBack();
    play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
    const auto isThere = [&] { return play.Services().EntityLifeCycleSystem()->GetEntity(guid) != nullptr; };
    // Without an answer the creature is held back, even if its season turns out to last still.
    EXPECT_EQ(isThere(), answer.IsKnown);
    if (!answer.IsKnown) SlowClient::Answer(answer.Season);
    play.Tick(2);
    EXPECT_EQ(isThere(), answer.HasCome);
  }
}

TEST(SeasonEvents, AGuestLeavesThemToTheHostAndSeesItsCreatures) {
  TestPlay::Options options = In(SeasonEventType::EasterEggsItemGathering);
  options.HasCreatures = true;
  TestPlay play(options);
  play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
  const Vector3i place = play.Player().CurrentPosWorld();
  for (const bool isGuest : {false, true}) {
    play.Services().GameData()->IsPeer2PeerClient = isGuest;
    // Built anew in each round, after the flag is set, so that it starts as the host's or as the
    // guest's.
    const SeasonEventsController seasons(play.Services());
    EXPECT_EQ(seasons.SeasonEventType() == SeasonEventType::None, isGuest);
    EntityData cookie;  // of another season than the player's own game knows
    cookie.Id = EntityId::CookieGood;
    cookie.Pos = place;
    // A new guid in each round keeps the lookup from finding the creature of the other round.
    cookie.Guid = KitloCore::Guid::NewGuid();
    IEntityLifeCycleSystem& creatures = *play.Services().EntityLifeCycleSystem();
    creatures.Load(*play.World().GetChunk(DimensionType::Upper, place), cookie);
    // The host refuses the cookie, as its own season is Easter; the guest, which knows no season,
    // accepts what it is given.
    EXPECT_EQ(creatures.GetEntity(cookie.Guid) != nullptr, isGuest);
  }
  play.Services().GameData()->IsPeer2PeerClient = false;
}

}  // namespace
}  // namespace Qel::Quarvo
