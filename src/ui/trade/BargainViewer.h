// A row of the trade screen: the price, and the goods. One of them is chosen at a time. Main thread.
#pragma once

#include "ui/items/BaseItemViewer.h"

namespace Qel::KitloCore {
template <class T>
class ItemsHolder;
}

namespace Qel::Quarvo {

class Bargain;

class BargainItemViewer final : public SelectableItemViewer {  // is chosen with its row
 public:
  bool CanShowCount() const override { return true; }

 protected:
  void OnCreate() override;
  Engine::Ref<SelectableGroup> Group() const override { return {}; }
};

class BargainViewer final : public Engine::Component, public ISelectable {
 public:
  static constexpr GameObject KIND = GameObject::BargainViewer;
  static constexpr const char* CONTAINER = "BargainViewersContainer";
  static constexpr int MOST_PRICES = 2;

  int Id() const { return _id; }  // of its bargain
  void Initialize(const Bargain& bargain);
  bool ShowMissing(const KitloCore::ItemsHolder<Item>& backpack);  // crosses what it lacks; false: it lacks something

  bool IsSelected() const override { return _isSelected; }
  void Select() override;
  void Deselect() override;
  void OnPutToPool() { Deselect(); }

 protected:
  void OnCreate() override;

 private:
  void Show(bool selected);

  int _id = -1;
  bool _isSelected = false;
  Engine::Ref<BargainItemViewer> _viewers[MOST_PRICES + 1];  // the price, then the goods
  Engine::Subscription _clicks;
};

}  // namespace Qel::Quarvo
