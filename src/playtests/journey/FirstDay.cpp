// A newcomer's first day, which tells how dangerous the land is: on "Easy", with bare hands, and knowing nothing but
// what he sees. He walks about until night, strikes back at whoever hurts him, and runs when he is weak. His death is
// no fault, but foes that come in sunlight are. The log names all of it.
#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <set>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "helpers/values/LightTests.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTest.h"
#include "playtests/journey/Places.h"
#include "playtests/journey/Survivor.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Key;
using Engine::Vec2;
using Engine::Vec3;

// Walk sets the day up and then calls Live over and over, and each call does one short deed. The
// subscribed callbacks do no deeds themselves: they write notes and fill _hurtAt, _isStruck and
// _inSunlight, which Live and the end of Walk read.
class FirstDay final : public PlayTest {
 public:
  void Walk() {
    constexpr int SURVIVAL = 1;
    EnterNewWorld(SURVIVAL, PlaySession::Current().Wishes().Seed);
    Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Easy);
    // The low 32 bits of the world's seed start the random numbers too, so a repeated run draws
    // the same sequence for his turns.
    _random.seed(uint32_t(PlaySession::Current().Wishes().Seed));
    // Whoever is there before the subscription counts as known, so that Meet does not take him for
    // a newcomer.
    for (const Entity* entity : Creatures().GetEntities()) _known.insert(entity->Guid());
    const Engine::Subscription newcomers = Creatures().EntityInited.Subscribe([this](Entity& one) { Meet(one); });
    const Engine::Subscription hurts =
        Stats().OnReceiveDamage.Subscribe([this](float damage, KitloCore::DamageType type) {
          _player.Note("is hurt by " + std::to_string(damage) + ", " + ToString(type));
          _hurtAt = Engine::Time::Now();
          using enum KitloCore::DamageType;
          // Harm from the listed types has no attacker to hit back at. Each new hurt overwrites
          // the one before: a fall one second after a blow clears _isStruck, and Live goes back to
          // walking.
          _isStruck = std::ranges::count(std::array{Hunger, Drowning, Cactus, Falling, Fire, Suffocation}, type) == 0;
        });
    TurnTo(0);
    while (!Stats().IsDead() && !Services().DayNightTime()->IsNight()) {
      const Panel* screen = UIManager::Instance().ActivePanel();
      if (screen && screen->Type() != PanelType::PlayerHUDPanel && screen->Type() != PanelType::DeathPanel) {
        Rest();  // keys held while a screen closes count only when pressed again
        _player.CloseScreens();
      }
      Live();
    }
    // Go leaves its keys down between calls, so they must be let go once the loop has ended.
    Rest();
    const int64_t minute = Services().DayNightTime()->Now() / TICKS_A_MINUTE;
    _player.Note(!Stats().IsDead() ? "has lived through the day, with health " + std::to_string(Stats().Health())
                                   : "has died by " + ToString(Stats().LastHitType()) + " in minute " +
                                         std::to_string(minute) + " of the day");
    const auto isAnimal = [](const Entity* one) { return SpawnManagerExtentions::IsAnimal(one->Id()); };
    _player.Note("has had " + std::to_string(std::ranges::count_if(Creatures().GetEntities(), isAnimal)) +
                 " animals around him at the end");
    Assert::IsTrue(_inSunlight.empty(), "Foes have come in sunlight: " + _inSunlight);
  }

 private:
  static constexpr int TICKS_A_MINUTE = 1200, BESIDE = 8;
  static constexpr float WEAK = 8, REACH = 2.8f;
  // A blow at second 100 is answered after 100.3 and before 104, while fear lasts 8 seconds from
  // the latest call of RunFrom.
  static constexpr double REACTION = 0.3, FEAR = 8, ANGER = 4;  // s

  IPlayerStats& Stats() const { return *_player.Body().PlayerStats(); }
  static IEntityLifeCycleSystem& Creatures() { return *Services().EntityLifeCycleSystem(); }
  static Vec3 Middle(const Entity& one) {
    const Engine::Bounds box = one.RealBoundBox();
    return (box.Min + box.Max) * 0.5f;
  }
  static float Distance(const Entity& one, Vec3 place) { return glm::length(one.Position() - place); }

  // Looks at who comes by himself. Those that come back with their land are known.
  void Meet(const Entity& one) {
    // The insertion is part of the test: it fails for a Guid that is in the set already, so each
    // creature is looked at once. What is not a living creature drops out before it is inserted.
    if (!dynamic_cast<const LivingCreature*>(&one) || !_known.insert(one.Guid()).second) return;
    if (one.TerrainSpawnType == KitloCore::TerrainSpawnType::None) return;  // no natural spawn: something put it there
    const Vector3i place = one.VoxelPosition();
    const Chunk* chunk = Services().World()->GetChunk(place);
    if (!chunk) return;
    // The chunk is asked for a place counted from its own corner, hence the subtraction.
    const LightData light = chunk->GetLightData(place - chunk->WorldPos().Pos);
    const DayNightTimeManager& sky = *Services().DayNightTime();
    const int level = SkyLightNow(light, sky.SkyLightLevelNormalized());
    const std::string who = ToString(one.Id()) + " at " + Text(place) + " in light " + std::to_string(level) + ", " +
                            std::to_string(int(Distance(one, _player.Body().TrPosition()))) + " blocks away";
    const bool isFoe = SpawnManagerExtentions::IsHostileMob(one.Id());
    if (isFoe || SpawnManagerExtentions::IsAggressiveAnimal(one.Id())) _player.Note("is joined by " + who);
    // Light 8 and above counts as sunlight while it is not night, and mummies are exempt. The foe
    // is only written down here, and Walk asserts after the day is over, so that one foe does not
    // cut the log short.
    if (isFoe && one.Id() != EntityId::Mummy && level > DARK && !sky.IsNight()) _inSunlight += "\n" + who;
  }

  // --- Eyes

  Vec2 Look() const {  // degrees to the right and down
    const Vec3 angles = Engine::ToEuler(_player.Body().Camera()->MainCamera()->Pose().Rotation());
    // The pitch is folded into -180 to 180, so 350 becomes -10, a little upwards. The yaw is left
    // as it comes, and callers fold their differences.
    return {angles.y, std::remainder(angles.x, 360.0f)};
  }
  // Only the angle to the side is compared with the view, not the height. After that the line from
  // his eyes to the middle of the creature must be free.
  bool Sees(const Entity& one) const {
    constexpr float HALF_A_VIEW = 50;  // degrees
    const Vec3 eyes = _player.Body().Eyes(), way = Middle(one) - eyes;
    const float side = std::atan2(way.x, way.z) * Engine::RADIANS_TO_DEGREES - Look().x;
    // Folding makes the seam at 180 degrees harmless: a creature at -170 seen from a look of 170
    // gives -340, which becomes 20.
    if (std::abs(std::remainder(side, 360.0f)) > HALF_A_VIEW) return false;
    // Each step is a fiftieth of the way, which is 0.16 of a block for a foe 8 blocks off.
    for (float at = 0; at < 1; at += 0.02f)
      if (!IsFree(RoundToV3i(eyes + way * at))) return false;
    return true;
  }
  // The game does not tell who struck, so the nearest foe within reach is taken for the attacker.
  // The reach shrinks with each find, so that a later one must be nearer. Returns null when nobody
  // is there.
  Entity* FindAttacker(float reach) const {
    Entity* nearest = nullptr;
    for (Entity* one : Creatures().GetEntities())
      if ((SpawnManagerExtentions::IsHostileMob(one->Id()) || SpawnManagerExtentions::IsAggressiveAnimal(one->Id())) &&
          Distance(*one, _player.Body().TrPosition()) < reach) {
        reach = Distance(*one, _player.Body().TrPosition());
        nearest = one;
      }
    return nearest;
  }

  // --- Deeds, of a tenth of a second each

  void Live() {
    // The order decides: first the answer to a fresh blow, then fear, then the stroll. A healthy
    // man who finds no attacker near falls through to the later choices.
    const double now = Engine::Time::Now();
    if (_isStruck && now - _hurtAt > REACTION && now - _hurtAt < ANGER) {
      Entity* attacker = FindAttacker(BESIDE);
      if (Stats().Health() < WEAK) return RunFrom(attacker);
      if (attacker) return Sees(*attacker) ? Strike(*attacker) : LookAround();
    }
    if (now < _afraidUntil) return Go(true);
    if (now > _turnAt) {
      // He changes his way by up to 70 degrees to either side, every 8 to 20 seconds.
      _turnAt = now + std::uniform_real_distribution(8.0, 20.0)(_random);
      _way += std::uniform_real_distribution(-70.0f, 70.0f)(_random);
    }
    Go(false);
  }

  // His view is 100 degrees wide, so quarter turns leave no gap, and four of them show him the
  // whole circle. Live calls this again while the attacker stays out of sight.
  void LookAround() {
    Rest();
    TurnTo(Look().x + 90);
    _player.Wait(0.2);
  }

  void Strike(Entity& attacker) {
    // LookAt may take frames in which the foe vanishes, so from then on he is reached through the
    // reference that can tell, not through the parameter.
    const EntityRef<Entity> foe(&attacker);
    _player.LookAt(Middle(attacker));
    if (!foe) return;
    const bool isNear = Distance(*foe.Get(), _player.Body().TrPosition()) < REACH;
    // Out of reach he keeps walking towards the foe. The key stays down after the call, until a
    // later deed changes it.
    _hands.SetKey(Key::W, !isNear);
    if (isNear) {
      _hands.SetDigging(true);
      _player.Wait(0.06);
      _hands.SetDigging(false);
    }
    _player.Wait(0.3);
  }

  void RunFrom(const Entity* attacker) {
    const double now = Engine::Time::Now();
    // The way is chosen when fear begins and then kept. Choosing it on each call would undo the
    // detours that Go makes round obstacles.
    if (now >= _afraidUntil) {
      const Vec3 away = attacker ? _player.Body().TrPosition() - attacker->Position() : Vec3(0, 0, 1);
      // Yaw 0 looks along z and 90 along x: a foe three blocks off on the side of lower x gives
      // (3, 0, 0), so he runs at 90 degrees.
      _way = std::atan2(away.x, away.z) * Engine::RADIANS_TO_DEGREES;
    }
    _afraidUntil = now + FEAR;
    Go(true);
  }

  void Rest() {
    _hands.SetKey(Key::W, false);
    _hands.SetKey(Key::LeftCtrl, false);
    _hands.SetKey(Key::Space, false);
  }

  // Walks on, round what he cannot climb and away from cliffs.
  void Go(bool runs) {
    const Vec3 before = _player.Body().TrPosition();
    // From 0 he tries 45, 90, 225, 270, 135 and 180 degrees. After eight turns the loop gives up
    // looking and he walks on.
    for (int i = 0; i < 8 && !IsSafeAhead(); ++i) _way += i % 2 ? 45.0f : float(45 * (i + 1));
    TurnTo(_way);
    _hands.SetKey(Key::LeftCtrl, runs);
    _hands.SetKey(Key::W, true);
    _hands.SetKey(Key::Space, _player.Body().PlayerMob()->InLiquid() || _stuck > 4);
    _player.Wait(0.1);
    const Vec3 moved = _player.Body().TrPosition() - before;
    // Height is left out, so jumping on the spot counts as being stuck. After five such rounds he
    // jumps, and after eleven he turns by at least 60 degrees.
    _stuck = std::hypot(moved.x, moved.z) < 0.05f ? _stuck + 1 : 0;
    if (_stuck > 10) {
      _way += std::uniform_real_distribution(60.0f, 300.0f)(_random);
      _stuck = 0;
    }
  }

  bool IsSafeAhead() const {
    constexpr int DEEPEST = 3;
    const float yaw = _way * Engine::DEGREES_TO_RADIANS;
    for (const float ahead : {1.0f, 2.0f}) {
      Vector3i cell = RoundToV3i(PlayTests::Middle(_player.Feet()) + Vec3(std::sin(yaw), 0, std::cos(yaw)) * ahead);
      // A wall is no cliff. He may walk against it, and the count in _stuck gets him over it or
      // away.
      if (!IsFree(cell)) continue;
      int depth = 0;
      while (depth <= DEEPEST && IsFree(cell - UP) && !IsWet(cell - UP)) --cell.y, ++depth;
      // A drop of three blocks passes and one of four does not. Water ends the count, so he may
      // fall into it from up to three blocks.
      if (depth > DEEPEST || BlockAt(cell - UP).ItemId() == ItemId::Flowing_Lava) return false;
    }
    return true;
  }

  // Turns in several goes, as one is cut to 400 pixels or 50 degrees: half a circle takes 50, 50,
  // 50 and 30. The pitch is brought near level as well. After ten goes he makes do with what he
  // has.
  void TurnTo(float yaw) {
    constexpr float DEGREES_A_PIXEL = 0.125f, EXACT = 2, FARTHEST = 400;
    for (int i = 0; i < 10; ++i) {
      // Look counts downwards and Turn upwards, so the pitch goes in without a change of sign.
      const Vec2 error(std::remainder(yaw - Look().x, 360.0f), Look().y);
      if (std::abs(error.x) < EXACT && std::abs(error.y) < EXACT * 4) return;
      _hands.Turn(glm::clamp(error / DEGREES_A_PIXEL, Vec2(-FARTHEST), Vec2(FARTHEST)));
    }
  }

  static constexpr int DARK = 7;  // the highest level of light in which foes come

  Hands _hands;
  // Built from _hands, which therefore has to be declared before it.
  Survivor _player{_hands};
  std::mt19937 _random;
  std::set<KitloCore::Guid> _known;
  std::string _inSunlight;
  float _way = 0;  // degrees
  double _turnAt = 0, _hurtAt = -100, _afraidUntil = 0;
  int _stuck = 0;
  bool _isStruck = false;
};

}  // namespace

Suite FirstDaySuite() {
  return MakeSuite<FirstDay>("FirstDay", {{"Walk", &FirstDay::Walk, {.Limit = 1200, .OnlyWhenNamed = true}}});
}

}  // namespace Qel::Quarvo::PlayTests
