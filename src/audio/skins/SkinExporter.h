// Saves the figure that the card of the player's outfit shows as a picture in his gallery. Main thread.
#pragma once

namespace Qel::Quarvo {

class SkinExporter {
 public:
  static void SaveSkinToGallery();  // asks the player first, and waits for the skins to be loaded
};

}  // namespace Qel::Quarvo
