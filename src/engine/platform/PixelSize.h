// Width and height of a picture or window.
#pragma once

namespace Qel::Engine {

struct PixelSize {
  int Width = 0, Height = 0;
  bool operator==(const PixelSize&) const = default;
};

}  // namespace Qel::Engine
