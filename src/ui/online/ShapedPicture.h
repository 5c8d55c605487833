// Gives pictures the corners that all pictures of the game have. Main thread.
#pragma once

namespace Qel::Engine {
class Image;
}

namespace Qel::Quarvo {

void ShapePicture(Engine::Image& image);  // as large as it is now, with what it shows now

}  // namespace Qel::Quarvo
