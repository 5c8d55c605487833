/*
 * Gives two standing characters their use: one opens an item shop, the other an upgrade panel. In
 * both, the offered action depends on the player's reach, and using it asks for that offer again
 * before a panel is filled from Config and shown.
 */
#include "entities/species/village/StillHuman.h"

#include "entities/views/BodyTextures.h"
#include "entities/views/EntityGo.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

void Shopkeeper::InitView() {
  StillHuman::InitView();
  // The texture is set after the common view setup, and only if there is a view to carry it.
  if (EntityGo* view = Creature()->View()) SetTraderTexture(EntityId::Butcher, IsAdult(), *view);
}

UIElement Shopkeeper::GetUsableActionCore(const ItemPtr&, IPlayerController* player) {
  return IsInReach(player) ? UIElement::ItemShopTitle : UIElement::None;
}

void Shopkeeper::DoUsableActionCore(const ItemPtr& item, IPlayerController* player) {
  // Reach is tested anew at the moment of use, and without a UI manager nothing happens.
  if (GetUsableActionCore(item, player) != UIElement::ItemShopTitle || !_container.UIManager()) return;
  ItemShopPanelOptions options;
  options.Player = _container.Network()->PlayerManager().GetLocalPlayer();
  options.Items = Config();
  _container.UIManager()->Show(PanelType::ItemShopEggWarsPanel, std::move(options));
}

UIElement Distributor::GetUsableActionCore(const ItemPtr&, IPlayerController* player) {
  return IsInReach(player) ? UIElement::UpgradeButton : UIElement::None;
}

void Distributor::DoUsableActionCore(const ItemPtr& item, IPlayerController* player) {
  if (GetUsableActionCore(item, player) != UIElement::UpgradeButton || !_container.UIManager()) return;
  UpgradeDistributorPanelOptions options;
  options.Player = _container.Network()->PlayerManager().GetLocalPlayer();
  // The panel gets a shared object of its own, built from Config, so it does not depend on a
  // reference into this creature.
  options.DistributorData = std::make_shared<KitloCore::DistributorData>(Config());
  _container.UIManager()->Show(PanelType::UpgradeDistributorPanel, std::move(options));
}

}  // namespace Qel::Quarvo
