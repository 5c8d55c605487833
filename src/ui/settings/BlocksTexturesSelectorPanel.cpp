/*
 * Lets the player change the textures of the blocks by buttons or a dropdown. Every choice of a
 * variant goes through ChangeTo, which starts loading its bundle; OnBundleLoaded then builds the
 * look and applies it to the WorldObjects. _loading holds the request meanwhile and makes further
 * choices wait for nothing: they are dropped. The current look is always asked of the
 * WorldObjects, and the dropdown is set to match it.
 */
#include "ui/settings/BlocksTexturesSelectorPanel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

// OWN_LOOK is the id that CurrentId gives when no other look is set; ResetToDefault and SwitchBack
// recognise the default by it.
constexpr const char *OWN_LOOK = "0", *LOOK_ASSET = "BlockTextureMaterials";

IServiceLocator& Services() { return *IServiceLocator::Instance; }

}  // namespace

// --- Looks of the blocks

bool BlockTextureSet::SetField(std::string_view name, std::string_view value) {
  const std::pair<std::string_view, std::string*> fields[] = {
      {"Id", &_id},     {"Name", &_name}, {"Blocks", &_blocks},    {"Water", &_water},
      {"Lava", &_lava}, {"Fire", &_fire}, {"Painting", &_painting}};
  const auto field = std::ranges::find(fields, name, &std::pair<std::string_view, std::string*>::first);
  // An unknown name changes nothing, and false tells the caller so.
  if (field == std::end(fields)) return false;
  *field->second = value;
  return true;
}

std::shared_ptr<const BlockTextureMaterials> BlockTextureSet::Make(IAssetBundleManager& bundles,
                                                                   const AssetBundleVariantType& bundle,
                                                                   const BlockTextureMaterials& other) const {
  // Begins as a copy of the other look, so a texture that has no name here or is not in the bundle
  // stays as it was there.
  auto look = std::make_shared<BlockTextureMaterials>(other);
  look->Id = _id;
  look->Name = _name;
  const auto take = [&](const std::string& name, Engine::TexturePtr& texture) {
    if (name.empty()) return;
    if (auto found = bundles.GetAssetFromBundle<Engine::Texture>(bundle, name)) texture = std::move(found);
  };
  take(_blocks, look->BlockTexture);
  take(_water, look->Water);
  take(_lava, look->Lava);
  take(_painting, look->Painting);
  take(_fire, look->Fire);
  return look;
}

// --- The panel

void BlocksTexturesSelectorPanel::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Variants", _textureVariantsDropdown);
  BoolPrefComponent& isWanted = PrefsManager::I().BlocksTexturePanelIsActive;
  _subscriptions.Add<&BlocksTexturesSelectorPanel::OnSwitched>(isWanted.ValueChanged, this);
  // ValueChanged reports later changes only, so the present value is applied by hand.
  OnSwitched(isWanted.Get());
  Start();
}

void BlocksTexturesSelectorPanel::OnSwitched(const bool& on) {
  // Switches only the frame, so the panel itself stays active while it is hidden.
  if (const Engine::ObjectRef frame = Engine::FindPart(Engine::ObjectRef(&Object()), "Frame")) frame->SetActive(on);
}

void BlocksTexturesSelectorPanel::Start() {
  IAssetBundleManager* bundles = Services().AssetBundleManager();
  if (bundles) _availableVariants = bundles->GetVariants(AssetBundleType::BlockTextures);
  // Nothing is connected without variants. ShowNext and ShowPrevious rely on this when they divide
  // by the number of variants.
  if (_availableVariants.empty()) return;
  const std::pair<const char*, void (BlocksTexturesSelectorPanel::*)()> buttons[] = {
      {"Default", &BlocksTexturesSelectorPanel::ResetToDefault},
      {"Next", &BlocksTexturesSelectorPanel::ShowNext},
      {"Previous", &BlocksTexturesSelectorPanel::ShowPrevious},
      {"Switch", &BlocksTexturesSelectorPanel::SwitchBack}};
  for (const auto& [name, run] : buttons) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(Engine::ObjectRef(&Object()), name, button);
    // The method pointer is copied into the lambda, since the table ends with this method. A
    // button that is absent is skipped.
    if (button) _clicks.push_back(button->Clicked.Subscribe([this, run = run] { (this->*run)(); }));
  }
  _labels = _availableVariants;
  // From here on a label stands one place behind its variant: variant 0 is entry 1, and entry 0 is
  // the default.
  _labels.insert(_labels.begin(), "Default");
  _textureVariantsDropdown->SetEntries(_labels);
  _textureVariantsDropdown->SetSilently(-1);
  _clicks.push_back(_textureVariantsDropdown->Changed.Subscribe([this](int entry) { OnChosen(entry); }));
  _subscriptions.Add<&BlocksTexturesSelectorPanel::OnBundleLoaded>(bundles->BundleLoadingFinished, this);
}

std::string BlocksTexturesSelectorPanel::CurrentId() const {
  const auto& look = Services().WorldObjects()->BlockTextureMaterialsCurrent();
  return look ? look->Id : OWN_LOOK;
}

int BlocksTexturesSelectorPanel::IndexOfCurrent() const {
  const auto found = std::ranges::find(_availableVariants, CurrentId());
  // Compares the id of the look with the names of the variants, so the Id in a BlockTextureSet has
  // to equal the variant of its bundle. Otherwise the look counts as -1, like the default.
  return found == _availableVariants.end() ? -1 : int(found - _availableVariants.begin());
}

// An index of -1 becomes entry 0, "Default", and variant 2 becomes entry 3.
void BlocksTexturesSelectorPanel::ShowCurrent() { _textureVariantsDropdown->SetSilently(IndexOfCurrent() + 1); }

// --- Choosing a look; nothing happens while one is being loaded

void BlocksTexturesSelectorPanel::ResetToDefault() {
  if (_loading || CurrentId() == OWN_LOOK) return;
  _prevTextureVariant = CurrentId();
  // The world goes back to its own textures before the bundles are unloaded; the other way round
  // it would still be using theirs.
  Services().WorldObjects()->ResetToDefaultBlocksTexture();
  ShowCurrent();
  Services().AssetBundleManager()->UnloadAllAssets(AssetBundleType::BlockTextures);
}

void BlocksTexturesSelectorPanel::ShowNext() {
  if (_loading) return;
  _prevTextureVariant = CurrentId();
  // With three variants, the default (-1) leads to 0, and 2 leads to 3 % 3 = 0. The default itself
  // is not part of the round.
  ChangeTo(_availableVariants[size_t(IndexOfCurrent() + 1) % _availableVariants.size()]);
}

void BlocksTexturesSelectorPanel::ShowPrevious() {
  if (_loading) return;
  _prevTextureVariant = CurrentId();
  const int count = int(_availableVariants.size());
  // With three variants, 0 leads to 5 % 3 = 2. Adding the count twice keeps the sum from falling
  // below zero: with a single variant, -1 gives 0.
  ChangeTo(_availableVariants[size_t((IndexOfCurrent() + count - 1 + count) % count)]);
}

void BlocksTexturesSelectorPanel::SwitchBack() {
  if (_loading || _prevTextureVariant == CurrentId()) return;
  if (_prevTextureVariant == OWN_LOOK) return ResetToDefault();
  // Takes the earlier look and stores the current one in its place, so pressing again returns:
  // from B with A stored it loads A and stores B.
  ChangeTo(std::exchange(_prevTextureVariant, CurrentId()));
}

void BlocksTexturesSelectorPanel::OnChosen(int entry) {
  // The dropdown already shows the new entry, so it is set back to the look in use.
  if (_loading) return ShowCurrent();
  if (entry == 0) return ResetToDefault();
  if (entry > 0 && _availableVariants[size_t(entry) - 1] != CurrentId())
    ChangeTo(_availableVariants[size_t(entry) - 1]);
}

void BlocksTexturesSelectorPanel::ChangeTo(const std::string& variant) {
  // Set before LoadBundle, so that OnBundleLoaded recognises the request even if it ends within
  // that call.
  _loading = std::make_shared<AssetBundleVariantType>(AssetBundleType::BlockTextures, variant);
  Services().AssetBundleManager()->LoadBundle(_loading);
}

void BlocksTexturesSelectorPanel::OnBundleLoaded(const BundleRequest& bundle, bool success) {
  if (!_loading || bundle != _loading) return;
  // Released before the work below, so a failed load or an exception does not block later choices.
  _loading = nullptr;
  IAssetBundleManager& bundles = *Services().AssetBundleManager();
  WorldObjects& objects = *Services().WorldObjects();
  try {
    // After a failure the source is null and the steps below are skipped; the old look stays, and
    // ShowCurrent sets the dropdown back to it.
    const auto source = success ? bundles.GetAssetFromBundle<Engine::Template>(*bundle, LOOK_ASSET) : nullptr;
    const Engine::ObjectRef object = source ? Engine::Instantiate(*source) : nullptr;
    if (const auto look = object ? object->Find<BlockTextureSet>() : nullptr) {
      // The object made from the template serves only to read its BlockTextureSet and is destroyed
      // below.
      const auto set = look->Make(bundles, *bundle, *objects.BlockTextureMaterialsDefault());
      const auto place = std::ranges::find(_availableVariants, bundle->Variant);
      // The proper name of a look is known only after loading, so until then its entry shows the
      // name of the variant.
      if (place != _availableVariants.end()) _labels[size_t(place - _availableVariants.begin()) + 1] = set->Name;
      _textureVariantsDropdown->SetEntries(_labels);
      objects.ApplyBlocksTextureChanges(set);
    }
    if (object) Engine::Destroy(object);
  } catch (const std::exception& failure) {
    Core::DebugQel::LogException(failure);
  }
  ShowCurrent();
}

}  // namespace Qel::Quarvo
