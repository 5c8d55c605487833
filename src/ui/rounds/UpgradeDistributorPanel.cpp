/*
 * Shows what one distributor gives and lets the player raise its tier. Open takes the options with
 * the player and the distributor data and fills the texts and the picture. From then on
 * CheckUpgrade runs again at each change of the backpack and switches between the button and the
 * note that it is not enough. Upgrade hands the request to the player object and goes back.
 */
#include "ui/rounds/UpgradeDistributorPanel.h"

#include <stdexcept>

#include "engine/ui/Image.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/rounds/DistributorTexts.h"

namespace Qel::Quarvo {

void UpgradeDistributorPanel::OnCreate() {
  InnerPanels.emplace_back(PanelType::HotbarPanel, InnerPanelContainer());
  OnClick("UpgradeButton", [this] { Upgrade(); });
  OnClick("Cancel", [] { UIManager::Instance().RaiseBackClicked(); });
}

void UpgradeDistributorPanel::Open(PanelParams options) {
  const auto wanted = As<UpgradeDistributorPanelOptions>(options);
  // Checked before anything changes: when the throw comes, the base class has not opened the panel
  // and _options still holds its old value.
  if (!wanted || !wanted->Player || !wanted->DistributorData) throw SubjectGone("There is nothing to upgrade");
  // OpenInnerPanels and CheckUpgrade read _options without a null check, so it is set before the
  // base class opens the panel.
  _options = wanted;
  Panel::Open(std::move(options));
  const DistributorData& data = *_options->DistributorData;
  for (auto* changed : {&_options->Player->Backpack()->ItemAdded, &_options->Player->Backpack()->ItemRemoved})
    WhileOpen(changed->Subscribe([this](const ItemPtr&, int, bool) { CheckUpgrade(); }));

  const ILocalizationController& texts = *_container.LocalizationController();
  SetText("Info", InfoOf(data, texts));
  // With Tier 3 of MaxTier 3 the message takes the place of the upgrade and the cost stays empty;
  // with Tier 2 the cost is shown.
  const bool isHighest = data.Tier >= data.MaxTier;
  SetShown("Upgrade", !isHighest);
  SetShown("MaxLevel", isHighest);
  SetText("MaxLevel", "@MaxLevelMessage");
  SetText("Upgrade/Cost",
          isHighest ? "" : FillText(texts.GetDescription(UIElement::UpgradeCostMessage), {data.UpgradeCost}));
  Engine::Ref<Engine::Image> icon;
  Bind("Upgrade/Icon", icon);
  icon->SetPicture(_container.ResourceManager()->GetItemIcon(data.Item, data.DecorId));
  CheckUpgrade();
}

void UpgradeDistributorPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  _options = nullptr;
}

void UpgradeDistributorPanel::OpenInnerPanels() {
  PlayerHUDPanelOptions hud;
  hud.Player = dynamic_cast<IClientPlayerController*>(_options->Player);
  if (hud.Player) UIManager::Instance().Show(PanelType::HotbarPanel, std::move(hud));
}

void UpgradeDistributorPanel::CheckUpgrade() const {
  const DistributorData& data = *_options->DistributorData;
  // At the highest tier both are hidden, whatever the backpack holds; below it exactly one of the
  // two is shown.
  const bool canRise = data.Tier < data.MaxTier, canPay = CanPay(data, *_options->Player->Backpack());
  SetShown("UpgradeButton", canRise && canPay);
  SetShown("NotEnough", canRise && !canPay);
}

void UpgradeDistributorPanel::Upgrade() {
  // The request goes first: going back can close the panel, and Close drops _options.
  _options->Player->InitializeDistributorUpgrade(*_options->DistributorData);
  UIManager::Instance().RaiseBackClicked();
}

}  // namespace Qel::Quarvo
