// One page of the inventory. Main thread.
#pragma once

#include "engine/scene/SceneObject.h"
#include "shell/ports/GamePanelOptions.h"

namespace Qel::Quarvo {

class InventoryInnerPanel {
 public:
  explicit InventoryInnerPanel(Engine::ObjectRef root) : Root(std::move(root)) { Root->SetActive(false); }
  InventoryInnerPanel(const InventoryInnerPanel&) = delete;
  virtual ~InventoryInnerPanel() = default;

  void Open(const InventoryPanelOptions& options) {
    Options = &options;
    Player = options.Player;
    IsOpen = true;
    Root->SetActive(true);
    OnOpen();
  }
  void Close() {
    if (!IsOpen) return;
    OnClose();
    IsOpen = false;
    Options = nullptr;
    Root->SetActive(false);
  }

  // Gives the cursor to its search, if it has one, so that one can type at once. Pressing the tab of the open page does
  // so again, since any press takes the cursor from a field.
  virtual void FocusSearch() {}

  const Engine::ObjectRef Root;
  bool IsOpen = false;
  const InventoryPanelOptions* Options = nullptr;  // while it is open
  IClientPlayerController* Player = nullptr;

 protected:
  virtual void OnOpen() = 0;
  virtual void OnClose() = 0;
};

}  // namespace Qel::Quarvo
