/*
 * Stages 28 particle effects in rows and times them so that their best moments fall together, 2.5
 * seconds after the show begins. RunParticles fills in the settings of a flat world and gives
 * PlayWorld the routine ShowAll. ShowAll takes the list from Stands, sets a block under each
 * place, waits for the creatures' kinds and then starts each effect by its age. The effects go
 * through the particle manager, through a spawned creature, or through Play where the manager is
 * not used.
 */
#include "benchmarks/ParticlesScene.h"

#include <functional>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/LivingCreature.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IParticleManager.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Vec3;

// Eight stands fill a row, four blocks apart both sideways and upwards; LAWN is the height from
// which the rows are counted.
constexpr int STANDS = 8, APART = 4, LAWN = 5;  // in a row; blocks
constexpr double LENGTH = 2.5;                  // seconds until the picture

void Put(Vector3i place, BlockData block) {
  IWorld& world = *IServiceLocator::Instance->World();
  world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(place), block));
}

// Plays an effect that no block and no rule of the game shows.
void Play(const std::string& name, Vec3 at) {
  // Neither the template nor its particle system is checked for null, so the name must belong to a
  // template under Particles/ that holds a ParticleSystem.
  const Engine::ObjectRef object = Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("Particles/" + name));
  object->Pose.SetPosition(at);
  object->Find<Engine::ParticleSystem>()->Play();
}

// Gives null when nothing was spawned or when the entity is no LivingCreature, since dynamic_cast
// yields null for both. Callers test the result before they use it.
LivingCreature* Spawn(EntityId id, Vector3i place) {
  IServiceLocator& game = *IServiceLocator::Instance;
  EntityData data;
  data.Id = id;
  data.Pos = place;
  Entity* made = game.EntityLifeCycleSystem()->SpawnEntity(
      *game.World()->GetChunk(place), data, EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::None);
  return dynamic_cast<LivingCreature*>(made);
}

// One effect with its timing. Show gets the free cell above Block, not the cell of Block itself;
// the enchantment table effect therefore goes one down again to reach its table.
struct Stand {
  ItemId Block;  // below the effect
  // Counted back from the end: an age of 0.7 starts the effect at 2.5 - 0.7 = 1.8 s. It must not
  // exceed LENGTH, as nothing can start before 0.
  double Age;    // when it looks best, s
  std::function<void(IParticleManager&, Vector3i)> Show;
};

// The order decides the place. The eight lasting effects come first and so fill the lowest row;
// one more or less among them shifts everything behind it.
std::vector<Stand> Stands() {
  using enum ItemId;
  using P = IParticleManager;
  using V = Vector3i;
  // An age of LENGTH makes the start time 0, so these begin in the first frame and run for the
  // whole show.
  const auto lasting = [](ItemId block, auto show) { return Stand{block, LENGTH, show}; };
  const auto burst = [](double age, auto show) { return Stand{Stone, age, show}; };
  // The block is captured by value because Show is called after Stands has returned.
  const auto digs = [](double age, ItemId block) {
    return Stand{Stone, age, [block](P& p, V at) {
                   Put(at, BlockData(Air, 0));
                   p.ShowBlockDigParticles(at, BlockData(block, 0), true);
                 }};
  };
  const auto potion = [&](int decor) { return burst(0.7, [decor](P& p, V at) { p.ShowPotion(ToV3(at), decor); }); };
  return {
      lasting(Stone,
              [](P& p, V at) {
                Put(at, BlockData(Torch, 0)), p.ShowTorchEffect(at, Torch, {0, 0.06f, 0});
              }),
      lasting(Stone,
              [](P& p, V at) {
                Put(at, BlockData(Redstone_Torch_active, 0));
                p.ShowTorchEffect(at, Redstone_Torch_active, {0, 0.06f, 0});
              }),
      lasting(Stone,
              [](P& p, V at) {
                Put(at, BlockData(Burning_Furnace, 0).WithFace(Direction::South));
                p.ShowBurningFurnace(at, Direction::South);
              }),
      lasting(Enchantment_Table, [](P& p, V at) { p.ShowEnchantmentTableEffect(at - V(0, 1, 0)); }),
      lasting(Stone, [](P& p, V at) { p.ShowSignalSmoke(ToV3(at), 10); }),
      lasting(Stone,
              [](P& p, V at) {
                p.ShowBeaconBeam(
                    at, {.BeamDatas = {{.Color = {90, 220, 255}, .StartPos = at, .Length = 12, .IsMain = true}}});
              }),
      lasting(Stone,
              [](P&, V at) {
                if (auto* zombie = Spawn(EntityId::Zombie, at)) zombie->SetFire(1000);
              }),
      lasting(Stone,
              [](P& p, V at) {
                if (auto* cow = Spawn(EntityId::Cow, at)) p.ShowParticles(*cow, ParticleType::Love, "InLove", 60);
              }),

      digs(0.42, Grass_Block),
      digs(0.08, Pumpkin),
      digs(0.25, Oak_Wood_Stairs),
      burst(0.12, [](P& p, V at) { p.ShowBlockHitParticles(at, BlockData(Grass_Block, 0)); }),
      burst(0.15,
            [](P& p, V at) {
              // The cell is emptied before the particles are shown and gets its bricks only
              // afterwards.
              Put(at, BlockData(Air, 0));
              p.ShowBlockPutParticles(at, BlockData(Bricks, 0));
              Put(at, BlockData(Bricks, 0));
            }),
      burst(0.25, [](P& p, V at) { p.ShowWaterSplash(ToV3(at)); }),
      burst(0.8, [](P& p, V at) { p.ShowBubblesSplash(ToV3(at)); }),
      burst(0.6, [](P& p, V at) { p.ShowFishingBubbles(ToV3(at)); }),
      burst(1.0, [](P& p, V at) { p.ShowTraderLvlup(ToV3(at)); }),

      potion(5),
      potion(7),
      potion(18),
      burst(0.2, [](P& p, V at) { p.ShowSnowballHit(ToV3(at)); }),
      burst(0.2, [](P& p, V at) { p.ShowEggHit(ToV3(at)); }),
      burst(0.8, [](P& p, V at) { p.ShowPlayerDeath(ToV3(at), {.IsGirl = false, .Duration = 3}); }),
      burst(0.9, [](P& p, V at) { p.ShowPlayerDeath(ToV3(at), {.IsGirl = true, .IsInWater = true, .Duration = 3}); }),
      burst(0.1, [](P&, V at) { Play("LightningFlash", ToV3(at)); }),

      burst(0.25, [](P& p, V at) { p.ShowTNT(ToV3(at)); }),
      burst(0.6,
            [](P& p, V at) {
              // This is stand 26, at x -6 and height 19, so the offset puts the burst at x 0,
              // height 22 and z 20, behind the rows.
              p.ShowFireworks(ToV3(at + V(6, 3, 6)), {1, 0.35f, 0.3f});
            }),
      burst(1.1,
            [](P& p, V at) {
              // Stand 27 is at x -2; 14 to the right makes it 12, beside the other firework rather
              // than in front of it.
              p.ShowFireworks(ToV3(at + V(14, 3, 6)), {0.4f, 1, 0.5f});
            }),
  };
}

Engine::Routine ShowAll() {
  IParticleManager& particles = *IServiceLocator::Instance->ParticleManager();
  const std::vector<Stand> stands = Stands();
  // Stand 0 is at (-14, 7, 14). Stand 10 has 10 % 8 = 2 and 10 / 8 = 1, which gives (-14 + 8, 7 +
  // 4, 14) = (-6, 11, 14).
  const auto placeOf = [](size_t stand) {
    const int i = int(stand);
    return Vector3i(-14 + i % STANDS * APART, LAWN + 2 + i / STANDS * APART, 14);
  };
  // The blocks are set before the wait, so that they are no part of the timed show.
  for (size_t i = 0; i < stands.size(); ++i) Put(placeOf(i) - Vector3i(0, 1, 0), BlockData(stands[i].Block, 0));
  co_await Engine::Seconds(2);  // until kinds of creatures are there
  const double begin = Engine::Time::Now();
  std::vector<bool> hasBegun(stands.size());
  // The first pass uses 0 rather than the clock, and the loop ends at LENGTH, when the effects are
  // at their best.
  for (double now = 0; now < LENGTH; now = Engine::Time::Now() - begin) {
    for (size_t i = 0; i < stands.size(); ++i)
      if (!hasBegun[i] && now >= LENGTH - stands[i].Age) {
        // Marked so that each effect starts once, although its condition stays true in the frames
        // that follow.
        hasBegun[i] = true;
        stands[i].Show(particles, placeOf(i));
      }
    co_await Engine::NextFrame();
  }
}

}  // namespace

// Works on a copy of the line. A flat world and a free camera are forced, while time, start and
// render distance are filled in only where the caller left them open.
int RunParticles(const CommandLine& line) {
  CommandLine show = line;
  show.World.IsFlat = true;
  show.FreeCamera = true;
  if (!show.World.Time) show.World.Time = 4000;
  // Height 14 is near the middle of the rows, which reach from 7 to 19, and z -1 is 15 blocks in
  // front of them.
  if (!show.World.Start) show.World.Start = WorldChoice::Pose{{0, LAWN + 9, -1}, 0, 0};
  if (show.RenderDistance == 0) show.RenderDistance = 9;
  return PlayWorld(show, [](ClientPlayerController&, FrameTimes&) { return ShowAll(); });
}

}  // namespace Qel::Quarvo
