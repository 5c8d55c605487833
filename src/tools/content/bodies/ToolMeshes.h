// Tools and weapons as models: their pictures made solid, the grip at the origin and the head along +y.
#pragma once

namespace Qel::Quarvo {

class AssetTarget;
class PictureBook;

void WriteToolMeshes(PictureBook& book, AssetTarget& assets);

}  // namespace Qel::Quarvo
