// A screen in which items are moved. It lies over the blurred world and closes also with the key that opens the
// backpack. One that belongs to a block closes when the player walks away from it, and when it is gone: from that
// moment on it moves nothing. Main thread.
#pragma once

#include <memory>
#include <string>

#include "ui/framework/Panel.h"
#include "ui/items/PlayerPositionTracker.h"

namespace Qel::Quarvo {

class IServiceLocator;
class ITileEntity;
enum class UIElement : int32_t;

class ItemsScreen : public Panel {
 public:
  explicit ItemsScreen(IServiceLocator& container) : _container(container) {}

  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  std::string_view OpeningAction() const override { return "Inventory"; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void KeepNear(IClientPlayerController& player, Vector3i blockPos);
  void KeepNear(IClientPlayerController& player, Entity& cart);
  void CloseWith(ITileEntity& block, UIElement kind);  // closes when the block is destroyed, and tells the player
  void ShowBlock(IClientPlayerController& player, ITileEntity& block, UIElement kind);  // title, KeepNear, CloseWith
  bool IsGone() const { return _isGone; }  // the block has gone; the screen is about to close

  std::string Text(UIElement element) const;
  void ShowTitle(const std::string& givenName, UIElement kind) const;  // what the player called it, else what it is

  IServiceLocator& _container;

 private:
  Engine::Routine Leave(UIElement kind);

  std::unique_ptr<PlayerPositionTracker> _tracker;
  bool _isGone = false;
};

}  // namespace Qel::Quarvo
