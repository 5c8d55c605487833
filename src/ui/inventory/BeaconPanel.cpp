/*
 * Lets a player pick the powers of a beacon and buy them with one piece of payment. Opening ties
 * the screen to a BeaconInfo; when that raises its change event, the info is fetched again by
 * position and the toggles go back to what the beacon has. Clicks on the toggles change the choice
 * and the names on show, and the beacon hears of them when Enable is pressed. Several methods read
 * _beaconInfo without a null check, so Watch has to come before InitToggles. The payment stays in
 * _payment until a purchase succeeds or it is taken out.
 */
#include "ui/inventory/BeaconPanel.h"

#include <stdexcept>

#include "engine/ui/Layouts.h"
#include "engine/ui/RectNode.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/AspectRatioHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

struct Power {
  ItemId Icon;
  KitloCore::PotionType Potion;  // the power shows this potion's name
};
// The row number is the value of the effect: toggle numbers are cast to BeaconStatusEffectType and
// effects back to rows, so the order here must match the values of that enum.
constexpr Power POWERS[] = {{ItemId::Sugar, KitloCore::PotionType::Swiftness},
                            {ItemId::Golden_Pickaxe, KitloCore::PotionType::Haste},
                            {ItemId::Iron_Chestplate, KitloCore::PotionType::Absorption},
                            {ItemId::Rabbit_s_Foot, KitloCore::PotionType::Leaping},
                            {ItemId::Iron_Sword, KitloCore::PotionType::Strength},
                            {ItemId::Golden_Apple, KitloCore::PotionType::Regeneration}};
constexpr int PRIMARY_EFFECTS = 5;    // what follows is a secondary one
constexpr int NEEDED_FOR_SECOND = 4;  // the layers of a whole pyramid

}  // namespace

void BeaconPanel::OnCreate() {
  StationScreen::OnCreate();
  _consumableItem = AddSlot("Payment");
  Bind("Secondary2/Picture", _imageFromPrimary);
  // Joins one toggle to its list and its handler. Air means that the toggle has no fixed picture,
  // so none is bound here.
  const auto bind = [this](const std::string& name, ItemId icon, Toggles& toggles, auto clicked) {
    Engine::Ref<Engine::Toggle> toggle;
    Engine::Ref<Engine::Image> image;
    Bind(name, toggle);
    if (icon != ItemId::Air) {
      Bind(name + "/Picture", image);
      image->SetPicture(_container.ResourceManager()->GetItemIcon(icon));
    }
    // Read before push_back, so it is the index of this toggle in its list: Primary1 gets 0,
    // Primary5 gets 4.
    const int number = int(toggles.size());
    WhileThere(toggle->Changed.Subscribe([this, clicked, number](bool on) { (this->*clicked)(on, number); }));
    toggles.push_back(toggle);
  };
  for (int i = 0; i < PRIMARY_EFFECTS; ++i)
    bind("Primary" + std::to_string(i + 1), POWERS[i].Icon, _primaryToggles, &BeaconPanel::OnPrimaryToggleClicked);
  bind("Secondary1", POWERS[PRIMARY_EFFECTS].Icon, _secondaryToggles, &BeaconPanel::OnSecondaryToggleClicked);
  // Its picture is _imageFromPrimary, which ShowPowers changes along with the chosen primary
  // power.
  bind("Secondary2", ItemId::Air, _secondaryToggles, &BeaconPanel::OnSecondaryToggleClicked);
  OnClick("Enable", [this] { OnEnableButtonClick(); });
  OnClick("Disable", [this] { OnDisableButtonClick(); });
}

void BeaconPanel::Open(PanelParams options) {
  const auto record = As<BeaconPanelOptions>(options);
  if (!record || !record->BeaconInfo || !record->Player) throw std::invalid_argument("There is no beacon to open");
  const KitloCore::Vector3iD& place = record->BeaconInfo->WorldPos;
  // Tested before ItemsScreen::Open, so a beacon that is no longer there throws before the screen
  // opens.
  if (_container.World()->GetBlock(place.Dim, place.Pos).ItemId() != ItemId::Beacon)
    throw SubjectGone("The beacon has gone");
  ItemsScreen::Open(std::move(options));
  ShowTitle({}, UIElement::BeaconHeader);
  KeepNear(*record->Player, record->BeaconInfo->WorldPos.Pos);
  Watch(record->BeaconInfo);
  OpenSlots(*record->Player, _consumableItem);
  InitToggles();
}

void BeaconPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  StationScreen::Close(bySystemButton);
  _changes.Clear();
  // The info moves to _infoBefore instead of being dropped, since the closing can come out of
  // OnBeaconParametersChanged while that very object is still raising its event.
  _infoBefore = std::exchange(_beaconInfo, nullptr);
}

// On a wide screen there is room for the long names of powers.
void BeaconPanel::AdjustForScreen() {
  StationScreen::AdjustForScreen();
  constexpr float NARROWEST = 640, WIDE = 744, HEIGHT = 224, WINDOW = 1408;
  Engine::Ref<Engine::GridLayout> grid;
  Bind("Grid", grid);
  GridCellSizeResolver::AdjustGridSize(*grid, GridCellSizeResolver::TallAndWide({NARROWEST, HEIGHT}, {WIDE, HEIGHT}));
  Engine::Ref<Engine::RectNode> window;
  Bind("Window", window);
  // The window grows by as much as a cell does: with cells of 744 it is 1408 + 744 - 640 = 1512
  // wide, with cells of 640 it stays at 1408.
  window->SetSize({WINDOW + grid->CellSize.x - NARROWEST, window->Size().y});
}

// --- The beacon

void BeaconPanel::Watch(std::shared_ptr<BeaconInfo> info) {
  // The old subscription goes first, so that just the info in _beaconInfo can call back. The new
  // info must not be null, as its event is subscribed to at once.
  _changes.Clear();
  _infoBefore = std::exchange(_beaconInfo, std::move(info));
  _changes.Add<&BeaconPanel::OnBeaconParametersChanged>(_beaconInfo->BeaconParametersChanged, this);
}

// Asks the manager anew, since the beacon may have another info object by now, or none, and then
// the screen is taken away. InitToggles drops a choice that was not bought yet.
void BeaconPanel::OnBeaconParametersChanged() {
  if (!_beaconInfo) return;
  std::shared_ptr<BeaconInfo> info = _container.BeaconManager()->GetBeaconInfo(_beaconInfo->WorldPos);
  if (!info) return UIManager::Instance().TakeAway(TYPE);
  Watch(std::move(info));
  InitToggles();
}

// --- Powers

void BeaconPanel::InitToggles() {
  _activePrimaryEffect = _beaconInfo->PrimaryEffect;
  _activeSecondaryEffect = _beaconInfo->SecondaryEffect;
  // The toggles all go off before the active ones go on, so nothing of an earlier choice or
  // another beacon stays lit.
  for (const Toggles* toggles : {&_primaryToggles, &_secondaryToggles})
    for (const auto& toggle : *toggles) toggle->SetSilently(false);
  // at() throws for a value without a primary toggle, such as 5.
  if (_activePrimaryEffect != BeaconStatusEffectType::None)
    _primaryToggles.at(size_t(_activePrimaryEffect))->SetSilently(true);
  // A secondary effect other than Regeneration is the primary power at its second level, hence
  // toggle 1.
  if (_activeSecondaryEffect != BeaconStatusEffectType::None)
    _secondaryToggles[_activeSecondaryEffect == BeaconStatusEffectType::Regeneration ? 0 : 1]->SetSilently(true);
  CheckBeaconLevel(_beaconInfo->Level);
  ShowPowers();
}

void BeaconPanel::SetToggleInteractability(const Engine::Ref<Engine::Toggle>& toggle, bool on) {
  toggle->SetInteractable(on);
  toggle->Object().Child("Picture")->Find<Engine::Image>()->SetAlpha(on ? 1 : 0.3f);
}

void BeaconPanel::CheckBeaconLevel(int level) {
  // The level that each primary power needs. At level 2 the first four can be chosen, at level 3
  // all five, while the secondary ones wait for level 4.
  constexpr int NEEDED[PRIMARY_EFFECTS] = {1, 1, 2, 2, 3};
  for (int i = 0; i < PRIMARY_EFFECTS; ++i) SetToggleInteractability(_primaryToggles[size_t(i)], level >= NEEDED[i]);
  for (const auto& toggle : _secondaryToggles) SetToggleInteractability(toggle, level >= NEEDED_FOR_SECOND);
  SetInteractable("Enable", level > 0);
  SetShown("Second", level > 0);
  SetShown("Missing", level == 0);
}

std::string BeaconPanel::NameOf(BeaconStatusEffectType effect) const {
  // None has no row in POWERS, so it must return before the lookup.
  if (effect == BeaconStatusEffectType::None) return {};
  // This power and the next have texts of their own, so the potion in their rows is not searched
  // for.
  if (effect == BeaconStatusEffectType::Haste) return Text(UIElement::Haste);
  if (effect == BeaconStatusEffectType::Resistance) return Text(UIElement::AbsorptionDescription);
  // The name is borrowed from the first equipment item with that potion type. If no item has it,
  // the name is empty.
  for (const Item* item : ItemSet::GetEquipmentItems())
    if (item->ItemProperties.Potion.PotionType == POWERS[int(effect)].Potion)
      return GetDescription(*item, *_container.LocalizationController(), CustomItemDescriptionType::HidePotionDuration);
  return {};
}

// Names what the beacon would give. On a whole pyramid that is Regeneration, or else the first power at its second
// level.
void BeaconPanel::ShowPowers() {
  const bool hasPrimary = _activePrimaryEffect != BeaconStatusEffectType::None;
  const bool hasRegeneration = _activeSecondaryEffect == BeaconStatusEffectType::Regeneration;
  // At level 4 with Strength chosen and no Regeneration, the second name is the first one with a 2
  // behind it. At level 3 it is empty.
  const bool isDoubled = hasPrimary && !hasRegeneration && _beaconInfo->Level >= NEEDED_FOR_SECOND;
  _imageFromPrimary->Object().SetActive(hasPrimary);
  if (hasPrimary)
    _imageFromPrimary->SetPicture(_container.ResourceManager()->GetItemIcon(POWERS[int(_activePrimaryEffect)].Icon));
  SetText("PrimaryName", NameOf(_activePrimaryEffect));
  SetText("SecondaryName", isDoubled         ? NameOf(_activePrimaryEffect) + " 2"
                           : hasRegeneration ? NameOf(_activeSecondaryEffect)
                                             : std::string());
}

void BeaconPanel::OnPrimaryToggleClicked(bool active, int number) {
  if (active) {
    _activePrimaryEffect = BeaconStatusEffectType(number);
    if (_beaconInfo->Level >= NEEDED_FOR_SECOND && _activeSecondaryEffect != BeaconStatusEffectType::Regeneration)
      _secondaryToggles[1]->SetSilently(true);
  }
  ShowPowers();
}

void BeaconPanel::OnSecondaryToggleClicked(bool active, int number) {
  // Number 0 is Regeneration; number 1 repeats the primary power, which is how its second level is
  // expressed.
  if (active) _activeSecondaryEffect = number == 0 ? BeaconStatusEffectType::Regeneration : _activePrimaryEffect;
  ShowPowers();
}

// --- Payment

bool BeaconPanel::Takes(const Item& item) const {
  using enum KitloCore::ItemId;
  return item.ItemId == Diamond || item.ItemId == Iron_Ingot || item.ItemId == Gold_Ingot || item.ItemId == Emerald;
}

// Takes one piece, whatever the count: of a stack of 64 it keeps a clone with a count of 1 and
// returns 1, the number taken. With a payment already there it returns 0. The given stack is not
// reduced here.
int BeaconPanel::Put(const ItemPtr& item, int, bool) {
  if (_payment) return 0;
  _payment = item->Clone();
  _payment->SetStackCount(1);
  return 1;
}

std::vector<ItemPtr> BeaconPanel::TakeUnsaved() {
  // The exchange empties _payment while handing it out, so the same piece cannot be given back
  // twice.
  return _payment ? std::vector{std::exchange(_payment, nullptr)} : std::vector<ItemPtr>();
}

void BeaconPanel::ShowSlots() { Show(_consumableItem, _payment, ItemId::Diamond); }

// Buys the chosen powers. A beacon that shines must be switched off first. Both steps tell the screen of a change,
// which forgets what the player has chosen.
void BeaconPanel::OnEnableButtonClick() {
  const BeaconStatusEffectType primary = _activePrimaryEffect, secondary = _activeSecondaryEffect;
  if (!_payment || primary == BeaconStatusEffectType::None) return;
  // A copy, not a reference: the change events can replace _beaconInfo, and both calls need the
  // position.
  const KitloCore::Vector3iD place = _beaconInfo->WorldPos;
  _container.BeaconManager()->DisableBeacon(place);
  // On a refusal this returns before the payment is spent and the screen is left.
  if (!_container.BeaconManager()->EnableBeacon(place, primary, secondary)) return;
  // Cleared before Leave closes the screen, so that HasUnsaved is false and TakeUnsaved has
  // nothing to hand back.
  _payment = nullptr;
  Leave(UIElement::BeaconEnabled);
}

void BeaconPanel::OnDisableButtonClick() {
  _container.BeaconManager()->DisableBeacon(_beaconInfo->WorldPos);
  Leave(UIElement::BeaconDisabled);
}

void BeaconPanel::Leave(UIElement message) {
  UIManager& screens = UIManager::Instance();
  screens.Show(PanelType::AlertPanel, AlertPanelOptions(Text(message)));
  screens.CloseIfActive(TYPE);
}

}  // namespace Qel::Quarvo
