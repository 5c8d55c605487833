/*
 * Checks whether a pack came with the game, by looking its token up in the game's own list, and
 * describes a pack in one line for logs.
 */
#include "content/packs/FurnitureBundle.h"

#include "content/packs/FurnitureBundleSerializerExtention.h"

namespace Qel::Quarvo {

bool FurnitureBundle::IsOfGame() const { return GameFurniture::IsToken(Token()); }

std::string FurnitureBundle::ToString() const {
  auto yes = [](bool value) { return value ? "true" : "false"; };
  // Models and pictures appear as counts, and the texture as present or not, so the line stays
  // short for large packs too.
  return "{ \"Name\": \"" + Name + "\", \"Token\": \"" + Token() + "\", \"UploadedWithToken\": \"" +
         UploadedWithToken() + "\", \"LocalToken\": \"" + LocalToken +
         "\", \"Furniture\": " + std::to_string(Furniture.size()) +
         ", \"IconsBytes.Count\": " + std::to_string(IconsBytes.size()) + ", \"Manifest\": " + Manifest.ToString() +
         ", \"Texture\": " + yes(Texture != nullptr) + ", \"CreationTime\": " + std::to_string(CreationTime) +
         ", \"IconDigest\": \"" + IconDigest() + "\", \"Author\": \"" + Author() + "\", \"IsUser\": " + yes(IsUser()) +
         ", \"SharedType\": \"" + KitloCore::ToString(SharedType()) + "\", \"SharedInfo\": \"" + SharedInfo.Name +
         "\", \"CanBeUploaded\": " + yes(CanBeUploaded) + " }";
}

}  // namespace Qel::Quarvo
