// Tries other looks of the world's blocks while one plays: those that the bundle of block textures offers. A
// developer's tool over the world; seen while its preference is on. Main thread.
//
// A look is the template "BlockTextureMaterials" of a variant of that bundle:
//   <Object> <Component type="BlockTextureSet" Id="winter" Name="Winter" Blocks="Blocks.png"/> </Object>
// It names textures of the same bundle; what it leaves out stays as it is in the game's own look.
#pragma once

#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/DropDown.h"
#include "shell/ports/IAssetBundleManager.h"

namespace Qel::Quarvo {

struct BlockTextureMaterials;

class BlockTextureSet : public Engine::Component {
 public:
  bool SetField(std::string_view name, std::string_view value) override;
  std::shared_ptr<const BlockTextureMaterials> Make(IAssetBundleManager& bundles, const AssetBundleVariantType& bundle,
                                                    const BlockTextureMaterials& other) const;

 private:
  std::string _id, _name, _blocks, _water, _lava, _painting, _fire;
};

class BlocksTexturesSelectorPanel : public Engine::Component {
 public:
  void ResetToDefault();
  void ShowNext();
  void ShowPrevious();
  void SwitchBack();  // to the look before this one, and back again
  const Engine::Ref<Engine::DropDown>& Variants() const { return _textureVariantsDropdown; }

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  void OnSwitched(const bool& on);
  void Start();
  void OnChosen(int entry);
  void ChangeTo(const std::string& variant);
  void OnBundleLoaded(const BundleRequest& bundle, bool success);
  std::string CurrentId() const;
  int IndexOfCurrent() const;  // in the list of looks; -1: the game's own
  void ShowCurrent();

  Engine::Ref<Engine::DropDown> _textureVariantsDropdown;
  std::vector<std::string> _availableVariants, _labels;
  std::string _prevTextureVariant = "0";
  BundleRequest _loading;  // null: none
  std::vector<Engine::Subscription> _clicks;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
