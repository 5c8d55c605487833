#include "ui/items/ItemsScreen.h"

#include "mechanics/tiles/ITileEntity.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ItemsScreen::Open(PanelParams options) {
  _tracker.reset();
  _isGone = false;
  Panel::Open(std::move(options));
}

void ItemsScreen::Close(bool bySystemButton) {
  _tracker.reset();
  Panel::Close(bySystemButton);
}

void ItemsScreen::KeepNear(IClientPlayerController& player, Vector3i blockPos) {
  _tracker = std::make_unique<PlayerPositionTracker>(player, blockPos,
                                                     [type = Type()] { UIManager::Instance().TakeAway(type); });
}

void ItemsScreen::KeepNear(IClientPlayerController& player, Entity& cart) {
  _tracker =
      std::make_unique<PlayerPositionTracker>(player, cart, [type = Type()] { UIManager::Instance().TakeAway(type); });
}

void ItemsScreen::CloseWith(ITileEntity& block, UIElement kind) {
  WhileOpen(block.Disposed.Subscribe([this, kind] {
    if (!std::exchange(_isGone, true)) StartRoutine(Leave(kind));
  }));
}

void ItemsScreen::ShowBlock(IClientPlayerController& player, ITileEntity& block, UIElement kind) {
  ShowTitle(block.TileName, kind);
  KeepNear(player, block.WorldPos());
  CloseWith(block, kind);
}

// Closes the screen when its block has gone, but a frame later, since the block is just being removed. A block that
// goes with its whole world, as when the host of a guest vanishes, is not worth a notice.
Engine::Routine ItemsScreen::Leave(UIElement kind) {
  co_await Engine::NextFrame();
  if (!_container.IsSwitching()) {
    PopUpNotificationPanelOptions notice;
    notice.Text = FillText(Text(UIElement::TileEntityDestroyed), {Text(kind)});
    UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
  }
  UIManager::Instance().TakeAway(Type());  // and with it this routine
}

std::string ItemsScreen::Text(UIElement element) const {
  return _container.LocalizationController()->GetDescription(element);
}

void ItemsScreen::ShowTitle(const std::string& givenName, UIElement kind) const {
  givenName.empty() ? SetText("Title", Text(kind)) : SetPlainText("Title", givenName);
}

}  // namespace Qel::Quarvo
