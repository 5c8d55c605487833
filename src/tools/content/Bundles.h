// Writes the asset bundles that content/bundles.txt lists, and the one that lists them.
//
//   bundle skins                                       what follows is packed into a file of that name
//   table SoundPackMap                                 a table without records
//   skin boy 0 Milo skin_milo preview_milo oak.1       number, name, texture, picture and colour of the hair
#pragma once

namespace Qel::Quarvo {

class AssetTarget;
class Bodies;
class PictureBook;

// The bundle "entities" gets the looks of all bodies.
void WriteBundles(PictureBook& book, AssetTarget& assets,
                  const Bodies* bodies = nullptr);  // std::runtime_error names the line

}  // namespace Qel::Quarvo
