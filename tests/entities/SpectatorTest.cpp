// Players on other devices, as they are seen on this one.
#include "entities/spectators/Spectator.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "entities/EntityPools.h"
#include "entities/EntityRef.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/body/SpectatorGO.h"
#include "items/ItemSet.h"
#include "kitlo/messages/PlayerMessages.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IInputController.h"
#include "shell/records/EntityData.h"
#include "tests/support/game/TestPlay.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using KitloCore::ArmorType;
using KitloCore::MinigameItem;

// Blocks are centred on whole coordinates, so a body that stands on the ground block has its place
// one above it.
constexpr float FEET = TestPlay::GROUND + 1;
constexpr int64_t SPECTATOR_ID = 77;

// Holds a running game and one counter of blows. The spectators come straight from the entity pool
// and not from a server, so the tests play the network themselves by calling the update methods.
class SpectatorTest : public testing::Test {
 protected:
  // Does by hand what a joining player would cause: takes a body from the pool, gives it the
  // user's id through CustomData, allows it to be seen and sends its first position. The cast to a
  // reference throws if the pool hands out another type.
  Spectator& Meet(Vec3 place, EntityId id = EntityId::SpectatorBoy) {
    auto& spectator = dynamic_cast<Spectator&>(*Play.Services().EntityPools()->GetEntity(id));
    EntityData record;
    record.Id = id;
    record.CustomData = {SPECTATOR_ID};
    spectator.Init(nullptr, record, false, false);
    spectator.SetCanBeVisible(true);
    spectator.UpdatePositionFromNetwork(place);
    return spectator;
  }
  // The mode is set before he is met, and his team afterwards by UpdateViewData. Blows at him do
  // not lower any health here; they arrive as ReceiveDamage events, which CountBlow adds up.
  void MeetInRound(Vec3 place) {  // of the second team, two blocks before the player
    Play.Services().GameData()->WorldData.MultiplayerType = MultiplayerType::EggWars;
    Play.Stand(ToV3i(place) - Vector3i(0, 0, 2));
    Spectator& him = Meet(place);
    him.ReceiveDamage.Add(Engine::Delegate<float, Vec3, Vec3, int64_t>::Bind<&SpectatorTest::CountBlow>(this));
    him.UpdateViewData("Birch", KitloCore::Team::Team_2, 0, 1);
  }
  void CountBlow(float, Vec3, Vec3, int64_t) { ++Blows; }
  // The game ticks first and the spectator is updated after it, once per tick, so that counts of
  // ticks in the tests are also counts of his updates.
  void Tick(Spectator& spectator, int count) {
    for (int i = 0; i < count; ++i) {
      Play.Tick();
      spectator.OnUpdate();
    }
  }
  static MinigameItem Thing(ItemId id) {
    MinigameItem item;
    item.ItemId = id;
    item.SetStackCount(1);
    return item;
  }

  TestPlay Play;
  int Blows = 0;
};

// The ten ticks between two messages become the time over which the second one is played back. A
// way of 2 blocks is then 0.2 per tick, which gives 4 + 5 * 0.2 = 5 halfway.
TEST_F(SpectatorTest, AStepIsPlayedBackOverTheTimeThatItTook) {
  Spectator& him = Meet({4, FEET, 4});
  Tick(him, 10);
  him.UpdatePositionFromNetwork({6, FEET, 4});
  // A new position is only a goal at first: without an update he has not moved yet.
  EXPECT_EQ(him.Position(), Vec3(4, FEET, 4));
  Tick(him, 5);
  // The tolerance is one tick of walking, 0.2, and a little for rounding.
  EXPECT_NEAR(him.Position().x, 5, 0.21f);
  // Eleven ticks in all, one more than the way needs, so he must stand exactly on the goal and not
  // run past it.
  Tick(him, 6);
  EXPECT_EQ(him.Position(), Vec3(6, FEET, 4));
  him.UpdatePositionFromNetwork({60, FEET, 4});  // farther than anybody walks
  EXPECT_EQ(him.Position(), Vec3(60, FEET, 4));
}

TEST_F(SpectatorTest, HeIsListedWhereHeStandsAndWaitsForLandThatIsAway) {
  Spectator& him = Meet({4, FEET, 4});
  // Looks from both ends: he must point to the column, and the column must list him exactly once.
  // A second entry fails as much as a missing one.
  auto isListedAt = [&](Vector3i place) {
    const Chunk* column = Play.World().GetChunk(place);
    return column && him.Chunk() == column && std::ranges::count(column->Entities, &him) == 1;
  };
  EXPECT_TRUE(isListedAt({4, 0, 4}));
  him.UpdatePositionFromNetwork({20, FEET, 4});
  Tick(him, 3);
  EXPECT_TRUE(isListedAt({20, 0, 4}));
  EXPECT_FALSE(isListedAt({4, 0, 4}));
  // The column goes away while he stands in it. He must drop his pointer to it, or it would
  // outlive the land, and must find the new column by himself once it is loaded.
  Play.Unload({20, 0, 4});
  EXPECT_FALSE(him.Chunk());
  Play.Load();
  Play.TickUntil([&] { return him.Chunk(); });
  EXPECT_TRUE(isListedAt({20, 0, 4}));
  // The message says Nether while the player here is in the Upper dimension. He then belongs to no
  // column of this world, and his height of -1 keeps him below it.
  KitloCore::PlayerDataMessage elsewhere;
  elsewhere.Dimension = uint8_t(DimensionType::Nether);
  him.UpdateMovementData(elsewhere, DimensionType::Upper);
  EXPECT_FALSE(him.Chunk());
  EXPECT_EQ(him.Position().y, -1);
}

TEST_F(SpectatorTest, HeDiesOnceAndComesBackUnlessHeHasLeft) {
  struct Listener {
    std::vector<int64_t> Gone;
    void Hear(int64_t user) { Gone.push_back(user); }
  } listener;
  Spectator& him = Meet({4, FEET, 4});
  // Follows this one life of his: it turns false when he is gone for good, which the last wait
  // relies on.
  const EntityRef<Spectator> life(&him);
  him.Disposed.Add(Engine::Delegate<int64_t>::Bind<&Listener::Hear>(&listener));
  him.Die(false);
  // A second death during the first changes nothing, not even with true, so no Disposed event may
  // come from it.
  him.Die(true);
  Play.TickUntil([&] { return !him.IsVisible(); });
  Play.Tick(5);
  EXPECT_TRUE(listener.Gone.empty());
  him.Resurrect();
  him.UpdatePositionFromNetwork({5, FEET, 5});
  EXPECT_TRUE(him.IsVisible());
  // Now true comes first and not after another death, so it ends his life here and reports his id,
  // exactly once.
  him.Die(true);
  Play.TickUntil([&] { return !life; });
  EXPECT_EQ(listener.Gone, std::vector<int64_t>{SPECTATOR_ID});
}

TEST_F(SpectatorTest, ArmourTakesAShareOfWhatThePlayerHereDealsOut) {
  struct Listener {
    float Damage = 0;
    void Hear(float damage, Vec3, Vec3, int64_t) { Damage = damage; }
  } listener;
  // Damage is what the ReceiveDamage event must carry. With IsPlayer false the blow has no source,
  // and then nothing is dealt. The diamond chestplate takes a quarter: 6 becomes 4.5.
  struct Case {
    const char* Name;
    MultiplayerType Mode;
    DamageType Type;
    bool IsPlayer, HasArmour;
    float Damage;  // of a blow of 6
  };
  constexpr Case CASES[] = {
      {"unprotected", MultiplayerType::EggWars, DamageType::Player, true, false, 6},
      {"in diamond", MultiplayerType::EggWars, DamageType::Player, true, true, 4.5f},
      {"nobody's doing", MultiplayerType::EggWars, DamageType::Player, false, false, 0},
      {"by hand among snowballs", MultiplayerType::SnowballFight, DamageType::Player, true, false, 0},
      {"on a visit", MultiplayerType::Spectator, DamageType::Player, true, false, 0},
  };
  Spectator& him = Meet({4, FEET, 4});
  him.ReceiveDamage.Add(Engine::Delegate<float, Vec3, Vec3, int64_t>::Bind<&Listener::Hear>(&listener));
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    // Cleared for every case, since a blow that is refused may send no event and would leave the
    // number of the case before.
    listener.Damage = 0;
    Play.Services().GameData()->WorldData.MultiplayerType = c.Mode;
    // An empty item takes the chestplate off again, so the order of the cases does not matter.
    him.UpdateViewData(c.HasArmour ? Thing(ItemId::Diamond_Chestplate) : MinigameItem(), ArmorType::Chestplate);
    him.ProduceImpact(6, {0, 0, 1}, nullptr, c.Type, c.IsPlayer ? Play.Player().PlayerMob() : nullptr);
    EXPECT_FLOAT_EQ(listener.Damage, c.Damage);
  }
  Play.Services().GameData()->WorldData.MultiplayerType = MultiplayerType::None;
}

TEST_F(SpectatorTest, TeamMatesDoNotHurtEachOther) {
  const Vec3 place(8, FEET, 8);
  MeetInRound(place);
  // The order matters because Blows is not reset: team 2 is his own and must leave it at 0, then
  // team 1 brings it to 1. The other way round the second check would find the old blow.
  for (const uint8_t team : {2, 1}) {
    Play.Player().SetTeam(team);
    Play.Tap(place + Vec3(0, 0.5f, 0));
    Play.Tick(20);
    EXPECT_EQ(Blows, team == 1) << int(team);
  }
  Play.Services().GameData()->WorldData.MultiplayerType = MultiplayerType::None;
}

// Half a second divides a tap from a long press. Held for 0.4 it still strikes him when it ends,
// held for 0.7 it does not.
TEST_F(SpectatorTest, ASlowTapStrikesHim) {
  const Vec3 place(8, FEET, 8);
  MeetInRound(place);
  Play.Player().SetTeam(1);
  for (const float held : {0.4f, 0.7f}) {
    Blows = 0;
    Play.Aim(place + Vec3(0, 0.5f, 0));
    const Engine::Vec2 middle = Play.Player().InputController()->PointerPosition();
    // Plays the finger that stays down: the digging control hears of it from 0.3 on, with 0.05
    // more for each tick. These calls alone must not strike him, or the long press would count a
    // blow.
    for (float rest = 0.3f; rest < held; rest += 0.05f) {
      Play.Player().Controls()->OnDigBlock(middle, rest);
      Play.Tick();
    }
    Play.Player().Controls()->OnBuildBlock(middle, held);
    EXPECT_EQ(Blows, held < 0.5f) << held;
    Play.Tick(20);
  }
  Play.Services().GameData()->WorldData.MultiplayerType = MultiplayerType::None;
}

TEST_F(SpectatorTest, AnArrowLiesOnHisDrawnBow) {
  Spectator& him = Meet({4, FEET, 4});
  auto& body = dynamic_cast<SpectatorGO&>(*him.View());
  body.TPHandController().SetItem(ItemSet::GetItemClone(ItemId::Bow, 0, 1));
  const auto look = body.Object().Find<Engine::BodyRenderer>(true);
  // Draws first and lets go afterwards, so the second round also shows that the arrow disappears
  // again.
  for (const bool isDrawn : {true, false}) {
    him.PlayAnimation(KitloCore::AnimantionType::Shoot, isDrawn);
    // Hides and shows the whole body after the animation. Showing it must bring back the arrow of
    // a drawn bow, and must not bring back the arrow of a bow at rest.
    for (const bool isSeen : {false, true}) body.SetIsVisible(isSeen);
    EXPECT_EQ(look->Piece("Arrow").IsShown(), isDrawn);
  }
}

TEST_F(SpectatorTest, WhatHeHoldsHasTheHueOfTheLightAroundHim) {
  Spectator& him = Meet({4, FEET, 4});
  auto& body = dynamic_cast<SpectatorGO&>(*him.View());
  body.TPHandController().SetItem(ItemSet::GetItemClone(ItemId::Bow, 0, 1));
  const auto look = body.Object().Find<Engine::BodyRenderer>(true);
  const auto held = look->Object().Child("HandHolderR/HeldItem")->Find<Engine::MeshRenderer>();
  Play.Services().VantorEvents()->SetTime(6000);  // noon
  // A few updates pass before the first reading, so that it already belongs to noon.
  Tick(him, 5);
  const int brightness = body.LastLightLevel();
  const float lamps = held->Properties().Custom.x;
  // One block beside him at the height of his head. By day the total brightness stays the same,
  // but the share of the lamps, kept apart in Custom.x, must grow, and the held item has to
  // receive it too.
  Play.Set({5, int(FEET) + 1, 4}, ItemId::Glowstone);
  Tick(him, 5);
  EXPECT_EQ(body.LastLightLevel(), brightness) << "a lamp adds no light by day";
  EXPECT_GT(held->Properties().Custom.x, lamps);
}

TEST_F(SpectatorTest, ABoysHairDoesNotFitUnderAHelmet) {
  for (const EntityId id : {EntityId::SpectatorBoy, EntityId::SpectatorGirl}) {
    Spectator& him = Meet({4, FEET, 4}, id);
    // A reference to his equipment, so the later checks see the changes that the updates make to
    // it.
    const auto& worn = dynamic_cast<SpectatorGO&>(*him.View()).Equipment();
    EXPECT_TRUE(worn.Hair.IsShown());
    him.UpdateViewData(Thing(ItemId::Iron_Helmet), ArmorType::Helmet);
    EXPECT_TRUE(worn.Helmet.IsShown());
    EXPECT_EQ(worn.Hair.IsShown(), id == EntityId::SpectatorGirl);
    // Hiding him must reach the pieces as well, whichever of them the helmet had left shown.
    him.SetCanBeVisible(false);
    EXPECT_FALSE(worn.Hair.IsShown() || worn.Helmet.IsShown());
  }
}

}  // namespace
}  // namespace Qel::Quarvo
