// A row of the trade screen: the price, and the goods. One of them is chosen at a time. Main thread.
#pragma once

#include "ui/items/BaseItemViewer.h"

namespace Qel::Quarvo {

class Bargain;

class BargainViewer final : public Engine::Component, public ISelectable {
 public:
  static constexpr int MOST_PRICES = 2;

  int Id() const { return _id; }  // of its bargain
  void Initialize(const Bargain& bargain);

  bool IsSelected() const override { return _isSelected; }
  void Select() override;
  void Deselect() override;

 protected:
  void OnCreate() override;

 private:
  void Show(bool selected);

  int _id = -1;
  bool _isSelected = false;
  Engine::Ref<BaseItemViewer> _contributeViewers[MOST_PRICES], _obtainViewer;
  Engine::Subscription _clicks;
};

}  // namespace Qel::Quarvo
