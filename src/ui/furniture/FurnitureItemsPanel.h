// The cells of the furniture page: the player's own models, then one cell for each pack, which unfolds. Main thread.
#pragma once

#include <string>
#include <vector>

#include "engine/anim/Tween.h"
#include "ui/furniture/FurniturePacks.h"
#include "ui/items/ItemsPanel.h"

namespace Qel::Quarvo {

class FurnitureItemsPanel final : public CreativeItemsPanel {
 public:
  explicit FurnitureItemsPanel(IServiceLocator& container) : _container(container) {}

  void Open(BaseItemViewer::Params cells, bool isBack);  // isBack: from the page of a piece, so all is as it was left
  void Close() override;
  void MarkNewlyCreatedFurniture(const Quarvo::Item& item);  // the list glides to its cell, which then grows

  float ScrollPosition() const { return Grid()->Position().y; }  // 1: at the top, 0: at the end
  void SetScrollPosition(float position) { Grid()->SetPosition({0, position}); }

 protected:
  void Fill(BaseItemViewer& cell, int index) override;

 private:
  void Show();
  void KeepPlace();
  void SetMarkedSize(float size);
  void OnPackHeld(const Quarvo::Item& first);
  void DeleteFurnitures(const FurniturePacks::Pack& pack);

  IServiceLocator& _container;
  FurniturePacks _heads;
  std::vector<FurniturePacks::Pack> _packs;
  Groups _groups;  // the packs as groups of cells
  std::vector<std::string> _unfoldedPacks;
  float _offset = 0;  // that it was scrolled when it was closed
  BaseItemViewer::Params _cells;
  Engine::Tween _marking;
  int _marked = -1;  // the cell of a new piece
  float _markedSize = 1;
};

}  // namespace Qel::Quarvo
