// One cell that shows a stack: its icon, and with some kinds its count and wear. The kinds of cell (ItemViewers.h)
// differ only in what they show and in what a tap does. A component of the cell's template, whose parts are found by
// name: "Icon", "Count", "CountBack", "Hold", "Durability". Main thread.
//
// A press belongs to the stack on which it began: it goes on while the cell shows that stack, and ends when it shows
// another. A handler may refill or recycle the cell that has called it.
//
// Cells close up when a thing has left them. So the second half of a double press counts only if the cell still shows
// the same kind of thing; whoever presses on and on, to empty a chest by its first cell, is heard again from the third
// on.
#pragma once

#include <functional>
#include <memory>
#include <span>

#include "core/signals/Subscriptions.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"
#include "items/Item.h"
#include "render/objects/WorldObjectNames.h"
#include "ui/widgets/Selection.h"

namespace Qel::Engine {
class Image;
class Label;
class PressHold;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class ProgressBar;

class BaseItemViewer : public Engine::Component {
 public:
  // A stack of some container, or an item of the catalogue, which is shown but belongs to nobody here.
  using Shown = std::shared_ptr<const Quarvo::Item>;
  static Shown OfCatalogue(const Quarvo::Item* item) { return {std::shared_ptr<void>(), item}; }

  // The screen's handlers for taps, holds and selection. Without `Held` a long press is a tap too. Cells may share one
  // record.
  struct InteractionParams;
  using Params = std::shared_ptr<const InteractionParams>;
  struct InteractionParams {
    std::function<void(BaseItemViewer&)> Clicked;
    std::function<void(BaseItemViewer&, float)> Held;  // 0..1; 1 as soon as the hold is full
    std::function<void(BaseItemViewer&, bool)> Selected;

    static Params OnClicked(decltype(Clicked) handler) { return std::make_shared<InteractionParams>(handler); }
    static Params OnHeld(decltype(Held) handler) { return std::make_shared<InteractionParams>(nullptr, handler); }
    static Params OnSelected(decltype(Selected) handler) {
      return std::make_shared<InteractionParams>(nullptr, nullptr, handler);
    }

    bool CanBeClicked() const { return bool(Clicked); }
    bool CanBeHeld() const { return bool(Held); }
    bool CanBeSelected() const { return bool(Selected); }
    void SubscribeIfEmpty(const InteractionParams& other);  // takes from it what is missing here
    void RaiseClicked(BaseItemViewer& viewer) const;        // also shows the item's description
    void RaiseHeld(BaseItemViewer& viewer, float progress) const;
    void RaiseSelected(BaseItemViewer& viewer, bool isSelected) const;
    std::string ToString() const;  // for logs
  };

  void Initialize(Shown item, Params params = {});  // null: an empty cell
  const Shown& Item() const { return _item; }
  void SetParams(Params params);
  void SetIcon(Engine::SpritePtr sprite);  // a faint picture in an empty cell, of what it takes
  void SetIconAlpha(float alpha);
  Engine::SpritePtr GetSprite() const;  // that is shown
  void SetActiveDurabilityProgressBar(bool active);
  void ResetHolding();     // forgets a press that is under way
  virtual void Dispose();  // shows nothing and listens to nothing

  virtual bool CanShowCount() const { return false; }
  virtual bool CanShowDurability() const { return false; }
  virtual std::string GetItemDescription() const;  // shown on a tap; empty: nothing
  std::string ToString() const;                    // for logs

 protected:
  void OnCreate() override;
  void OnDestroy() override;
  virtual void OnClicked();
  virtual void OnHeld(float progress);
  virtual void Refresh();                // the stack has changed
  virtual bool IsShimmering() const;     // as enchanted things do
  void ShowCount(int count, int least);  // no count below `least`
  virtual void ShowHold(float progress);

  const Params& Interaction() const { return _params; }
  int Repeat() const;  // which of several quick presses the one under way is, as its control has it

 private:
  bool IsMeant();  // asked once for each press: false for one that would do something to a neighbour
  void ShowHoldAboveThumb(float progress);
  void Detach();
  void OnChanged(Quarvo::Item&) { Refresh(); }
  void UpdateDurability();

  Shown _item;
  Shown _pressed;  // what it showed at the last press
  Params _params;
  Engine::Ref<Engine::Image> _icon, _countBackground;
  Engine::Ref<Engine::Label> _count;
  Engine::Ref<ProgressBar> _holdProgress, _holdAboveThumb, _durability;  // _holdAboveThumb: made at the first hold
  Engine::Ref<Engine::PressHold> _hold;
  Engine::Subscription _clicks, _progress, _holds;
  Core::Subscriptions _subscriptions;
};

// A group of items in one cell, which shows the first of them. A tap unfolds it, and another folds it again; its
// children "Folded" and "Unfolded" tell which it is.
class BaseItemViewerContainer : public BaseItemViewer {
 public:
  // Shows a folded group, which needs an item. With `Clicked` in `containerViewerParams` a tap does only that.
  void Initialize(std::span<const Quarvo::Item* const> items, Params itemViewerParams, Params containerViewerParams);
  bool IsFolded() const { return _isFolded; }
  virtual void Unfold() { Show(false); }
  virtual void Fold() { Show(true); }
  void Dispose() override;
  std::string GetItemDescription() const override { return {}; }

 protected:
  void OnClicked() override;
  virtual void OnContainerClicked();
  const Params& ContainedItemViewersParams() const { return _containedItemViewersParams; }

 private:
  void Show(bool isFolded);

  Params _containedItemViewersParams;
  bool _isFolded = true;
};

// A cell that can be chosen, alone in its group. Its children "Selected" and "Normal" show whether it is.
class SelectableItemViewer : public BaseItemViewer, public ISelectable {
 public:
  static constexpr GameObject KIND = GameObject::SelectableItemViewer;
  static constexpr const char* CONTAINER = "SelectableItemViewersContainer";

  bool IsSelected() const override { return _isSelected; }
  void Select() override;
  void Deselect() override;
  void Dispose() override;

 protected:
  void OnCreate() override;
  void OnClicked() override;
  virtual Engine::Ref<SelectableGroup> Group() const;  // none: it is chosen and deselected by itself

 private:
  void Show(bool selected);

  bool _isSelected = false;
};

}  // namespace Qel::Quarvo
