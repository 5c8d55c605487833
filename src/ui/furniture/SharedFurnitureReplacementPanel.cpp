/*
 * Opens the dialog and then fills in the name and icon of the piece.
 */
#include "ui/furniture/SharedFurnitureReplacementPanel.h"

#include <stdexcept>

#include "engine/ui/Image.h"

namespace Qel::Quarvo {

void SharedFurnitureReplacementPanel::Open(PanelParams options) {
  const auto piece = As<SharedFurnitureReplacementPanelOptions>(options);
  // Checked before the base opens, so wrong options throw with the dialog still unopened.
  if (!piece) throw std::invalid_argument("This dialog needs a piece of furniture");
  DialogPanel::Open(std::move(options));
  SetPlainText("ItemName", piece->ItemName);
  Engine::Ref<Engine::Image> icon;
  Bind("Icon", icon);
  icon->SetPicture(piece->Icon);
}

}  // namespace Qel::Quarvo
