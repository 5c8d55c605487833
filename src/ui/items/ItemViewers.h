// Cells that a screen's template can hold by themselves, outside every grid. They tell presses to any number of
// listeners, and say nothing about the item. Main thread.
#pragma once

#include "ui/items/BaseItemViewer.h"

namespace Qel::Engine {
class Toggle;
}

namespace Qel::Quarvo {

class ItemViewer : public BaseItemViewer {
 public:
  Engine::Event<ItemViewer&> OnItemClickEvent;
  Engine::Event<ItemViewer&, float> OnHoldFinishedEvent;  // 0..1

  void Init(Shown item);
  void Remove() { Init(nullptr); }
  void SetCount(int count, bool showOne);  // whatever the stack has, until that changes
  void ShowCount(bool show);
  int Count() const { return _shownCount; }
  bool IsEmpty() const { return _shownCount == 0; }
  void EnableBackground(bool enable);
  void EnableLongClick() { SetLongClick(true); }
  void DisableLongClick() { SetLongClick(false); }  // every press is a click

 protected:
  void OnClicked() override { OnItemClickEvent.Raise(*this); }
  void Refresh() override;
  bool IsShimmering() const override;  // also arrows with a potion on them

 private:
  void SetLongClick(bool on);

  int _shownCount = 0;
  bool _longClickEnabled = true;
};

class CreativeItemViewer final : public ItemViewer {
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
