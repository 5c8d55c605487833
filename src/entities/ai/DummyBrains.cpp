/*
 * Runs a creature whose movement comes from EntityDummyBehaviour: hits are reported or shown but
 * take no health here, and its equipment pieces are hidden.
 */
#include "entities/ai/DummyBrains.h"

#include <algorithm>

#include "entities/EntityDummyBehaviour.h"
#include "entities/LivingCreature.h"
#include "entities/views/EntityGo.h"
#include "shell/ports/SoundEntityType.h"

namespace Qel::Quarvo {

void DummyBrains::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  static constexpr std::string_view EQUIPMENT[] = {"Collar", "Saddle", "Sedlo", "Armor", "Bag"};
  _toDisable.clear();
  if (const EntityGo* view = Creature()->View())
    std::ranges::copy_if(view->EntityRenderers, std::back_inserter(_toDisable), [](const Engine::PieceRef& piece) {
      // Any part of a name will do, but case counts: "LeftBag" is taken, "bag" is not.
      return std::ranges::any_of(EQUIPMENT,
                                 [&](std::string_view part) { return piece.Name().find(part) != std::string::npos; });
    });
  CreatureBrains::Init(chunk, data, loaded);
}

// The base version is not called, so actions are still planned and ticked, but their Update never
// runs.
void DummyBrains::UpdateCreature() { EntityDummyBehaviour(*Creature()).DummyUpdate(); }

bool DummyBrains::ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                                KitloCore::DamageType type, Entity*) {
  if (type == DamageType::Player || type == DamageType::PlayerProjectile) {  // its own device decides what the hit does
    EntityDummyBehaviour::RaiseHit(*Creature(), damage, direction, item, type);
    // A direct hit ends here, without blink or sound; a projectile is reported and then shown like
    // any other harm.
    if (type == DamageType::Player) return false;
  }
  if (EntityGo* view = Creature()->View()) view->PlayBlinkOnHit();
  Creature()->PlaySound(SoundEntityType::Hurt);
  return false;
}

void DummyBrains::SetMeshRendererVisibility(bool, EntityGo*, bool) {
  // Ignores the value asked for, so showing the body does not bring these pieces back.
  for (const Engine::PieceRef& piece : _toDisable) piece.SetShown(false);
}

}  // namespace Qel::Quarvo
