// The buttons of who marks out a building plan: besides moving his camera they make the plan a block wider, higher or
// deeper at each press, or smaller. Main thread.
#pragma once

#include "input/buttons/MoveControlButtonsBase.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

enum class SizeButton {
  IncreaseWidth,
  DecreaseWidth,
  IncreaseHeight,
  DecreaseHeight,
  IncreaseDepth,
  DecreaseDepth,
  Count
};

class MakeBlueprintControlButtons final : public MoveControlButtonsBase {
 public:
  using MoveControlButtonsBase::RaiseDown, MoveControlButtonsBase::RaiseUp;
  void RaiseDown(SizeButton button);
  void RaiseUp(SizeButton button) { _isSizeDown[size_t(button)] = false; }
  void ReleaseAll() override;

  Engine::Event<Vector3i> ChangeSizeDown;  // by so many blocks; once a press

 private:
  std::array<bool, size_t(SizeButton::Count)> _isSizeDown{};
};

}  // namespace Qel::Quarvo
