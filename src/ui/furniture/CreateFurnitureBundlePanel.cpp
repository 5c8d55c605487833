/*
 * Packs the furniture chosen in the inventory into a bundle, lets the player name it, and saves it
 * on the device, with an upload to follow if wanted. Open() takes the shared selection from the
 * options and has the bundle made from its ids. Save and Upload both go through CheckName() and
 * SaveLocally(), so nothing is uploaded that was not saved first. Success ends in Leave(), which
 * still needs the selection that Close() lets go of.
 */
#include "ui/furniture/CreateFurnitureBundlePanel.h"

#include <algorithm>
#include <stdexcept>

#include "content/catalogues/FurnitureBundleManager.h"
#include "engine/base/Words.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Device.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurniturePacks.h"

namespace Qel::Quarvo {

void CreateFurnitureBundlePanel::OnCreate() {
  Bind("Name", _nameInputField);
  Bind("Picture", _picture);
  WhileThere(_nameInputField->TextChanged.Subscribe([this](const std::string& name) { _furnitureName = name; }));
  OnClick("Back", [this] { _furnitureName.clear(); });  // the button itself leads back
  OnClick("Save", [this] {
    if (CheckName() && SaveLocally()) Leave();
  });
  OnClick("Upload", [this] { Upload(); });
}

std::string CreateFurnitureBundlePanel::TextForSocialSharing() const {
  return FillText(_container.LocalizationController()->GetDescription(UIElement::ShareTextCreateFurnitureBundlePanel),
                  {Engine::Device::Info().PackageId});
}

void CreateFurnitureBundlePanel::Open(PanelParams options) {
  const auto pack = As<CreateFurnitureBundlePanelOptions>(options);
  // Checked before Panel::Open(), so wrong options throw while this screen is still untouched.
  if (!pack || !pack->FurnitueOptions) throw std::invalid_argument("There is nothing to pack");
  Panel::Open(std::move(options));
  _options = pack->FurnitueOptions;
  _nameInputField->SetSilently(_furnitureName);
  _furniture = _container.FurnitureBundleManager()->CreateBundle(_options->SelectedIds, {});
  _picture->SetTexture(_furniture->Texture ? Engine::Texture::Create(*_furniture->Texture) : nullptr);
  SetShown("Upload", _container.Network()->FurnitureBundleController() != nullptr);
  _systemBackButtonEnabled = true;
}

void CreateFurnitureBundlePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  if (bySystemButton) _furnitureName.clear();
  _furniture = nullptr;
  _options = nullptr;
  _picture->SetTexture(nullptr);
  Panel::Close(bySystemButton);
}

// Whether the typed name can be used. When letters had to be replaced, the player sees the new name and presses again.
bool CreateFurnitureBundlePanel::CheckName() {
  const auto refuse = [this](UIElement why) {
    UIManager::Instance().Show(PanelType::AlertPanel,
                               AlertPanelOptions(_container.LocalizationController()->GetDescription(why)));
    return false;
  };
  const std::string name(Engine::Trim(_nameInputField->Text()));
  if (name.empty()) return refuse(UIElement::NameCantBeEmpty);
  std::string allowed = name;
  // Forbidden letters become blanks, and the ends are trimmed again: "Oak/Elm$" turns into "Oak
  // Elm". A lone "/" leaves an empty field, which the next press refuses as empty.
  std::ranges::replace_if(
      allowed, [](char letter) { return letter == '/' || letter == '$' || letter == 0; }, ' ');
  allowed = Engine::Trim(allowed);
  if (allowed == name) return true;
  _nameInputField->SetText(allowed);
  return refuse(UIElement::FurnitureBundleNameWasCorrected);
}

bool CreateFurnitureBundlePanel::SaveLocally() {
  // The flag is set before the write so that it is saved too. The typed name is forgotten last: if
  // saving throws, it is kept.
  return TryToSave([this] {
    _furniture->Name = _nameInputField->Text();
    _furniture->CanBeUploaded = true;
    FurnitureBundleManager::SaveBundle(*_furniture);
    _furnitureName.clear();
  });
}

// Returns to the screen from which the pack was begun.
void CreateFurnitureBundlePanel::Leave() {
  // Must come first: closing this screen runs Close(), which sets _options to null.
  _options->SelectedIds.clear();
  UIManager::Instance().CloseIfActive(TYPE);
  UIManager::Instance().CloseIfActive(PanelType::InventoryPanel);
}

void CreateFurnitureBundlePanel::Upload() {
  if (!CheckName() || !SaveLocally()) return;
  _systemBackButtonEnabled = false;
  UIManager::Instance().SpinnerPanel.Open();
  // The captured root is tested before any member is touched, since the answer may come after the
  // screen is gone. Success in an earlier phase is only progress and keeps the spinner; failure in
  // any phase ends the wait and leaves the screen open for another try.
  _container.FurnitureBundleManager()->UploadBundle(
      _furniture,
      [this, root = Root()](KitloCore::UploadSharedWorldPhase phase, bool success, bool, const std::string&) {
        if (!root) return;  // the world was left meanwhile
        if (success && phase != KitloCore::UploadSharedWorldPhase::Final) return;
        _systemBackButtonEnabled = true;
        UIManager::Instance().SpinnerPanel.Close();
        if (!success || !IsOpen()) return;
        Leave();
        UIManager::Instance().ShowNotice(UIElement::SharedFurnitureSuccessMessage);
      });
}

// Makes the same test as Open(), so Upload is pressed only where it is shown.
void CreateFurnitureBundlePanel::ClickConfirm() {
  PressPart(_container.Network()->FurnitureBundleController() ? "Upload" : "Save");
}

}  // namespace Qel::Quarvo
