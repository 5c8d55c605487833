/*
 * Shows a hint until the preferences record it as seen, which happens when it is hidden.
 */
#include "ui/furniture/SharedFurnitureOverlay.h"

#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

SharedFurnitureOverlay::SharedFurnitureOverlay(Engine::ObjectRef root) : _root(std::move(root)) {
  _root->SetActive(false);
}

bool SharedFurnitureOverlay::Show() {
  if (PrefsManager::I().InventorySharedFurnitureTabOverlayWasShown.Get()) return false;
  // Activated first because the check also depends on the parents. Undone if one is inactive, so
  // the hint does not appear later along with it.
  _root->SetActive(true);
  if (_root->IsActiveInTree()) return true;
  _root->SetActive(false);
  return false;
}

bool SharedFurnitureOverlay::Hide() {
  if (!_root->IsActiveInTree()) return false;
  PrefsManager::I().InventorySharedFurnitureTabOverlayWasShown.Set(true);
  _root->SetActive(false);
  return true;
}

}  // namespace Qel::Quarvo
