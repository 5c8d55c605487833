// Beacons: what pyramid and beam allow, and what they give.
#include <gtest/gtest.h>

#include "blocks/BlockSet.h"
#include "blocks/kinds/Actions.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "mechanics/beacons/Beacon.h"
#include "mechanics/potions/PotionSet.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "tests/support/game/TestPlay.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

using enum BeaconStatusEffectType;

// Every offset in the tests below is counted from this place, with the pyramid reaching down from
// it and the sky above.
constexpr Vector3i BEACON = TestPlay::START + Vector3i(6, 10, 0);
constexpr Vector3iD BEACON_PLACE{BEACON, DimensionType::Upper};
// The tests let this many ticks pass after a change before they look at the beacon or at the
// player's effects again.
constexpr int LONGEST_PAUSE = 81;

// Layer n reaches n blocks out on each side and lies n blocks down, so layer 1 spans 3 by 3 and
// layer 2 spans 5 by 5.
void BuildPyramid(TestPlay& play, int layers) {
  // Odd layers are iron and even ones gold, so a pyramid of two layers or more also shows that
  // materials may be mixed.
  for (int n = 1; n <= layers; ++n)
    play.Fill(BEACON - Vector3i(n, n, n), BEACON + Vector3i(n, -n, n),
              BlockData(n % 2 ? ItemId::Block_of_Iron : ItemId::Block_of_Gold, 0));
  // The beacon comes last, on top of finished layers, and the ticks that follow give it time to
  // find its level.
  play.Set(BEACON, ItemId::Beacon);
  play.Tick(LONGEST_PAUSE);
}

// Returns 0 when the player has no such effect, so a test can expect absence and a level with the
// same comparison.
int LevelOfEffect(TestPlay& play, PotionType type) {
  for (const PotionPtr& potion : play.Player().PlayerMob()->Effects()->Potions())
    if (potion->PotionType == type) return potion->Lvl;
  return 0;
}

TEST(Beacons, ItsLevelIsThatOfWholeLayersUnderAnOpenSky) {
  struct Case {
    const char* Name;
    Vector3i Changed;
    ItemId To;
    int Level;
  };
  // Layers count from the top: a stone in the upper one gives 0 although the lower one is still
  // whole, while a gap in the lower one leaves 1. The first case changes a block 20 below the
  // beacon, outside both layers, and must keep level 2.
  for (const Case& c : {Case{"whole", {0, -20, 0}, ItemId::Air, 2}, Case{"upper layer", {1, -1, 1}, ItemId::Stone, 0},
                        Case{"lower layer", {2, -2, 0}, ItemId::Air, 1}, Case{"covered", {0, 9, 0}, ItemId::Stone, 0},
                        Case{"below glass", {0, 9, 0}, ItemId::Glass, 2}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    BuildPyramid(play, 2);
    // Stops the test here if there is no beacon, because the following lines look into the result
    // without asking again.
    ASSERT_TRUE(play.Services().BeaconManager()->GetBeaconInfo(BEACON_PLACE));
    EXPECT_EQ(play.Services().BeaconManager()->GetBeaconInfo(BEACON_PLACE)->Level, 2);
    play.Set(BEACON + c.Changed, c.To);
    play.Tick(LONGEST_PAUSE);
    EXPECT_EQ(play.Services().BeaconManager()->GetBeaconInfo(BEACON_PLACE)->Level, c.Level);
  }
}

TEST(Beacons, WhatWasChosenWorksNearItAndIsKept) {
  TestPlay play;
  BuildPyramid(play, 1);
  IBeaconManager* beacons = play.Services().BeaconManager();
  EXPECT_EQ(LevelOfEffect(play, PotionType::Haste), 0);
  // Haste is given as both powers, yet one layer must yield level 1 only, before and after
  // loading.
  EXPECT_TRUE(beacons->EnableBeacon(BEACON_PLACE, Haste, Haste));
  EXPECT_FALSE(beacons->EnableBeacon(BEACON_PLACE, Speed, Speed)) << "it is on already";
  play.Tick(LONGEST_PAUSE);
  EXPECT_EQ(LevelOfEffect(play, PotionType::Haste), 1);

  play.ComeBack();
  play.Tick(LONGEST_PAUSE);
  // The manager is fetched from the services again after the return, not through the pointer taken
  // before it.
  const auto info = play.Services().BeaconManager()->GetBeaconInfo(BEACON_PLACE);
  ASSERT_TRUE(info);
  EXPECT_TRUE(info->Enabled);
  EXPECT_EQ(info->PrimaryEffect, Haste);
  EXPECT_EQ(LevelOfEffect(play, PotionType::Haste), 1) << "only a whole pyramid doubles it";

  play.Set(BEACON, ItemId::Air);
  play.Tick(LONGEST_PAUSE);
  EXPECT_FALSE(play.Services().BeaconManager()->GetBeaconInfo(BEACON_PLACE));
}

TEST(Beacons, AWholePyramidDoublesTheFirstPowerBeforeLoadingAsAfter) {
  // The first power must reach level 2 with no second power, with a different one and with the
  // same one.
  for (const BeaconStatusEffectType second :
       {None, Speed, Strength}) {  // Speed: the first power was changed afterwards
    TestPlay play;
    BuildPyramid(play, Beacon::LAYERS);
    ASSERT_TRUE(play.Services().BeaconManager()->EnableBeacon(BEACON_PLACE, Strength, second));
    // The first pass checks the running beacon and then reloads, since its word starts with 'b';
    // the second pass checks the loaded one and ends.
    for (const char* when : {"before", "after"}) {
      play.Tick(LONGEST_PAUSE);
      EXPECT_EQ(LevelOfEffect(play, PotionType::Strength), 2) << when;
      if (*when == 'b') play.ComeBack();
    }
  }
}

TEST(Beacons, APotionThatLastsLongerGoesOnWhenHeLeaves) {
  for (const int layers : {1, Beacon::LAYERS}) {  // a whole pyramid gives more than the potion
    TestPlay play;
    BuildPyramid(play, layers);
    play.Player().PlayerMob()->Effects()->AddPotion(PotionSet::GetPotion(PotionType::Swiftness, 1));
    ASSERT_TRUE(play.Services().BeaconManager()->EnableBeacon(BEACON_PLACE, Speed, None));
    play.Tick(2 * LONGEST_PAUSE);
    // One layer gives level 1, the same as the potion; the whole pyramid gives 2 and covers the
    // potion for as long as the beacon works.
    EXPECT_EQ(LevelOfEffect(play, PotionType::Swiftness), layers == 1 ? 1 : 2);
    play.Set(BEACON, ItemId::Air);
    play.Tick(400);
    const auto& potions = play.Player().PlayerMob()->Effects()->Potions();
    // By now 562 ticks have passed since the potion was drunk. One entry must remain with nearly
    // all of its time, so the beacon may neither shorten the potion nor leave an effect of its own
    // behind.
    ASSERT_EQ(potions.size(), 1u);
    EXPECT_GT(potions[0]->Duration, 9000);
  }
}

TEST(Beacons, NobodyCanPayForPowersThatDoNotWorkInASharedWorld) {
  TestPlay play;
  BuildPyramid(play, 1);
  // The shared world comes first, on the same beacon: the refused attempt must not use it up, or
  // the second attempt would fail.
  for (const bool isShared : {true, false}) {
    ShareGame(play.Services(), isShared);
    EXPECT_EQ(Actions::UseBeacon(BlockSet::GetBlock(ItemId::Beacon, 0), &play.Player(), DimensionType::Upper, BEACON,
                                 Engine::Vec3(0), play.Services()),
              !isShared);
  }
}

TEST(Beacons, AGuestSeesItGoOutAndLeavesItsBlockToTheHost) {
  TestPlay play;
  BuildPyramid(play, 1);
  // Kept from before the change, to show later that the guest has not written a new state into the
  // block.
  const uint8_t state = play.At(BEACON).AdditionalData();
  play.Services().GameData()->IsPeer2PeerClient = true;
  play.Services().VantorEvents()->SetServerTime(play.Services().VantorEvents()->Time() + LONGEST_PAUSE);
  // A corner of the only layer is spoiled, so the level falls from 1 to 0 in what the guest sees.
  play.Set(BEACON + Vector3i(1, -1, 1), ItemId::Stone);
  play.Tick(LONGEST_PAUSE);
  EXPECT_EQ(play.Services().BeaconManager()->GetBeaconInfo(BEACON_PLACE)->Level, 0);
  EXPECT_EQ(play.At(BEACON).AdditionalData(), state);
  play.Services().GameData()->IsPeer2PeerClient = false;
}

TEST(Beacons, TheByteOfItsBlockIsReadAsItWasWritten) {
  BeaconParameters params;
  // One object decodes all three bytes in turn, so nothing of an earlier byte may show in a later
  // one. The checks after the loop read the last byte, 0xCF.
  for (const uint8_t state : {0xFC, 0x05, 0xCF}) {
    params.DecodeState(state);
    EXPECT_EQ(params.ByteState(), state);
  }
  EXPECT_EQ(params.Level(), 4);
  EXPECT_EQ(params.PrimaryEffect(), Strength);
  EXPECT_EQ(params.SecondaryEffect(), Regeneration);
  EXPECT_EQ(params.GetEffects().size(), 2u);
  params.DecodeState(0x73);  // a code of no effect
  EXPECT_EQ(params.PrimaryEffect(), None);
  EXPECT_TRUE(params.GetEffects().empty());
}

}  // namespace
}  // namespace Qel::Quarvo
