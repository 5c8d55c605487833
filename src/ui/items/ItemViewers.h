// The kinds of cell. Those with a KIND come from pools, which last as long as the world (PooledBanner). Main thread.
#pragma once

#include "ui/items/BaseItemViewer.h"

namespace Qel::Engine {
class Toggle;
}

namespace Qel::Quarvo {

class IServiceLocator;

void RegisterItemViewers(IServiceLocator& container);

// --- Cells in grids

class SimpleItemViewer : public BaseItemViewer {  // an icon
 public:
  static constexpr GameObject KIND = GameObject::SimpleItemViewer;
  static constexpr const char* CONTAINER = "SimpleItemViewersContainer";
};

class FoldedCreativeItemViewer final : public SimpleItemViewer {  // an item of an unfolded group
 public:
  static constexpr GameObject KIND = GameObject::FoldedCreativeItemViewer;
  static constexpr const char* CONTAINER = "FoldedCreativeItemViewersContainer";
};

class CreativeItemViewerContainer final : public BaseItemViewerContainer {
 public:
  static constexpr GameObject KIND = GameObject::CreativeItemViewerContainer;
  static constexpr const char* CONTAINER = "CreativeItemViewerContainersContainer";

  std::function<void(bool isFolded)> Tapped;  // its grid shows or hides the items

 protected:
  void OnContainerClicked() override;
};

class NewSurvivalItemViewer final : public BaseItemViewer {  // a slot of a backpack or a chest
 public:
  static constexpr GameObject KIND = GameObject::NewSurvivalItemViewer;
  static constexpr const char* CONTAINER = "NewSurvivalItemViewersContainer";

  bool CanShowCount() const override { return true; }
  bool CanShowDurability() const override { return true; }
};

// --- Cells for the slots of blocks

class TileEntitySelectableItemViewer : public SelectableItemViewer {
 public:
  bool CanShowCount() const override { return true; }
  bool CanShowDurability() const override { return true; }
};

class FurnaceSelectableItemViewer final : public TileEntitySelectableItemViewer {
 public:
  void SetState(bool active);  // whether the slot glows
};

class TileEntityResultItemViewer final : public BaseItemViewer {  // the product of a block
 public:
  bool CanShowCount() const override { return true; }
  bool CanShowDurability() const override { return true; }
};

// --- Cells alone in a screen's template. They tell presses to any number of listeners, and say nothing of the item.

// Ends a press from outside, without a click or a hold. Every press has its own, which is cancelled when it has ended.
class CancelHandler {
 public:
  bool Canceled = false;
  void Cancel() { Canceled = true; }
};

class ItemViewer : public BaseItemViewer {
 public:
  static constexpr GameObject KIND = GameObject::ItemViewer;
  static constexpr const char* CONTAINER = "ItemViewersContainer";

  Engine::Event<ItemViewer&> OnItemClickEvent;
  Engine::Event<ItemViewer&, float> OnHoldFinishedEvent;  // 0..1
  std::shared_ptr<Quarvo::CancelHandler> CancelHandler = std::make_shared<Quarvo::CancelHandler>();

  void Init(Shown item);
  void Remove();
  void Dispose() override;                 // also forgets who listens, and how it was set up
  void SetCount(int count, bool showOne);  // whatever the stack has, until that changes
  void ShowCount(bool show);
  int Count() const { return _shownCount; }
  bool IsEmpty() const { return _shownCount == 0; }
  void EnableBackground(bool enable);
  void SetFilledPossibility(bool canFilled) { _canBeFilled = canFilled; }  // whether a hold can be seen
  void EnableLongClick() { SetLongClick(true); }
  void DisableLongClick() { SetLongClick(false); }  // every press is a click
  bool CanShowCount() const override { return _showCount; }
  bool CanShowDurability() const override { return true; }

 protected:
  void OnCreate() override;
  void OnClicked() override;
  void OnHeld(float progress) override;
  void ShowHold(float progress) override;
  void Refresh() override;
  bool IsShimmering() const override;  // also arrows with a potion on them

 private:
  void SetLongClick(bool on);
  bool EndPress();  // false: it was cancelled

  int _shownCount = 0;
  bool _longClickEnabled = true, _showCount = true, _canBeFilled = true;
  Engine::Subscription _presses;
};

class CreativeItemViewer final : public ItemViewer {  // of the catalogue
 public:
  static constexpr GameObject KIND = GameObject::CreativeItemViewer;
  static constexpr const char* CONTAINER = "CreativeItemViewersContainer";

 protected:
  void OnCreate() override;
};

// One of several slots: a toggle with such a cell in it. In a group one stays chosen.
class SelectedItemViewer final : public Engine::Component {
 public:
  int SlotId = 0;
  Engine::Event<SelectedItemViewer&> OnSelect;  // also when it was the chosen one before

  void Init(BaseItemViewer::Shown item) { _item->Init(std::move(item)); }
  void Remove() { _item->Remove(); }
  void EnableLongClick() { _item->EnableLongClick(); }
  void DisableLongClick() { _item->DisableLongClick(); }
  void RaiseItemSelected() { OnSelect.Raise(*this); }
  const Engine::Ref<Quarvo::ItemViewer>& ItemViewer() const { return _item; }
  const Engine::Ref<Engine::Toggle>& Toggle() const { return _toggle; }

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Quarvo::ItemViewer> _item;
  Engine::Ref<Engine::Toggle> _toggle;
  Engine::Subscription _clicks, _changes;
};

}  // namespace Qel::Quarvo
