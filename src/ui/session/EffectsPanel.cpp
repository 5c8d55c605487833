/*
 * Shows one banner for each running effect and reuses the banners of effects that have ended. Open
 * fills the list from the potions in its options and then follows PotionEffectChanged, which ends
 * in ShowBanner or HideBanner. A banner holds its potion and reads the remaining time from it once
 * a second. Whether the banner's object is active tells if it is free, so both classes rely on
 * Hide to switch it off and drop the potion.
 */
#include "ui/session/EffectsPanel.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "entities/effects/IEffectManager.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

using KitloCore::PotionType;

namespace {

// 20 ticks make a second.
constexpr double SECONDS_PER_TICK = 0.05;

// The item that has this effect, such as a potion; null: there is none.
const Item* ItemOf(const Potion& potion) {
  // An item whose own potion type is None would otherwise match here.
  if (potion.PotionType == PotionType::None) return nullptr;
  for (const Item* item : ItemSet::GetEquipmentItems())
    if (item->ItemProperties.Potion.PotionType == potion.PotionType && item->ItemProperties.Potion.Lvl == potion.Lvl)
      return item;
  return nullptr;
}

}  // namespace

// --- The banner of one effect

void EffectBanner::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Duration", _progressBar);
  _progressBar->Init(ProgressBarType::TiledHorizontal);
}

void EffectBanner::Show(PotionPtr potion, Engine::SpritePtr sprite) {
  _potion = std::move(potion);
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Label> name;
  Engine::Ref<Engine::Image> icon;
  Engine::Bind(self, "Name", name);
  Engine::Bind(self, "Icon", icon);
  // A given sprite saves the search through the items. The general picture serves both when no
  // item has this effect and when the item yields no icon.
  const Item* item = sprite ? nullptr : ItemOf(*_potion);
  if (item) sprite = IServiceLocator::Instance->ResourceManager()->GetItemIcon(item->ItemId, item->DecorId);
  if (!sprite) sprite = Engine::Resources::Load<Engine::Sprite>("Ui/HudEffects");
  name->SetText(GetDescription());
  icon->SetPicture(std::move(sprite));
  UpdateDuration();
  Object().SetActive(true);
  StartRoutine(Refresh());
}

void EffectBanner::Hide() {
  Object().SetActive(false);
  // HideBanner compares potions, so a hidden banner must not keep its old one, or it could be
  // found in place of a visible one.
  _potion = nullptr;
}

std::string EffectBanner::GetDescription() const {
  if (!_potion) {
    Core::DebugQel::LogError("Potion is null!");
    return {};
  }
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  // These three have texts of their own and need no item. Only level 2 is marked: Haste at level 2
  // gets its name with " 2", at level 1 the bare name.
  const UIElement name = _potion->PotionType == PotionType::Haste        ? UIElement::Haste
                         : _potion->PotionType == PotionType::Absorption ? UIElement::AbsorptionDescription
                         : _potion->PotionType == PotionType::Hunger     ? UIElement::HungerEffectTitle
                                                                         : UIElement::None;
  if (name != UIElement::None) return texts.GetDescription(name) + (_potion->Lvl == 2 ? " 2" : "");
  const Item* item = ItemOf(*_potion);
  if (!item) return {};
  // Arrows, food and beacons work for another time than the potion.
  const bool isAsLong = GetPotionDuration(_potion->PotionType, _potion->Lvl, false) == _potion->FullDuration;
  // A status effect gets no duration in its text even when both times agree.
  return Quarvo::GetDescription(*item, texts,
                                isAsLong && !_potion->IsStatusEffect ? CustomItemDescriptionType::None
                                                                     : CustomItemDescriptionType::HidePotionDuration);
}

std::string EffectBanner::GetTime(int64_t ticks) {
  // 1260 ticks give 63 seconds, shown as "1:03". Halves go to the even second by default: 10 ticks
  // (0.5 s) show 0:00, 30 ticks (1.5 s) show 0:02. There are no hours, so 72000 ticks show 60:00.
  const int seconds = int(std::nearbyint(double(ticks) * SECONDS_PER_TICK));
  return FillText("{0}:{1:D2}", {seconds / 60, seconds % 60});
}

void EffectBanner::UpdateDuration() {
  // Refresh has no end of its own, and Hide may have dropped the potion since its last turn.
  if (!_potion) return;
  _progressBar->SetProgress(float(_potion->Duration), float(_potion->FullDuration));
  _progressBar->UpdateText(GetTime(_potion->Duration));
}

Engine::Routine EffectBanner::Refresh() {
  for (;;) {
    UpdateDuration();
    co_await Engine::Seconds(1);
  }
}

// --- The list of effects

void EffectsPanel::Open(PanelParams options) {
  // Read before the options are moved on to Panel::Open. With the wrong kind of options it throws
  // while the panel is still closed.
  const auto effects = As<EffectsPanelOptions>(options);
  if (!effects) throw std::invalid_argument("This screen shows somebody's effects");
  Panel::Open(std::move(options));
  if (effects->Effects)
    for (const PotionPtr& potion : effects->Effects->Potions()) ShowBanner(potion);
  ShowWhetherEmpty();
  if (!effects->Effects) return;
  // Subscribed after the first banners are made, and only with a list of effects;
  // OnPotionEffectChanged relies on that when it uses the list without a test.
  WhileOpen(effects->Effects->PotionEffectChanged.Subscribe(
      [this](Potion& potion, bool active, int count) { OnPotionEffectChanged(potion, active, count); }));
}

void EffectsPanel::Close(bool bySystemButton) {
  // Frees the banners for the next opening, which may show the effects of somebody else.
  for (const auto& banner : _banners)
    if (banner) banner->Hide();
  Panel::Close(bySystemButton);
}

void EffectsPanel::OnPotionEffectChanged(Potion& potion, bool active, int) {
  if (!active) HideBanner(potion);
  const auto effects = As<EffectsPanelOptions>(Options());
  // The event brings a bare reference, but a banner holds a PotionPtr, so the pointer to the same
  // object is looked up in the list. An effect that is no longer in the list gets no banner.
  for (const PotionPtr& each : effects->Effects->Potions())
    if (active && each.get() == &potion) ShowBanner(each);
  ShowWhetherEmpty();
}

void EffectsPanel::ShowWhetherEmpty() const {
  // Without a single banner this is true as well, so an empty list shows "None".
  SetShown("None", std::ranges::none_of(_banners, [](const auto& banner) { return banner->Object().IsActive(); }));
}

void EffectsPanel::ShowBanner(const PotionPtr& potion) {
  // Takes the first hidden banner and makes a new one only when all are in use. If the grid or the
  // template is missing, the effect is left out.
  auto free = std::ranges::find_if(_banners, [](const auto& banner) { return !banner->Object().IsActive(); });
  if (free == _banners.end()) {
    Engine::ObjectRef grid;
    Bind("Grid", grid);
    const auto source = Engine::Resources::Load<Engine::Template>("UI/EffectBanner");
    if (!grid || !source) return;
    _banners.push_back(Engine::Instantiate(*source, grid)->Add<EffectBanner>());
    // push_back may have moved the elements, so the iterator is taken anew.
    free = _banners.end() - 1;
  }
  Engine::SpritePtr sprite;
  // Other effects pass a null sprite, and Show picks the picture.
  if (potion->PotionType == PotionType::Haste) sprite = Engine::Resources::Load<Engine::Sprite>("Ui/HudFlash");
  if (potion->PotionType == PotionType::Absorption) sprite = Engine::Resources::Load<Engine::Sprite>("Ui/HudHeart");
  (*free)->Show(potion, std::move(sprite));
}

void EffectsPanel::HideBanner(const Potion& potion) {
  // Compares type and level and not the address, so another object for the same effect finds the
  // banner too.
  const auto shown = std::ranges::find_if(_banners, [&](const auto& banner) {
    const PotionPtr& other = banner->Potion();
    return other && other->PotionType == potion.PotionType && other->Lvl == potion.Lvl;
  });
  if (shown == _banners.end()) return;
  (*shown)->Hide();
  Engine::SceneObject& object = (*shown)->Object();
  // Moves the hidden banner behind its siblings, to index 3 of four, so the visible ones stay
  // together. The order in _banners does not change.
  object.SetSiblingIndex(object.Parent()->ChildCount() - 1);
}

}  // namespace Qel::Quarvo
