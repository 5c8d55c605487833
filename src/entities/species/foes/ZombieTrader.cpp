/*
 * Keeps the state of an infected villager in two saved words, the seconds left until he is cured
 * and his profession, and turns him back. Using a golden apple on him sets the time, and Think
 * takes one tick off it at each call. When it runs out, Think starts the Cure routine, which plays
 * the animation and then tries once a second to put a villager in his place. While that routine
 * runs he neither attacks nor hits back.
 */
#include "entities/species/foes/ZombieTrader.h"

#include <bit>

#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Texture.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/EntityKinds.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IPlayerController.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

namespace {

constexpr FoeKind ZOMBIE_TRADER{.Id = EntityId::ZombieTrader,
                                .Blow = DamageType::ZombieTrader,
                                .AttacksGolems = true,
                                .Strolls = FoeKind::AroundItself,
                                .DropsWhenYoung = true};
// Stays above zero because MustStay and Think take zero to mean that no cure is under way.
constexpr float ALMOST_CURED = 0.001f;  // s that are left while there is no room for the villager yet

// Relies on the professions being consecutive ids from Farmer to Leatherworker.
bool IsProfession(int32_t word) {
  return word >= int32_t(EntityId::Farmer) && word <= int32_t(EntityId::Leatherworker);
}

const char* SkinOf(EntityId profession) {
  using enum KitloCore::EntityId;
  switch (profession) {
    case Librarian:
    case Cartographer:
    case Cleric:
      return "zombie";
    case Armorer:
      return "zombie4";
    case WeaponSmith:
    case ToolSmith:
      return "zombie5";
    case Butcher:
    case Leatherworker:
      return "zombie3";
    default:
      return "zombie2";
  }
}

}  // namespace

ZombieTrader::ZombieTrader(IServiceLocator& container) : Zombie(container, ZOMBIE_TRADER) {}

// The words are integers, so the bits of the float are kept unchanged: 90.5 s comes back with its
// fraction, and a word of 0 reads as 0 s.
float ZombieTrader::TimeToCure() const { return std::bit_cast<float>(Creature()->AdditionalData[0]); }

void ZombieTrader::SetTimeToCure(float seconds) {
  Creature()->AdditionalData[0] = std::bit_cast<int32_t>(seconds);
  Creature()->RaiseAdditionalDataChanged();
}

void ZombieTrader::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _cure.Stop();
  // Has to come first, as the lines below index both words without a check.
  Habits::FillWords(*Creature(), {0, 0});
  std::vector<int32_t>& words = Creature()->AdditionalData;
  // Written as a negation so that NaN is caught as well: any comparison with it is false, and the
  // word becomes 0.
  if (!(TimeToCure() > 0 && TimeToCure() < 1000)) words[0] = 0;
  // The upper bound is exclusive, hence the + 1 that lets Leatherworker be drawn.
  if (!IsProfession(words[1]))
    words[1] = Core::RandomManager::Next(int(EntityId::Farmer), int(EntityId::Leatherworker) + 1);
  Zombie::Init(chunk, data, loaded);
}

void ZombieTrader::InitView() {
  Zombie::InitView();
  UpdateSkin();
}

void ZombieTrader::UpdateSkin() {
  EntityGo* view = Creature()->View();
  // Children keep the texture that their view came with.
  if (!view || view->EntityRenderers.empty() || IsChildEntity(Creature()->Id())) return;
  if (const auto skin = Engine::Resources::Find<Engine::Texture>(SkinOf(Profession())))
    view->EntityRenderers.front().SetTexture(skin);
}

void ZombieTrader::OnDead() {
  _cure.Stop();
  Zombie::OnDead();
}

void ZombieTrader::Dispose() {
  _cure.Stop();
  Zombie::Dispose();
}

// --- The cure

UIElement ZombieTrader::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController*) {
  // The test of the time keeps a second apple from starting the count again.
  const bool isCurable = item && item->ItemId == ItemId::Golden_Apple && TimeToCure() <= 0 &&
                         Habits::HasEffect(*Creature(), PotionType::Weakness);
  return isCurable && RulesOf(_container).CreaturesServe ? UIElement::CureZombieButton : UIElement::None;
}

void ZombieTrader::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  // Asks again at the moment of use; past this line item cannot be null.
  if (GetUsableActionCore(item, player) != UIElement::CureZombieButton) return;
  // Draws 2, 3 or 4 minutes, so 120, 180 or 240 s.
  SetTimeToCure(60 * float(Core::RandomManager::Next(2, 5)));
  if (_container.GameData()->IsSurvival() && player && player->Backpack())
    player->Backpack()->RemoveByIndex(item->BackpackId(), 1, true);
}

void ZombieTrader::Think(int64_t tick) {
  if (_cure.IsRunning()) return;
  Zombie::Think(tick);
  if (!(TimeToCure() > 0)) return;
  const float left = TimeToCure() - 1.0f / IVantorEvents::TicksInSeconds;
  // The stored time stops just above zero, while left may reach zero or less and so starts the
  // cure below.
  SetTimeToCure(std::max(left, ALMOST_CURED));
  if (left > 0) return;
  CreatureActions::Play<IdleCreatureAction>(*this, false);
  Creature()->PlayAnimation(AnimantionType::Idle);
  _cure.Start(_container, Cure());
}

Engine::Routine ZombieTrader::Cure() {
  Creature()->AnimatorUser().SetBool(AnimProp().TransmutationId, true);
  // Waits a tenth longer than the animation, and at least 1.1 s.
  co_await Engine::Seconds(std::max(StateLength("Transmutation"), 1.0f) * 1.1f);
  while (!TryBecomeVillager()) co_await Engine::Seconds(1);
}

// The zombie is removed only after the villager has been spawned. On failure he stays as he is,
// and Cure tries again a second later. A child becomes a TraderBaby, whatever profession is
// stored.
bool ZombieTrader::TryBecomeVillager() {
  LivingCreature& zombie = *Creature();
  EntityData villager;
  villager.Id = IsChildEntity(zombie.Id()) || !zombie.IsAdult() ? EntityId::TraderBaby : Profession();
  villager.Pos = zombie.VoxelPosition();
  villager.Dimension = zombie.Dimension();
  villager.Rotation = zombie.Yaw();
  villager.AgeLove = zombie.AgeLove();
  IEntityLifeCycleSystem& lifeCycle = *_container.EntityLifeCycleSystem();
  if (!zombie.Chunk() || !lifeCycle.SpawnEntity(*zombie.Chunk(), villager, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                EntitySpawnRules::SendToServer | EntitySpawnRules::ComesBack))
    return false;
  lifeCycle.DisposeEntity(zombie.Chunk(), zombie);
  return true;
}

}  // namespace Qel::Quarvo
