// Shows what lay below it at one moment, out of focus. Its picture covers the screen, whatever its rectangle.
#pragma once
#include "engine/gfx/BlurredPicture.h"
#include "engine/ui/Visual.h"

namespace Qel::Engine {

class Backdrop : public Visual {
 public:
  void Take() { _isWanted = true; }  // captures the next frame, for which everything below must still be drawn
  bool IsTaken() const { return !_isWanted; }

  void Paint(UiPainter& painter) override;

 private:
  std::shared_ptr<BlurredPicture> _picture = std::make_shared<BlurredPicture>();
  bool _isWanted = true;
};

}  // namespace Qel::Engine
