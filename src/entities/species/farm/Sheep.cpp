/*
 * Runs the wool cycle of a sheep on three words of its record: shorn or not, colour, and regrowth.
 * Set writes a word and announces it, and ShowWool brings the view into line. Shearing takes the
 * wool off but starts no countdown; that takes a meal, which OnTick begins by chance and EatBlock
 * finishes after a delay. The regrowth count then runs in OnTick until the wool is back. As a meal
 * outlasts the tick that began it, _meal is stopped on Init, on death and on Dispose.
 */
#include "entities/species/farm/Sheep.h"

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/MovementController.h"
#include "entities/species/Habits.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/ColorExtra.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "native/BlockDatas.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;
using KitloCore::ColorId;

namespace {

using SpawnManagerExtentions::SHEEP_FOOD;
constexpr int NOT_GRAZED = -1, GROWS_FOR = 5;  // ticks
constexpr float EATS_FOR = 1.1f;               // s

// Dark colours take 6 of 100, 2 for each. Brown gets 4% of the other 94, about 3.8, pink 2% of
// what then remains, about 1.8, and white the rest, about 88.4.
ColorId DrawColor() {  // random wool colour; each chance is in percent of the cases that are left
  static constexpr ColorId DARK[] = {ColorId::Gray, ColorId::LightGray, ColorId::Black};
  if (Next(100) < 6) return DARK[Next(3)];
  if (Next(100) < 4) return ColorId::Brown;
  return Next(100) < 2 ? ColorId::Pink : ColorId::White;
}

bool IsEdible(ItemId id) { return id == ItemId::Grass_Block || id == ItemId::Shrub || id == ItemId::Grass_Path; }

}  // namespace

// --- What it is like

bool Sheep::Wool() const { return Creature()->AdditionalData[Shorn] == 0; }
ColorId Sheep::WoolColor() const { return ColorId(Creature()->AdditionalData[Colour]); }
int Sheep::TimeToWool() const { return Creature()->AdditionalData[Regrowth]; }

// Raises the change event on every call, even if the value is the same. Init writes the words
// directly instead and raises none here.
void Sheep::Set(Word word, int value) {
  Creature()->AdditionalData[word] = value;
  Creature()->RaiseAdditionalDataChanged();
}

void Sheep::SetWool(bool value) {
  Set(Shorn, !value);
  ShowWool();
}

void Sheep::SetWoolColor(ColorId color) {
  Set(Colour, int(color));
  ShowWool();
}

void Sheep::ShowWool() {
  if (Creature()->AdditionalData.empty()) return;  // it has not been set up yet
  Habits::ShowPiece(*Creature(), "Wool", Wool());
  const EntityGo* view = Creature()->View();
  if (!view) return;
  // The wool turns red with the rest of the sheep when it is hit.
  _shownColor = Engine::Color(ColorExtra::ColorMap[size_t(WoolColor())]) * view->AdditionalColor();
  if (const Engine::PieceRef wool = Habits::Piece(*Creature(), "Wool")) wool.SetColor(_shownColor);
}

void Sheep::SetMeshRendererVisibility(bool, EntityGo*, bool) { ShowWool(); }

void Sheep::OnViewTransformUpdated() {
  const Engine::Color color = ColorExtra::ColorMap[size_t(WoolColor())];
  // The tint can change without any call to SetWoolColor. Comparing with the colour last shown
  // keeps the wool from being painted again at each transform update.
  if (_shownColor != color * Creature()->View()->AdditionalColor()) ShowWool();
}

// --- Its life

void Sheep::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _meal.Stop();
  std::vector<int32_t>& words = Creature()->AdditionalData;
  Habits::FillWords(*Creature(), {0, -1, NOT_GRAZED});
  // The default of -1 is no valid colour, so a new sheep draws one here, while a saved colour
  // within the map stays. The check also keeps every later lookup in ColorMap within bounds.
  if (words[Colour] < 0 || words[Colour] >= int(ColorExtra::ColorMap.size())) words[Colour] = int(DrawColor());
  if (words[Regrowth] < 0 || words[Regrowth] > GROWS_FOR) words[Regrowth] = NOT_GRAZED;
  CreatureBrains::Init(chunk, data, loaded);
}

void Sheep::InitView() { ShowWool(); }

void Sheep::Dispose() {
  _meal.Stop();
  CreatureBrains::Dispose();
}

void Sheep::OnDead() {
  _meal.Stop();
  CreatureBrains::OnDead();
}

// The base method is not called, so a shorn or young sheep drops nothing here. The colour goes
// along as a number for the drop manager.
void Sheep::DoDeathDrop(bool isBurning) {
  if (Wool() && IsAdult() && _container.DropManager())
    _container.DropManager()->DropItem(Creature()->Dimension(), Creature()->VoxelPosition(), EntityId::Sheep, nullptr,
                                       uint8_t(WoolColor()), isBurning);
}

void Sheep::TuneChildData(CreatureBrains& partner, EntityData& data) {
  const auto* other = dynamic_cast<const Sheep*>(&partner);
  // A lamb starts with wool, in the colour of one parent at even odds; colours are not mixed. If
  // the partner is no sheep, this parent's colour is taken.
  data.AdditionalData = {0, int32_t(other && Next(2) == 0 ? other->WoolColor() : WoolColor()), NOT_GRAZED};
}

void Sheep::OnTick(int64_t tick) {
  constexpr float APPETITE = 0.001f;  // chance of a meal in each tick
  CreatureBrains::OnTick(tick);
  if (IsDead() || !Creature()->Chunk() || !RulesOf(_container).CreaturesHaveHabits) return;
  const bool isAtLeisure = Active<RoamCreatureAction>() || Active<IdleCreatureAction>();
  // Chance is asked last, so only a sheep that roams or idles and is not eating draws a number. At
  // 0.001 that makes about one try in 1000 such ticks.
  if (isAtLeisure && !_meal.IsRunning() && Core::RandomManager::NextFloat() < APPETITE) TryEatBlock();
  if (Wool() || TimeToWool() < 0) return;
  // After a meal the count goes from 5 through 4, 3, 2, 1 and 0 to -1, so the wool is back in the
  // sixth tick. The word is then at NOT_GRAZED again, ready for the next shearing.
  Set(Regrowth, TimeToWool() - 1);
  if (TimeToWool() < 0) SetWool(true);
}

// --- Grazing

bool Sheep::TryEatBlock() {
  VoxelPtr grass = Creature()->MovementController()->FeetPtr();
  // Shrubs stand in the same voxel as the feet, while a grass block lies under them, so the voxel
  // below is tried second.
  if (!IsEdible(grass.BlockData().ItemId())) grass = grass.GetDown();
  if (!grass.HasValue() || !IsEdible(grass.BlockData().ItemId())) return false;
  // Idling keeps the sheep in place while it eats; EatBlock plans the next action when the meal is
  // over.
  CreatureActions::Play<IdleCreatureAction>(*this, false);
  _meal.Start(_container, EatBlock(grass.WorldPos(), grass.BlockData()));
  return true;
}

Engine::Routine Sheep::EatBlock(Vector3i pos, BlockData seen) {
  co_await Engine::Seconds(EATS_FOR);
  const BlockDataPosition place = _container.World()->GetBlockDataPosition(Creature()->Dimension(), pos);
  // During the wait the chunk may have gone or the block may have been replaced, so the block is
  // changed only if the same kind is still there. Grass blocks become dirt, the other edible ones
  // vanish.
  if (IsStable(place.Chunk) && place.BlockData().ItemId() == seen.ItemId())
    _container.World()->Apply(BlockChangedDataItem(
        place, seen.ItemId() == ItemId::Grass_Block ? BlockDatas::DirtBlock : BlockDatas::AirBlock));
  // A countdown that already runs is not set back to 5, and a sheep with wool needs none.
  if (!Wool() && TimeToWool() < 0) Set(Regrowth, GROWS_FOR);
  if (Active<IdleCreatureAction>()) PlanAction();  // else another action, such as a flight, goes on
}

// --- What players do with it

bool Sheep::IsItemAttracted(PlayerMob&, ItemId item) { return item == ItemId::Wheat; }

UIElement Sheep::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController*) {
  if (!item || !RulesOf(_container).CreaturesServe) return UIElement::None;
  // Shears and dye are settled here and do not reach OfferFood. Shearing needs a grown sheep,
  // dyeing only wool, so a lamb can be dyed.
  if (item->ItemId == ItemId::Shears) return Wool() && IsAdult() ? UIElement::UseMobShear : UIElement::None;
  if (item->ItemId == ItemId::Dye) return Wool() ? UIElement::UsePaint : UIElement::None;
  return Habits::OfferFood(*this, item.get(), SHEEP_FOOD, _container);
}

void Sheep::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  const UIElement action = GetUsableActionCore(item, player);
  // Shearing comes before the null check because it also works without a player; feeding and
  // dyeing need one.
  if (action == UIElement::UseMobShear) return Shear(*item, player);
  if (!player) return;
  switch (action) {
    case UIElement::UseMobFeed:
      return Habits::Feed(*this, *item, *player);
    case UIElement::UsePaint: {
      const ColorId color = ColorExtra::DyeDecorToColorId(item->DecorId);
      // Dye of the colour it already has is not used up.
      if (color == WoolColor()) return;
      Habits::UseUp(*item, *Creature(), *player);
      return SetWoolColor(color);
    }
    default:
      return;
  }
}

void Sheep::Shear(Item& shears, IPlayerController* player) {
  if (QuestsJournal* journal = player ? player->QuestsJournal() : nullptr)
    journal->ProcessUseOnEntity(shears, Creature()->Id());
  SetWool(false);
  shears.Use(ItemAction::Shearing, BlockDatas::AirBlock, *_container.GameData());
  // SetWool leaves the colour word alone, so the dropped wool still gets the right colour after
  // the shearing.
  Drop(ItemSet::GetItemClone(ItemId::Wool, int(WoolColor()), Next(1, 4)));
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlaySheersSound(Position());
}

}  // namespace Qel::Quarvo
