/*
 * Moves the leads of creatures between a player and a fence or wall, and keeps one knot object per
 * block that was tied to. A creature's own LeadKnot record says who holds it: a player id, or an
 * empty id and the position of a block. UseStatic changes these records, while the map of knots
 * holds only what is seen, so whether a fence is in use is read from the creatures and not from
 * the map.
 */
#include "building/kinds/BlockFence.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "blocks/Is.h"
#include "building/kinds/Kinds.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Template.h"
#include "entities/LivingCreature.h"
#include "helpers/values/Conversions.h"
#include "player/life/PlayerLeashController.h"
#include "shell/GameRules.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/LeadData.h"
#include "simulation/DayNightTimeManager.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::Vector3iD;

namespace {

constexpr float KNOT_SCALE = 0.5f, AROUND_WALL = 0.66f;  // the post of a wall would hide the knot of a fence

// The key includes the dimension, so equal coordinates in two dimensions have separate knots. A
// key may outlast its object, which is why both functions below test the reference and not just
// the key.
std::unordered_map<Vector3iD, Engine::ObjectRef> leadKnots;  // those of a world that was left read as missing

// Fits the knot to its block and to the light on each update, so it follows when a fence is
// replaced by a wall or the day passes. It keeps a reference to the container, which must outlive
// it.
class LeadKnot final : public Engine::Component {
 public:
  LeadKnot(IServiceLocator& container, const Vector3iD& place) : _container(container), _place(place) {}

 protected:
  void OnStart() override { _renderer = Object().Find<Engine::BodyRenderer>(true); }
  void OnUpdate() override {
    const DayNightTimeManager* day = _container.DayNightTime();
    const VoxelPtr ptr = _container.World() ? VoxelPtr(*_container.World(), _place.Dim, _place.Pos) : VoxelPtr();
    if (!ptr.HasValue() || !day || !_renderer) return;
    const float width = Is::Wall(ptr.BlockData().ItemId()) ? AROUND_WALL : KNOT_SCALE;
    Object().Pose.SetLocalScale({width, KNOT_SCALE, width});
    const LightController::RR light = LightController::GetLightIntensity(ptr);
    // The cast comes before the division, or all levels below 255 would become 0. A level of 51
    // gives 0.2.
    const float grey = float(light.Visual(day->VisualSkyLightLevel())) / 255;
    _renderer->Piece().SetMainColor({grey, grey, grey, 1});
    _renderer->SetCellLight(float(light.Block) / 255, float(light.Sky) / 255);
  }

 private:
  IServiceLocator& _container;
  const Vector3iD _place;
  Engine::Ref<Engine::BodyRenderer> _renderer;
};

// An empty player id marks a lead that a block holds. The positions match because UseStatic stores
// ToV3 of the same cell.
bool IsTiedTo(const LivingCreature& creature, const Vector3iD& fence) {
  return !creature.IsDead() && creature.LeadKnot && creature.LeadKnot->PlayerId.empty() &&
         creature.Dimension() == fence.Dim && creature.LeadKnot->Pos == ToV3(fence.Pos);
}

}  // namespace

void BlockFence::AddLeadKnot(const Vector3iD& fence, IServiceLocator& container) {
  // Inserts an empty reference if the key is new. A reference whose object is gone is filled again
  // in the same slot.
  Engine::ObjectRef& knot = leadKnots[fence];
  if (knot) return;
  const auto source = Engine::Resources::Load<Engine::Template>("LeadKnot");
  knot = source ? Engine::Instantiate(*source) : Engine::SceneObject::Create("LeadKnot");
  knot->Pose.SetPosition(ToV3(fence.Pos));
  knot->Pose.SetLocalScale(Vec3(KNOT_SCALE));
  knot->Add<LeadKnot>(container, fence);
  if (ISoundManager* sounds = container.SoundsManager()) sounds->PlayLeash(ToV3(fence.Pos));
}

void BlockFence::RemoveLeadKnot(const Vector3iD& fence, IServiceLocator& container) {
  // The entry goes even if its object no longer exists; in that case nothing is destroyed or
  // heard.
  const auto found = leadKnots.extract(fence);
  if (!found || !found.mapped()) return;
  Engine::Destroy(found.mapped());
  if (ISoundManager* sounds = container.SoundsManager()) sounds->PlayUnleash(ToV3(fence.Pos));
}

bool BlockFence::LeadKnotIsEmpty(const Vector3iD& fence, IServiceLocator& container) {
  IEntityLifeCycleSystem* lifeCycle = container.EntityLifeCycleSystem();
  // Without a life cycle system no creature can be tied, so the fence counts as empty.
  return !lifeCycle || std::ranges::none_of(lifeCycle->GetLivingCreatureEntities(),
                                            [&](const LivingCreature* creature) { return IsTiedTo(*creature, fence); });
}

bool BlockFence::UseStatic(IPlayerController* player, DimensionType dimension, Vector3i fence,
                           IServiceLocator& container) {
  // In a shared world nobody would tell friends, who would go on seeing the lead.
  if (!container.EntityLifeCycleSystem() || !RulesOf(container).CreaturesServe) return false;
  const Vec3 knot = ToV3(fence);
  // Gathered once for both passes below. Creatures in another dimension are left out, so they stay
  // with their holder.
  std::vector<LivingCreature*> led;
  for (LivingCreature* creature : container.EntityLifeCycleSystem()->GetLivingCreatureEntities())
    if (!creature->IsDead() && creature->LeadKnot && creature->Dimension() == dimension) led.push_back(creature);

  bool isTied = false;
  // A null player, or one of another kind, ties nothing and goes straight on to untying.
  if (auto* holder = dynamic_cast<IClientPlayerController*>(player))
    for (LivingCreature* creature : led) {
      // The empty id is ruled out first, or a player without an id would match creatures that are
      // tied to blocks.
      if (creature->LeadKnot->PlayerId.empty() || creature->LeadKnot->PlayerId != holder->PlayerId()) continue;
      // Done while the record still names the player; the next statement overwrites it.
      holder->Leash()->LeadKnotRemove(*creature);
      *creature->LeadKnot = {.PlayerId = {}, .Pos = knot};
      isTied = true;
    }
  // The return is needed: the creatures just tied now pass IsTiedTo, and the loop below would free
  // them again.
  if (isTied) {
    AddLeadKnot({fence, dimension}, container);
    return true;
  }

  bool isUntied = false;
  // Frees all creatures at this block at once, whoever tied them.
  for (LivingCreature* creature : led) {
    if (!IsTiedTo(*creature, {fence, dimension})) continue;
    creature->RemoveLeadLine(true);
    isUntied = true;
  }
  return isUntied;
}

bool Actions::UseFence(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                       IServiceLocator& container) {
  // The ordinary use of the block comes first; leads are handled only if it did nothing.
  return kind.UseOrdinary(player, dimension, at, normal, container) ||
         BlockFence::UseStatic(player, dimension, at, container);
}

bool Actions::UseWall(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                      IServiceLocator& container) {
  return BlockFence::UseStatic(player, dimension, at, container);
}

}  // namespace Qel::Quarvo
