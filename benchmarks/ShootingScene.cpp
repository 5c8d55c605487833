/*
 * Shoots projectiles at several frame rates and compares where they end, which shows whether a
 * flight depends on the length of a frame. RunShooting plays the same flat world once for each
 * rate, and once more for pictures if the output is seen. In each, ShootAll fires the kinds in
 * turn at a wall, a pool, a row of cows and away from them all, and writes the ends as text into a
 * Volley. The first Volley is the measure: a text that differs from it is printed and turns the
 * exit code to 1.
 */
#include "benchmarks/ShootingScene.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <string>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "entities/Entity.h"
#include "entities/EntityRef.h"
#include "entities/drops/DropableItem.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/hands/HandsController.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;
using Engine::Vec3;

constexpr int SHOT_GROUND = 6;  // above the grass of flat land
// The position in this list is also the first index into Volley::Ends.
constexpr ItemId SHOTS_OF[] = {ItemId::Arrow,       ItemId::Trident,       ItemId::Snowball,          ItemId::Egg,
                               ItemId::Ender_Pearl, ItemId::Splash_Potion, ItemId::PumpkinProjectile, ItemId::Bobber};
constexpr int HERD = 5, APART_COWS = 4, FAN = 4 * HERD;  // cows, blocks, and shots at and between them
constexpr Vector3i STAND_OF_ALL{24, SHOT_GROUND, 0};     // where all shots begin
// The shots fly along z in lanes that share no x: the wall covers 18 to 22, the pool 26 to 30, and
// the cows stand from 36 to 52. The pool lies one lower, level with the grass.
constexpr Vector3i TARGET_WALL{20, SHOT_GROUND, 12}, TARGET_POOL{28, SHOT_GROUND - 1, 8},
    TARGET_COWS{44, SHOT_GROUND, 8};

// Serves as the second index into Volley::Ends, so the order has to match the names in AIMS.
enum class Aim { Wall, Water, Creatures, Beyond };

// The handler behind Landing refers to its Shot, so a Shot must not move once it is fired. That is
// why the vectors of shots get their full size at the start and never grow.
struct Shot {
  std::shared_ptr<BaseProjectile> Flying;
  Engine::Subscription Landing;
  bool HasLanded = false;
  Vector3i Block;
  int Cow = -1;
};

struct Volley {
  // What became of the shots, for each kind and aim.
  std::array<std::array<std::string, 4>, std::size(SHOTS_OF)> Ends;
  int Chicks = 0;
};

void BuildRange() {
  Site site;
  site.Fill(TARGET_WALL - Vector3i(2, 0, 0), TARGET_WALL + Vector3i(2, 4, 0), ItemId::Stone);
  site.Fill(TARGET_POOL - Vector3i(2, 0, 4), TARGET_POOL + Vector3i(2, 0, 4), ItemId::Flowing_Water);
  site.Done();
}

void Shoot(Shot& shot, ItemId kind, Vec3 from, float yaw, float pitch, const std::vector<EntityRef<>>& cows) {
  const ItemPtr item = ItemSet::GetItemClone(kind, kind == ItemId::Splash_Potion ? 7 : 0, 1);
  // Yaw 0 flies towards positive z and 180 towards negative z. The direction itself stays level;
  // the pitch is passed on only among the angles.
  const float turn = yaw * std::numbers::pi_v<float> / 180;
  shot.Flying = ProjectileHelper::GetProjectile(*item, DimensionType::Upper, from, Locator());
  shot.Landing = shot.Flying->OnFlyFinish.Subscribe(
      std::function<void(bool, Entity*, Vector3i)>([&shot, &cows](bool, Entity* entity, Vector3i block) {
        shot.HasLanded = true;
        shot.Block = block;
        // Turns a place into the number of the nearest cow. They stand at x = 36, 40, 44, 48 and
        // 52, so a hit at 40 gives (40 - 44 + 10) / 4 = 1. The clamp counts what has strayed past
        // the row as the outer cow.
        if (entity && !cows.empty())  // a cow, or a chick that has just hatched beside it
          shot.Cow =
              std::clamp((entity->VoxelPosition().x - TARGET_COWS.x + HERD * APART_COWS / 2) / APART_COWS, 0, HERD - 1);
      }));
  const bool isBobber = kind == ItemId::Bobber;
  shot.Flying->Shoot(isBobber ? 30 : 45, {pitch, yaw, 0}, {std::sin(turn), 0, std::cos(turn)}, isBobber, nullptr,
                     nullptr, false, !isBobber, 0, !isBobber);
}

// A hit creature comes first, then a projectile that still exists, then one that is disposed of.
// Coordinates are rounded to whole blocks, so that tiny differences between the rates seldom count
// as another end.
std::string EndOf(const Shot& shot) {
  const std::string place = shot.Block.ToString();
  if (shot.Cow >= 0) return std::to_string(shot.Cow);
  if (!shot.Flying->IsDisposed()) {
    const Vec3 at = shot.Flying->ItemPosition;
    char text[64];
    std::snprintf(text, sizeof(text), "%s at %.0f %.0f", shot.HasLanded ? "stays" : "flies", double(at.y),
                  double(at.z));
    return text;
  }
  return shot.HasLanded ? "bursts at " + place : "gone";
}

Routine TakePicture(ClientPlayerController& player, Vec3 eyes, float yaw, float pitch, std::string file) {
  player.CarryEyesTo(eyes);
  player.PutLook(yaw, pitch);
  // The new look has to be drawn before the screen is captured.
  co_await Engine::NextFrame();
  Engine::Files::Write(file, Engine::Screen::Capture().EncodePng());
  std::printf("%s\n", file.c_str());
}

Routine ShootAll(ClientPlayerController& player, Volley& volley, bool hasPictures) {
  const IServiceLocator& game = Locator();
  IEntityLifeCycleSystem& life = *game.EntityLifeCycleSystem();
  // Switched off before the land is emptied, or new creatures could still come and stand in the
  // way of the shots.
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  BuildRange();
  UIManager::Instance().SetHudVisible(false);
  player.HandsController()->SetIsShown(false);
  co_await Engine::Seconds(1);
  for (size_t kind = 0; kind < std::size(SHOTS_OF); ++kind) {
    std::vector<EntityRef<>> cows;
    for (int i = 0; i < HERD; ++i)
      cows.emplace_back(Come(EntityId::Cow, TARGET_COWS + Vector3i((i - HERD / 2) * APART_COWS, 0, 0)));
    std::vector<Shot> shots(3 + FAN);
    const Vec3 stand = ToV3(STAND_OF_ALL) + Vec3(0, 1, 0);
    Shoot(shots[0], SHOTS_OF[kind], Vec3(TARGET_WALL.x, stand.y, 0), 0, 0, cows);
    Shoot(shots[1], SHOTS_OF[kind], Vec3(TARGET_POOL.x, stand.y, 0), 0, 12, cows);
    // Turned away from the targets, 12 blocks higher, and at 340 degrees, which is the same as
    // -20.
    Shoot(shots[2], SHOTS_OF[kind], Vec3(stand.x, stand.y + 12, 0), 180, 340, cows);
    for (int i = 0; i < FAN; ++i) {
      constexpr float ASIDE[] = {-0.3f, 0, 0.3f, APART_COWS / 2.0f};  // from the middle of a cow; the last between two
      // Four shots for each cow. i = 0 gives -8.3, just beside the middle of the first cow; i = 7
      // gives -4 + 2 = -2, so x = 42, halfway between the cows at 40 and 44.
      const float aside = float(i / 4 - HERD / 2) * APART_COWS + ASIDE[i % 4];
      Shoot(shots[size_t(3 + i)], SHOTS_OF[kind], Vec3(TARGET_COWS.x + aside, SHOT_GROUND + 0.6f, 2), 0, 0, cows);
    }
    if (hasPictures) {
      const std::string name = "shooting-" + ToString(SHOTS_OF[kind]);
      // Short enough to catch the shots in the air.
      co_await Engine::Seconds(0.1f);
      co_await TakePicture(player, Vec3(TARGET_WALL.x + 2, SHOT_GROUND + 2, 2.5f), 320, 15, name + "-flies.png");
      co_await Engine::Seconds(1.5f);
      co_await TakePicture(player, Vec3(TARGET_WALL.x + 2, SHOT_GROUND + 1.5f, 9), 320, 10, name + "-wall.png");
      co_await TakePicture(player, Vec3(TARGET_POOL.x, SHOT_GROUND + 2, TARGET_POOL.z - 6), 0, 30, name + "-pool.png");
    }
    co_await Engine::Seconds(8);
    // The game may have been left during the wait. The kinds that are still to come then keep
    // empty texts.
    if (!game.GameInjected()) co_return;
    auto& ends = volley.Ends[kind];
    // Shots 0 and 1 match the first two aims. Shot 2 goes to Beyond, since index 2 is that of the
    // creatures, which the fan fills below.
    for (int aim = 0; aim < 3; ++aim) ends[size_t(aim == 2 ? Aim::Beyond : Aim(aim))] = EndOf(shots[size_t(aim)]);
    // One character for each shot of the fan, in order of x. If all aimed shots hit and those
    // between miss, it reads 000-111-222-333-444-. More than ten cows would break this, as numbers
    // would take two digits.
    for (int i = 0; i < FAN; ++i)
      ends[size_t(Aim::Creatures)] += shots[size_t(3 + i)].Cow < 0 ? "-" : std::to_string(shots[size_t(3 + i)].Cow);
    // What still flies or lies about would otherwise meet the shots of the next kind.
    for (Shot& shot : shots) shot.Flying->Dispose();
    game.DropManager()->RemoveAllItems();
    life.DisposeAllEntities();
    co_await Engine::NextFrame();
  }
  constexpr int EGGS = 200;
  // Stays empty, so no egg is counted for a cow. The handlers keep a reference to it, so it has to
  // outlive the eggs.
  const std::vector<EntityRef<>> nobody;
  std::vector<Shot> eggs(EGGS);
  for (int i = 0; i < EGGS; ++i)
    Shoot(eggs[size_t(i)], ItemId::Egg, Vec3(STAND_OF_ALL.x + i % 20, SHOT_GROUND + 2, i / 20), 0, 80, nobody);
  co_await Engine::Seconds(2);
  volley.Chicks = int(std::ranges::count(life.GetEntities(), EntityId::Chicken, &Entity::Id));
}

}  // namespace

int RunShooting(const CommandLine& line) {
  constexpr float RATES[] = {60, 20, 144};
  constexpr const char* AIMS[] = {"wall", "water", "cows", "beyond the land"};
  std::vector<Volley> volleys;
  const bool isSeen = line.Application.Picture != Engine::ApplicationOptions::Output::None;
  // The round after the last rate, i = 3, exists only if there is a picture to see. It repeats the
  // first rate, so drawing is the one thing that should set it apart.
  for (size_t i = 0; i < std::size(RATES) + size_t(isSeen); ++i) {
    const bool hasPictures = i == std::size(RATES);
    Volley volley;
    CommandLine scene = line;
    if (!hasPictures) scene.Application.Picture = Engine::ApplicationOptions::Output::None;
    // The time that one frame stands for: 0.05 s at a rate of 20.
    scene.Application.VirtualStep = 1 / RATES[hasPictures ? 0 : i];
    scene.World.IsFlat = scene.UntilBuilt = scene.FreeCamera = true;
    scene.World.Start = WorldChoice::Pose{{8, SHOT_GROUND + 1.62f, -8}};
    scene.RenderDistance = 9;
    const int failure = PlayWorld(
        scene, [&](ClientPlayerController& player, FrameTimes&) { return ShootAll(player, volley, hasPictures); });
    if (failure != 0) return failure;
    volleys.push_back(std::move(volley));
  }
  bool agrees = true;
  for (size_t kind = 0; kind < std::size(SHOTS_OF); ++kind) {
    std::printf("%s\n", ToString(SHOTS_OF[kind]).c_str());
    for (size_t aim = 0; aim < std::size(AIMS); ++aim) {
      const std::string& usual = volleys[0].Ends[kind][aim];
      std::printf("  %-16s %s", AIMS[aim], usual.c_str());
      for (size_t i = 1; i < volleys.size(); ++i)
        if (const std::string& end = volleys[i].Ends[kind][aim]; end != usual) {
          // The round with pictures has no entry of its own in RATES, so it is called "drawn"
          // instead of reading past the end.
          std::printf("   %s: %s!", i < std::size(RATES) ? std::to_string(int(RATES[i])).c_str() : "drawn",
                      end.c_str());
          agrees = false;
        }
      std::printf("\n");
    }
  }
  // Taken from the first round and only printed; the number of chicks has no part in the
  // comparison.
  std::printf("200 eggs: %d chicks\n", volleys[0].Chicks);
  return agrees ? 0 : 1;
}

}  // namespace Qel::Quarvo
