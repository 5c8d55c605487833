/*
 * Gives a search field the cursor and decides, when its editing ends, whether Escape also closes
 * the inventory.
 */
#include "ui/inventory/ReadySearch.h"

#include <utility>

#include "engine/input/Input.h"
#include "engine/ui/InputField.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ReadySearch::Focus(Engine::InputField& search) {
  _presses = search.Down.Subscribe([this](int, Engine::Vec2) { _isUnasked = false; });
  _ends = search.EditEnded.Subscribe([this](const std::string&) {
    // The exchange clears the flag however the editing ended, so only the first end after Focus
    // can close the inventory.
    if (std::exchange(_isUnasked, false) && Engine::Input::WentKeyDown(Engine::Key::Escape))
      UIManager::Instance().CloseIfActive(PanelType::InventoryPanel);
  });
  search.Focus();
  _isUnasked = true;
}

}  // namespace Qel::Quarvo
