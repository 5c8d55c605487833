// Saves the outfit that the player wears among his pictures: its texture, as he could paint it anew. Main thread.
#pragma once

namespace Qel::Quarvo {

class SkinExporter {
 public:
  static void SaveSkinToGallery();  // asks first; the rest follows when the skins are there
};

}  // namespace Qel::Quarvo
