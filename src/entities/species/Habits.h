// What many species do alike: eat out of the player's hand, strike, shoot, look about. Main thread.
#pragma once

#include <initializer_list>
#include <memory>
#include <span>
#include <string_view>

#include "engine/base/Vec.h"
#include "engine/gfx/BodyRenderer.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

class CreatureBrains;
class Entity;
class IClientPlayerController;
class IPlayerController;
class IServiceLocator;
class Item;
class LivingCreature;
enum class UIElement : int32_t;

namespace Habits {

using Food = std::span<const KitloCore::ItemId>;

// The button to feed a creature with an item: young ones grow by it, grown ones fall in love. None: it is no food, or
// not now.
UIElement OfferFood(const CreatureBrains& brains, const Item* item, Food food, const IServiceLocator& container);
void Feed(CreatureBrains& brains, const Item& item, IPlayerController& player);
void Grow(CreatureBrains& brains, int ticks);  // makes a young one older by so much
// The player has used the item on that creature: tasks hear of it, and in survival one of the stack is gone.
void UseUp(const Item& item, const LivingCreature& on, IPlayerController& player);
void Spend(const Item& item, const LivingCreature& on, IPlayerController& player);  // like UseUp, but unseen by tasks

void Strike(CreatureBrains& brains, LivingCreature& target, KitloCore::DamageType type);  // as hard as its kind does
void Strike(CreatureBrains& brains, LivingCreature& target, KitloCore::DamageType type, float damage);
// Shoots or throws an item at the target: in a curve, or straight on where no curve leads there.
void Shoot(CreatureBrains& brains, LivingCreature& target, KitloCore::ItemId item, Engine::Vec3 start,
           KitloCore::DamageType type);

// Whether a player has dealt the hit himself: struck, shot or thrown something, be it a potion that goes on hurting.
bool IsPlayersAttack(const LivingCreature& victim, KitloCore::DamageType type, const Entity* attacker);

// Fills the part of a record that only this kind has; words that it lacks take these values.
void FillWords(LivingCreature& creature, std::initializer_list<int32_t> defaults);

// A piece of the creature's body that is not always worn, such as a saddle. Nothing happens where the model or the
// picture lacks it.
Engine::PieceRef Piece(const LivingCreature& creature, std::string_view name);
void ShowPiece(const LivingCreature& creature, std::string_view name, bool show);  // hidden while the whole view is

// Whether the player looks at the creature's head, with no block in between. However he aims, and also without a
// picture.
bool IsLookedInTheFace(const LivingCreature& creature, IClientPlayerController& player);
bool HasEffect(const LivingCreature& creature, KitloCore::PotionType type);
int LightOn(const LivingCreature& creature);  // 0..255, where its head is now

}  // namespace Habits
}  // namespace Qel::Quarvo
