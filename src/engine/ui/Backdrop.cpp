/*
 * Draws the part of a blurred picture of the screen that lies under its rectangle, after asking
 * the painter for a new blur when one is wanted.
 */
#include "engine/ui/Backdrop.h"

#include "engine/platform/Screen.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {

void Backdrop::Paint(UiPainter& painter) {
  const PixelSize size = Screen::Size();
  if (std::exchange(_isWanted, false)) painter.Blur(_picture);
  const TexturePtr shown = _picture->Picture();
  if (!shown) return;
  // With a screen 1920 wide, a rectangle that begins at pixel 480 shows the picture from 0.25 on.
  const Rect place = Node().PixelRect();
  painter.Quad(Node().LocalRect(),
               {place.X / float(size.Width), place.Y / float(size.Height), place.Width / float(size.Width),
                place.Height / float(size.Height)},
               Tint().ToRgba8(), shown);
}

}  // namespace Qel::Engine
