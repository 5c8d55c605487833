/*
 * Turns presses of the size buttons into steps of one block, one step for each press.
 */
#include "input/buttons/MakeBlueprintControlButtons.h"

#include <utility>

namespace Qel::Quarvo {

void MakeBlueprintControlButtons::RaiseDown(SizeButton button) {
  // In the order of SizeButton, which is the index: DecreaseHeight is 3 and gives {0, -1, 0}.
  static constexpr Vector3i STEPS[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  if (!std::exchange(_isSizeDown[size_t(button)], true)) ChangeSizeDown.Raise(STEPS[size_t(button)]);
}

void MakeBlueprintControlButtons::ReleaseAll() {
  MoveControlButtonsBase::ReleaseAll();
  _isSizeDown = {};
}

}  // namespace Qel::Quarvo
