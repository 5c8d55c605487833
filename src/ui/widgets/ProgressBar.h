// A bar that fills with a share. On an object with the children "Progress" (its picture), "Fill" (a tiled one) and
// "Text", of which some may be missing. Main thread.
#pragma once

#include <string>

#include "engine/scene/SceneObject.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// How the bar fills: by cutting the picture, or by moving the upper right anchor of the fill.
QEL_ENUM(ProgressBarType, int32_t, None = 0, Filled = 1, TiledHorizontal = 2, TiledVertical = 3)

class ProgressBar : public Engine::Component {
 public:
  void Init(ProgressBarType type) { _type = type, _share = -1; }
  void UpdateText(const std::string& text);
  void SetProgress(float current, float total);  // a total of 0: empty
  void ResetBar() { SetProgress(0, 1); }
  float Share() const { return _share; }

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override { ResetBar(); }

 private:
  ProgressBarType _type = ProgressBarType::Filled;
  float _share = -1;
};

}  // namespace Qel::Quarvo
