// What the player needs to live, and what he loses by it.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/fx/ParticleSystem.h"
#include "engine/platform/Paths.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Screen.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/effects/IEffectManager.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CamType.h"
#include "input/hands/HandsController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/potions/PotionSet.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Plays short scenes of a survival game and checks his coins, hunger, health, air, effects, armour
// and drops after them. The tests take his stats, body or services from a TestPlay, change
// something through them and look again, in the same tick or some ticks later. Give also puts the
// new item into his hand, on which eating, drinking and swapping rely. Blows and swaps act within
// their call, whereas meals, breath, falls and pushes need ticks. He may heal in those ticks, so
// health is read right after a blow or compared with a bound.
constexpr int MEAL = 41;  // ticks: two seconds and the frame in which it begins
constexpr Vector3i SKY = TestPlay::START + Vector3i(0, 20, 1);

// The drop belongs to the world and the count to the player, so a crash between two saves could
// double or lose the coins. A result of 20 would mean that the drop came back, 0 that the count
// was lost.
TEST(SurvivalTest, CoinsArePickedUpOnceAlsoWhenTheProgramIsKilledSoonAfter) {
  constexpr Vector3i PLACE = TestPlay::START + Vector3i(6, 0, 0);
  TestPlay play;
  // Asks play for the controller at each call and keeps no pointer, because the crash comes
  // between two calls.
  const auto coins = [&] { return play.Services().CoinsController()->Coins(); };
  play.Services().DropManager()->Drop(DimensionType::Upper, ToV3(PLACE), ItemSet::GetItemClone(ItemId::Coin, 0, 10),
                                      DropType::InstantPlace);
  play.Save();
  ASSERT_EQ(coins(), 0);
  play.Stand(PLACE);
  play.TickUntil([&] { return coins() > 0; });
  // One more tick after the pickup gives a save the chance to begin, or the wait could find none
  // running and end too early.
  play.Tick();
  play.WaitFor([&] { return !play.Services().SaveManager()->IsSaving(); });
  play.Crash();
  play.Stand(PLACE);
  play.Tick(60);
  EXPECT_EQ(coins(), 10);
}

// The count must reach the disk with each coin, while saves of the world are gathered: sixty coins
// in sixty ticks, about three seconds, may take 3 to 5 rounds and not 60.
TEST(SurvivalTest, CoinsThatComeOneAfterTheOtherDoNotSaveTheWorldEachTime) {
  TestPlay play;
  ISaveManager& saves = *play.Services().SaveManager();
  play.Save();
  const int64_t before = saves.NextRound();
  for (int i = 1; i <= 60; ++i) {
    play.Services().CoinsController()->GrantCoins(1);
    const Engine::Preferences onDisk(Engine::Paths::Data() / "preferences.txt");
    EXPECT_EQ(onDisk.Get("CoinsCount", 0), i) << "the world could be saved without them first";
    play.Tick();
    play.WaitFor([&] { return !saves.IsSaving(); });
  }
  EXPECT_GE(saves.NextRound() - before, 3);
  EXPECT_LE(saves.NextRound() - before, 5);
}

// Bread feeds 5, so one piece takes his hunger from 5 to 10. The last hold of 88 ticks has time
// for the two other pieces.
TEST(SurvivalTest, HoldingFoodFeeds) {
  TestPlay play;
  IPlayerStats& stats = *play.Player().PlayerStats();
  play.Give(ItemId::Bread, 3);
  stats.SetHunger(5);
  // 37 ticks are four short of a meal. The 41 ticks without a press after them show that a meal
  // once begun does not finish by itself.
  play.Hold(SKY, MEAL - 4);
  play.Tick(MEAL);
  EXPECT_EQ(play.Carries(ItemId::Bread), 3) << "he let go too early";
  EXPECT_EQ(stats.Hunger(), 5);
  play.Hold(SKY, MEAL + 3);
  EXPECT_EQ(play.Carries(ItemId::Bread), 2);
  EXPECT_EQ(stats.Hunger(), 10);
  play.Hold(SKY, 2 * MEAL + 6);
  EXPECT_EQ(play.Carries(ItemId::Bread), 0) << "holding on eats the next piece";
}

// HoldItem begins the meal and nothing here lets go of it, so only the change of item can end it.
// The 20 ticks before and 41 after would otherwise be enough for a whole piece.
TEST(SurvivalTest, AnotherThingInHandEndsTheMeal) {
  TestPlay play;
  play.Give(ItemId::Bread, 3);
  play.Player().PlayerStats()->SetHunger(5);
  play.Player().HoldItem({}, 0);
  play.Tick(MEAL / 2);
  play.Give(ItemId::Cobblestone, 1);
  play.Tick(MEAL);
  EXPECT_EQ(play.Carries(ItemId::Bread), 3);
  EXPECT_EQ(play.Player().PlayerStats()->Hunger(), 5);
}

TEST(SurvivalTest, MilkLeavesItsBucket) {
  TestPlay play;
  play.Give(ItemId::Milk_Bucket);
  play.Hold(SKY, MEAL + 3);
  EXPECT_EQ(play.Carries(ItemId::Milk_Bucket), 0);
  EXPECT_EQ(play.Carries(ItemId::Bucket), 1);
}

// The same bottle is tried twice, first while he already has the effect and then after a reset.
// Only the second try may use it up and leave the Glass_Bottle.
TEST(SurvivalTest, WhatHasNoEffectStaysInItsBottle) {
  TestPlay play;
  IEffectManager& effects = *play.Player().PlayerMob()->Effects();
  effects.AddPotion(PotionSet::GetPotion(PotionType::Leaping, 1));
  play.Give(ItemId::Potion, 1, uint8_t(PotionType::Leaping));
  play.Hold(SKY, MEAL + 3);
  EXPECT_EQ(play.Carries(ItemId::Potion), 1);
  play.Tick(3);
  effects.ResetPotionEffects(true);
  play.Hold(SKY, MEAL + 3);
  EXPECT_EQ(play.Carries(ItemId::Potion), 0);
  EXPECT_EQ(play.Carries(ItemId::Glass_Bottle), 1);
  EXPECT_FLOAT_EQ(effects.JumpBoost(), 2);
}

// At full health the potion would be wasted. From 10 it has to give at least 4; the bound is open
// upwards because he may also heal by himself.
TEST(SurvivalTest, HealingStaysInItsBottleUntilHeIsHurt) {
  TestPlay play;
  IPlayerStats& stats = *play.Player().PlayerStats();
  play.Give(ItemId::Potion, 1, uint8_t(PotionType::Healing));
  play.Hold(SKY, MEAL + 3);
  EXPECT_EQ(play.Carries(ItemId::Potion), 1);
  play.Tick(3);
  stats.SetHealth(10);
  play.Hold(SKY, MEAL + 3);
  EXPECT_EQ(play.Carries(ItemId::Potion), 0);
  EXPECT_GE(stats.Health(), 14);
}

TEST(SurvivalTest, ThrownThingsLieInFrontOfHim) {
  TestPlay play;
  play.Give(ItemId::Torch, 5);
  Hotbar& hotbar = *play.Player().Hotbar();
  hotbar.ThrowOutFromSlot(hotbar.SelectedSlot(), 2);
  EXPECT_EQ(play.Carries(ItemId::Torch), 3);
  ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
  EXPECT_EQ(play.Services().DropManager()->Items()[0]->StackCount(), 2);
  // Asks for 20 where 3 are left: the slot gives what it has, and the hand must then hold nothing,
  // not a stack of 0.
  hotbar.ThrowOutFromSlot(hotbar.SelectedSlot(), 20);
  EXPECT_EQ(play.Carries(ItemId::Torch), 0);
  EXPECT_FALSE(play.Player().ItemInHand());
}

TEST(SurvivalTest, AllThatHeCarriesCanFallAroundHim) {
  TestPlay play;
  for (ItemId id : {ItemId::Torch, ItemId::Cobblestone, ItemId::Bread}) play.Give(id, 7);
  play.Player().ThrowItemsFromInventory();
  EXPECT_EQ(play.Player().Backpack()->OccupiedSlots(), 0);
  EXPECT_FALSE(play.Player().ItemInHand());
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items()) count += item->StackCount();
  EXPECT_EQ(count, 21);
}

// With durability 1 this use is the last. The tool has to leave the hand as well as the backpack,
// or he would go on using it.
TEST(SurvivalTest, ToolsWearOutAndBreak) {
  TestPlay play;
  const ItemPtr pickaxe = play.Give(ItemId::Wooden_Pickaxe);
  pickaxe->SetDurability(1);
  play.Player().UseItemInHand(false, ItemAction::Breaking, BlockData(ItemId::Stone, 0));
  EXPECT_EQ(play.Carries(ItemId::Wooden_Pickaxe), 0);
  EXPECT_FALSE(play.Player().ItemInHand());
}

TEST(SurvivalTest, ArmourChangesPlacesWithTheBackpack) {
  TestPlay play;
  IArmor& armor = *play.Player().PlayerMob()->Armor();
  armor.EquipArmor(play.Give(ItemId::Iron_Chestplate), false, true);
  EXPECT_EQ(play.Carries(ItemId::Iron_Chestplate), 0);
  EXPECT_GT(play.Player().PlayerStats()->Armor(), 0);
  armor.Disarm(armor.Chestplate(), true, false);
  EXPECT_EQ(play.Carries(ItemId::Iron_Chestplate), 1);
  EXPECT_EQ(play.Player().PlayerStats()->Armor(), 0);

  // Counts on the chestplate having come back to index 0 of an otherwise empty backpack. The
  // swords then take up all free slots, so Disarm has no place left for it but the ground.
  armor.EquipArmor(play.Player().Backpack()->GetByIndex(0), false, true);
  while (play.Player().Backpack()->FreeSlots() > 0) play.Give(ItemId::Iron_Sword);
  armor.Disarm(armor.Chestplate(), true, false);
  ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u) << "it falls when his backpack is full";
  EXPECT_EQ(play.Services().DropManager()->Items()[0]->ItemId, ItemId::Iron_Chestplate);
}

// A spare shield in the other hand, or wearing the same piece for the second time, must not end the repairs.
TEST(SurvivalTest, ExperienceMendsWhatHeWearsNow) {
  TestPlay play;
  PlayerMob& body = *play.Player().PlayerMob();
  const auto give = [&](ItemId id) {
    const ItemPtr item = play.Give(id);
    item->ItemProperties.Enchantment.Enchantments = {{1, KitloCore::EnchantmentType::Mending}};
    item->SetDurability(20);
    return item;
  };
  // One point of experience mends two of durability, so 3 points must take 20 to exactly 26. The
  // && has the repair done before durability is read for the second time.
  const auto isMended = [&](ArmorType type) {
    const ItemPtr worn = body.Armor()->GetArmorItemFromType(type);
    const float before = worn->ItemProperties.Durability();
    return body.Effects()->ApplyMending(3) && worn->ItemProperties.Durability() == before + 6;
  };
  body.Armor()->EquipArmor(give(ItemId::Iron_Helmet), false, true);
  EXPECT_TRUE(isMended(ArmorType::Helmet));
  const ItemPtr helmet = body.Armor()->GetArmorItemFromType(ArmorType::Helmet);
  EXPECT_TRUE(body.Effects()->ApplyMending(500));
  EXPECT_EQ(helmet->ItemProperties.Durability(), helmet->ItemProperties.MaxDurability()) << "as new, and not better";
  helmet->SetDurability(20);
  play.Give(ItemId::Stone);  // in his hand, so that the helmet comes to lie in the backpack
  const ItemPtr worn = body.Armor()->GetArmorItemFromType(ArmorType::Helmet);
  body.Armor()->Disarm(ArmorType::Helmet, true, false);
  EXPECT_FALSE(body.Effects()->ApplyMending(3)) << "taken off";
  body.Armor()->EquipArmor(worn, false, true);
  EXPECT_TRUE(isMended(ArmorType::Helmet)) << "worn again";
  // A tenth of a point is less than this hit takes, so the helmet breaks. Its slot must then be
  // empty and nothing of it left to be mended.
  body.Armor()->GetArmorItemFromType(ArmorType::Helmet)->SetDurability(0.1f);
  body.Armor()->Hit(DamageType::Player);
  EXPECT_FALSE(body.Armor()->GetArmorItemFromType(ArmorType::Helmet));
  EXPECT_FALSE(body.Effects()->ApplyMending(3)) << "it has broken";

  body.Effects()->ResetMendingItems();
  body.Armor()->EquipArmor(give(ItemId::Shield), false, true);
  play.Player().TakeItemInHand(give(ItemId::Shield));
  play.Player().TakeItemInHand(nullptr);
  EXPECT_TRUE(isMended(ArmorType::Shield)) << "after he has held another";
}

TEST(SurvivalTest, AnEnchantmentWorksOnlyWhileItsItemIsInHisHand) {
  TestPlay play;
  const IEffectManager& effects = *play.Player().PlayerMob()->Effects();
  play.Give(ItemId::Iron_Sword)->ItemProperties.Enchantment.Enchantments = {
      {1, KitloCore::EnchantmentType::FireAspect}};
  // Read before the loop, whose list gives him a stone and so puts the sword out of his hand. Each
  // round takes the sword up again, so that both start alike.
  const ItemPtr sword = play.Player().ItemInHand();
  for (const ItemPtr& next : {ItemPtr(), play.Give(ItemId::Stone)}) {
    play.Player().TakeItemInHand(sword);
    EXPECT_GT(effects.FireTicks(), 0);
    play.Player().TakeItemInHand(next);
    EXPECT_EQ(effects.FireTicks(), 0) << (next ? "a stone" : "nothing");
  }
}

TEST(SurvivalTest, HeLosesAirUnderWater) {
  TestPlay play;
  const Vector3i pool = TestPlay::START;
  play.Fill(pool - Vector3i(2, 0, 2), pool + Vector3i(2, 4, 2), BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  play.Tick(18);
  IPlayerStats& stats = *play.Player().PlayerStats();
  EXPECT_EQ(stats.Oxygen(), 19);
  // The clock leaps by 5000 while only two ticks pass, and breath must follow the ticks. 18 is
  // allowed because one more point may be due just then.
  play.Services().VantorEvents()->AddTime(5000);
  play.Tick(2);
  EXPECT_GE(stats.Oxygen(), 18) << "a jump of the clock takes none";
  stats.SetOxygen(1);
  play.Tick(80);
  EXPECT_LT(stats.Health(), 20);
  play.Fill(pool - Vector3i(2, 0, 2), pool + Vector3i(2, 4, 2), BlockData());
  play.Tick(16 * 8);
  EXPECT_EQ(stats.Oxygen(), 20);

  stats.SetOxygen(5);
  play.Tick();  // he takes a breath, and is under water again
  play.Fill(pool - Vector3i(2, 0, 2), pool + Vector3i(2, 4, 2), BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  // The single tick in the open has to start the dive afresh, so after only ten ticks under water
  // no point may be gone.
  play.Tick(10);
  EXPECT_GE(stats.Oxygen(), 5);
}

TEST(SurvivalTest, HisFlamesAreSeenFromOutsideOnly) {
  TestPlay play;
  PlayerMob& body = *play.Player().PlayerMob();
  IGameSettings& settings = *play.Services().GameSettings();
  settings.SetCamType(int(CamType::FPC));
  play.Tick(2);
  body.SetFire(400);
  play.Tick(2);
  const Engine::Ref<Engine::ParticleSystem> flames = body.View()->FireParticleSystem;
  ASSERT_TRUE(flames);
  EXPECT_FALSE(flames->IsAlive());
  settings.SetCamType(int(CamType::TPC));
  play.Tick(2);
  EXPECT_TRUE(flames->IsAlive());
  settings.SetCamType(int(CamType::FPC));
  // Sixty ticks let flames already in the air die away. InFire then tells that they are gone
  // because of the view and not because the fire is out.
  play.Tick(60);
  EXPECT_NE(body.InFire(), FireState::None);
  EXPECT_FALSE(flames->IsAlive());
}

// Damage is the height in blocks less 4, with 0 as its least: 4 blocks cost 0, 5 cost 1 and 10
// cost 6. The cow falls beside him and is held to the same rule.
TEST(SurvivalTest, FallsHurtFromFiveBlocksOn) {
  struct Case {
    int Blocks, Damage;
  };
  for (const Case& c : {Case{3, 0}, {4, 0}, {5, 1}, {10, 6}}) {
    SCOPED_TRACE(c.Blocks);
    TestPlay play;
    // The floor lies Blocks - 1 above START and he stands on top of it, so with 5 he falls from
    // START + 5 down to START.
    const Vector3i floor = TestPlay::START + Vector3i(0, c.Blocks - 1, 0);
    play.Set(floor, ItemId::Stone);
    play.Set(floor + Vector3i(4, 0, 0), ItemId::Stone);
    play.Stand(floor + Vector3i::Up);
    auto& cow = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Cow, floor + Vector3i(4, 1, 0)));
    play.Tick(3);
    float lost = 0;  // he heals soon
    const auto hurts =
        play.Player().PlayerStats()->OnReceiveDamage.Subscribe([&](float damage, DamageType) { lost += damage; });
    for (const int x : {0, 4}) play.Set(floor + Vector3i(x, 0, 0), ItemId::Air);
    play.Tick(40);
    EXPECT_EQ(lost, float(c.Damage));
    EXPECT_EQ(cow.MaxHealth() - cow.CurHealth(), float(c.Damage));
  }
}

// A runner takes four steps at once.
TEST(SurvivalTest, NobodyIsHurtWhoRunsDownHisStairs) {
  // Taken as one fall, these thirty steps would cost 26 by the rule of the fall test. Four steps
  // at once are a fall of 4 and cost nothing, as long as each landing starts the count anew.
  constexpr int STEPS = 30;
  TestPlay play;
  // Each step is a solid column one block lower than the last: the first ends at START + 29, so he
  // starts at START + 30, and the last is a single block.
  for (int step = 0; step < STEPS; ++step)
    play.Fill(TestPlay::START + Vector3i(-1, 0, step), TestPlay::START + Vector3i(1, STEPS - 1 - step, step),
              BlockData(ItemId::Stone, 0));
  play.Stand(TestPlay::START + Vector3i(0, STEPS, 0));
  float lost = 0;
  const auto hurts =
      play.Player().PlayerStats()->OnReceiveDamage.Subscribe([&](float damage, DamageType) { lost += damage; });
  IControllable& controls = *play.Player().Controls();
  play.TickUntil([&] {
    controls.EnableRun(true);
    controls.Move({0, 1});
    return play.Player().TrPosition().y < TestPlay::START.y + 0.1f;
  });
  play.Tick(2);
  EXPECT_EQ(lost, 0);
}

TEST(SurvivalTest, HitsHurtAndPush) {
  TestPlay play;
  IPlayerStats& stats = *play.Player().PlayerStats();
  const Engine::Vec3 before = play.Player().TrPosition();
  play.Player().PlayerMob()->ProduceImpact(6, {1, 0, 0}, nullptr, DamageType::Zombie, nullptr);
  EXPECT_EQ(stats.Health(), 14);
  play.Tick(8);
  EXPECT_GT(play.Player().TrPosition().x, before.x + 0.2f);
  // Read again, since he may have healed in the ticks before. No tick passes until the next
  // comparison.
  const float left = stats.Health();
  for (float value : {-5.0f, float(NAN), float(INFINITY)})
    play.Player().PlayerMob()->ProduceImpact(value, {NAN, 0, 0}, nullptr, DamageType::Zombie, nullptr);
  EXPECT_EQ(stats.Health(), left);
  // A NaN that got into his speed would spread to his position and stay there; the ticks give it
  // time to show.
  play.Tick(8);
  EXPECT_TRUE(std::isfinite(play.Player().TrPosition().x));
}

TEST(SurvivalTest, HitsWithoutHarmWearNoArmour) {
  TestPlay play;
  IArmor& armor = *play.Player().PlayerMob()->Armor();
  armor.EquipArmor(play.Give(ItemId::Leather_Boots), false, true);
  const float whole = armor.Boots()->ItemProperties.Durability();
  const auto hit = [&](float damage) {
    play.Player().PlayerMob()->ProduceImpact(damage, {1, 0, 0}, nullptr, DamageType::Slime, nullptr);
    return armor.Boots()->ItemProperties.Durability();
  };
  EXPECT_EQ(hit(0), whole);
  EXPECT_EQ(hit(2), whole - 1);
}

// The limit lies between 5 and 6. Hunger changes while the keys stay down, so it has to be asked
// on the way and not only when a run begins.
TEST(SurvivalTest, WhoGetsHungryOnTheWayStopsRunning) {
  TestPlay play;
  const auto runs = [&] {  // with the key held
    for (int i = 0; i < 3; ++i) {
      play.Player().Controls()->EnableRun(true);
      play.Player().Controls()->Move({0, 1});
      play.Tick();
    }
    return play.Player().PlayerMob()->IsRunning();
  };
  play.Player().PlayerStats()->SetHunger(6);
  EXPECT_TRUE(runs());
  play.Player().PlayerStats()->SetHunger(5);
  EXPECT_FALSE(runs());
  play.Player().PlayerStats()->SetHunger(6);
  EXPECT_TRUE(runs()) << "he has eaten";
}

// Level 0 wears plain boots. Each level after it must gain more than half a block on the one
// before in the same 40 ticks.
TEST(SurvivalTest, EachLevelOfDepthStriderMakesHimFasterInWater) {
  TestPlay play;
  play.Fill({6, TestPlay::GROUND - 2, 6}, {10, TestPlay::GROUND, 30}, BlockData(ItemId::Flowing_Water, 0));
  PlayerMob& body = *play.Player().PlayerMob();
  float slower = 0;
  for (int level = 0; level <= 3; ++level) {
    const ItemPtr boots = play.Give(ItemId::Iron_Boots);
    if (level > 0) boots->ItemProperties.Enchantment.Enchantments = {{level, KitloCore::EnchantmentType::DepthStrider}};
    body.Armor()->EquipArmor(boots, false, true);
    play.Stand(TestPlay::START - Vector3i(0, 1, 0));
    const float from = body.Position().z;
    for (int i = 0; i < 40; ++i) {
      play.Player().Controls()->Move({0, 1});
      play.Tick();
    }
    const float way = body.Position().z - from;
    EXPECT_GT(way, slower + 0.5f) << level;
    slower = way;
  }
}

// Whoever walks along his fields and over lakes with boots that freeze water finds his plants alive.
TEST(SurvivalTest, FieldsKeepTheirWaterFromBootsThatFreezeLakes) {
  constexpr int TOP = TestPlay::GROUND, NEAR = 10, FAR = 21;  // the field reaches from one to the other
  const BlockData water(ItemId::Flowing_Water, 0), field(ItemId::Farmland, 7);
  // One layout of water. The field is laid first and Water then replaces parts of it, so the two
  // must keep this order.
  struct Case {
    const char* Name;
    std::function<void(TestPlay&)> Water;
    bool HasField = true;
  };
  const Case cases[] = {{"a channel",
                         [&](TestPlay& play) {
                           play.Fill({5, TOP, NEAR}, {5, TOP, FAR}, water);
                         }},
                        {"behind a path",
                         [&](TestPlay& play) {
                           play.Fill({4, TOP, NEAR}, {6, TOP, FAR}, BlockData(ItemId::Stone, 0));
                           play.Fill({5, TOP, NEAR}, {5, TOP, FAR}, water);
                         }},
                        {"a stream that springs beside the way",
                         [&](TestPlay& play) {
                           // Clears a trench, sets a single spring at its near end and lets the
                           // water run along it. Stone from z 14 on leaves only the rows beside
                           // the trench as field.
                           play.Fill({5, TOP, 6}, {5, TOP, 13}, BlockData());
                           play.Fill({1, TOP, 14}, {8, TOP, FAR}, BlockData(ItemId::Stone, 0));
                           play.Set({5, TOP, 6}, water);
                           play.Tick(120);
                         }},
                        {"a lake",
                         [&](TestPlay& play) {
                           play.Fill({1, TOP, NEAR}, {8, TOP, FAR}, water);
                         },
                         false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    if (c.HasField) play.Fill({1, TOP, NEAR}, {8, TOP, FAR}, field);
    c.Water(play);
    const ItemPtr boots = play.Give(ItemId::Iron_Boots);
    boots->ItemProperties.Enchantment.Enchantments = {{2, KitloCore::EnchantmentType::FrostWalker}};
    play.Player().PlayerMob()->Armor()->EquipArmor(boots, false, true);
    // He passes at x 9, beside the field. Starting at z 4 takes him past the spring at z 6, four
    // blocks away and within reach of the boots.
    for (int z = 4; z <= FAR; ++z) {
      play.Stand({9, TOP + 1, z});
      play.Tick(2);
    }
    play.Tick(200);  // a stream without its spring runs dry
    int fields = 0, dry = 0, ice = 0;
    for (int x = 1; x <= 8; ++x)
      for (int z = NEAR; z <= FAR; ++z) {
        ice += play.Id({x, TOP, z}) == ItemId::Ice;
        if (play.Id({x, TOP, z}) != ItemId::Farmland) continue;
        ++fields;
        // An empty answer counts as watered; only a clear no makes the field dry.
        dry += !FarmlandUpdating::CheckFarmHydration(play.Services(), DimensionType::Upper, {x, TOP, z}).value_or(true);
      }
    // Without fields to look at, a count of no dry ones would mean nothing. The channel leaves 84
    // of 96, the path 60 and the stream 28.
    EXPECT_EQ(fields > 20, c.HasField);
    EXPECT_EQ(dry, 0);
    // From x 9 the boots reach four blocks, down to x 5, over twelve rows: 48 blocks of ice on the
    // lake, and none where a field needs the water.
    EXPECT_EQ(ice, c.HasField ? 0 : 4 * (FAR - NEAR + 1)) << "as far as the boots reach";
  }
}

// Eight ticks are enough for a push to show, as HitsHurtAndPush has it. Here the boots take the
// Magma damage away and the push must go with it, so the positions are compared exactly.
TEST(SurvivalTest, HeatThatHisBootsKeepOffDoesNotPush) {
  TestPlay play;
  const ItemPtr boots = play.Give(ItemId::Iron_Boots);
  boots->ItemProperties.Enchantment.Enchantments = {{1, KitloCore::EnchantmentType::FrostWalker}};
  play.Player().PlayerMob()->Armor()->EquipArmor(boots, false, true);
  const Engine::Vec3 before = play.Player().TrPosition();
  play.Player().PlayerMob()->ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Magma, nullptr);
  play.Tick(8);
  EXPECT_EQ(play.Player().TrPosition(), before);
}

// The tint is there before a tick has passed, with green at 0, and twelve ticks later it is gone.
TEST(SurvivalTest, AHitReddensHimForAMoment) {
  TestPlay play;
  PlayerMob& body = *play.Player().PlayerMob();
  body.ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Zombie, nullptr);
  EXPECT_EQ(body.View()->AdditionalColor().G, 0);
  play.Tick(12);
  EXPECT_EQ(body.View()->AdditionalColor().G, 1);
}

// At yaw 0 he looks along +z, and sneaking raises the shield. A hit that pushes along -z therefore
// comes from the front, where the shield is.
TEST(SurvivalTest, ARaisedShieldFendsOff) {
  TestPlay play;
  const IPlayerStats& stats = *play.Player().PlayerStats();
  const ItemPtr shield = play.Give(ItemId::Shield);
  play.Stand(TestPlay::START, 0);
  play.Player().EnableSneaking(true);
  play.Tick(2);
  const auto hit = [&](float z, float damage = 4) {
    play.Player().PlayerMob()->ProduceImpact(damage, {0, 0, z}, nullptr, DamageType::Zombie, nullptr);
  };
  hit(-1);
  EXPECT_EQ(stats.Health(), 20);
  // With one point left the shield still stops this hit in full and breaks by it. The next hit,
  // without a tick between, costs the whole 4.
  shield->SetDurability(1);
  hit(-1);
  EXPECT_EQ(stats.Health(), 20);
  EXPECT_EQ(play.Carries(ItemId::Shield), 0) << "worn out";
  hit(-1);
  EXPECT_EQ(stats.Health(), 16);

  play.Give(ItemId::Shield);  // which he raises at once
  play.Tick(2);
  hit(-1, 1e30f);
  EXPECT_EQ(stats.Health(), 16);
  EXPECT_EQ(play.Carries(ItemId::Shield), 0) << "no hit is too hard to wear it out";

  IArmor& armor = *play.Player().PlayerMob()->Armor();
  // One shield is worn and the other is in his hand. The huge hit breaks the worn one, and the hit
  // after it must meet the other at once.
  armor.EquipArmor(play.Give(ItemId::Shield), false, true);
  play.Give(ItemId::Shield);
  play.Tick(12);
  hit(-1, 1e30f);
  EXPECT_FALSE(armor.GetArmorItemFromType(ArmorType::Shield));
  const float health = stats.Health();
  hit(-1);
  EXPECT_EQ(stats.Health(), health) << "the one in his hand takes over";
}

TEST(SurvivalTest, TheNightPassesInBed) {
  TestPlay play;
  const Vector3i bed = TestPlay::START + Vector3i(0, 0, 2);
  IVantorEvents& clock = *play.Services().VantorEvents();
  // Brings the clock to 14000 within its day of 24000. At 30000, which is 6000 into a day, it adds
  // 8000 and gets 38000, again 14000 into its day.
  clock.AddTime(14000 - clock.Time() % 24000);
  play.Give(ItemId::Bed);
  play.Tap(bed - Vector3i(0, 1, 0));
  ASSERT_EQ(play.Id(bed), ItemId::Bed);
  play.Aim({bed.x, bed.y, bed.z});
  const Engine::PixelSize size = Engine::Screen::Size();
  play.Player().UseBlock({float(size.Width) / 2, float(size.Height) / 2});  // the game's clock stands still from now on
  ASSERT_TRUE(play.Player().InBed());
  const FPHandController& hand = play.Player().HandsController()->FpHand();
  EXPECT_FALSE(hand.IsEnable());
  // Nothing here wakes him, so the game has to. A clock less than 20 past a multiple of 24000
  // shows that the night was passed to its end and no further.
  play.TickUntil([&] { return !play.Player().InBed(); });
  EXPECT_TRUE(hand.IsEnable());
  EXPECT_LT(clock.Time() % 24000, 20);
  EXPECT_EQ(play.Player().PlayerData().RespawnPosition.y, bed.y + 1);
  const Engine::Vec3 place = play.Player().TrPosition();
  play.Tick(20);
  EXPECT_LT(std::abs(play.Player().TrPosition().x - place.x), 1.5f);
}

}  // namespace
}  // namespace Qel::Quarvo
