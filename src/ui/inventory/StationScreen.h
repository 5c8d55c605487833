// The screen of a block with a few slots of its own, of which one is the current one. The backpack beside them lists
// what that takes, and a tap or a hold puts it there; a second tap on a slot empties it. Main thread.
//
// What lies in the slots of some blocks is in no save. While there is something, timed saves wait; any other save
// closes the screen first, and closing it hands everything back.
#pragma once

#include <string_view>
#include <vector>

#include "engine/frame/Hold.h"
#include "ui/items/ItemViewers.h"
#include "ui/items/ItemsPanel.h"
#include "ui/items/ItemsScreen.h"

namespace Qel::Quarvo {

class StationScreen : public ItemsScreen {
 public:
  using ItemsScreen::ItemsScreen;
  void Close(bool bySystemButton) override;  // to be called before the screen lets go of its block

 protected:
  using Slot = Engine::Ref<TileEntitySelectableItemViewer>;

  void OnCreate() override;
  template <class Viewer = TileEntitySelectableItemViewer>
  Engine::Ref<Viewer> AddSlot(std::string_view name) {
    Engine::ObjectRef node;
    Bind(name, node);
    const Engine::Ref<Viewer> slot = node->Add<Viewer>();
    _slots.push_back(slot);
    return slot;
  }
  void OpenSlots(IClientPlayerController& player, const Slot& current);  // when its block is known
  void HandBackAtOnce(ITileEntity& block);  // gives the player his items back as soon as the block is destroyed

  // --- Rules of the block. From Takes on, they are about the current slot.
  virtual std::vector<ItemPtr> TakeUnsaved() { return {}; }  // empties all slots that no save keeps
  virtual bool HasUnsaved() const { return false; }
  virtual bool Takes(const Item& /*item*/) const { return true; }
  virtual bool StandsLast(const Item& /*item*/) const { return false; }                  // in the list of what it takes
  virtual bool IsSwapped(const Item& /*item*/, bool /*isHeld*/) const { return false; }  // true: takes the old item out
  virtual int Put(const ItemPtr& item, int count, bool isHeld) = 0;                      // answers how many went in
  virtual ItemPtr TakeOut() = 0;                                                         // null: it is empty

  virtual void ShowSlots() = 0;
  void Update();  // after every change
  // Shows a copy of the item, since the block changes its own. An empty slot faintly shows `example`, which it takes.
  void Show(const Slot& slot, const ItemPtr& item, ItemId example = ItemId::Air, uint8_t decor = 0);

  void Give(const ItemPtr& item);  // to the player; what he cannot carry lands before him
  std::string Describe(const ItemPtr& item, bool oneEnchantment = false) const;  // null: nothing

  Slot _current;
  IClientPlayerController* _player = nullptr;

 private:
  void OnSlotClicked(const Slot& slot);
  void OnBackpackItem(const BaseItemViewer& viewer, float share);
  void HandBack();

  Engine::Ref<SurvivalItemsPanel> _backpackViewer;
  std::vector<Slot> _slots;
  Engine::Hold _savesWait;
};

// A station that makes one thing of what lies in its two slots.
class CombiningScreen : public StationScreen {
 public:
  using StationScreen::StationScreen;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

  Slot _targetSlot, _sacrificeSlot;
  Engine::Ref<TileEntityResultItemViewer> _result;
};

}  // namespace Qel::Quarvo
