// Saves the texture of the skin that the player wears as a picture in his gallery, so that he can paint it anew. Main
// thread.
#pragma once

namespace Qel::Quarvo {

class SkinExporter {
 public:
  static void SaveSkinToGallery();  // asks the player first, and waits for the skins to be loaded
};

}  // namespace Qel::Quarvo
