#include "ui/settings/SafeAreaOverlay.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"

namespace Qel::Quarvo {

void SafeAreaOverlayPart::SwitchCanvas(bool on) { Object().Find<Engine::Canvas>()->Enabled = on; }

void SafeAreaOverlayPart::ShowImage(bool on, Engine::Color color) {
  if (!on) color.A = 0;  // its object stays active, or nobody would follow any more
  Object().Find<Engine::Image>()->SetTint(color);
}

}  // namespace Qel::Quarvo
