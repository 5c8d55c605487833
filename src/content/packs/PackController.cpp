/*
 * Holds the steps shared by the packs of worlds and building plans: emptying the target folder,
 * storing the picture, and writing the description. Emptying must come first, since it deletes
 * everything in the folder. The description comes last, when the sizes and the digest of the
 * picture are known.
 */
#include "content/packs/PackController.h"

#include <nlohmann/json.hpp>

#include "kitlo/EncryptionLib.h"

namespace Qel::Quarvo::PackHelper {

void StartPack(const Path& target) {
  if (!Engine::Files::DeleteTree(target) || !Engine::Files::CreateFolder(target))
    throw FailedOperationException("Nothing can be packed in " + target.string());
}

std::string WriteIcon(const Path& target, std::span<const std::byte> picture) {
  if (!Engine::Files::Write(target / ICON, picture)) throw FailedOperationException("The picture cannot be packed");
  return KitloCore::Encryption::GetDigestAsString(
      std::span(reinterpret_cast<const uint8_t*>(picture.data()), picture.size()));
}

void WriteInfo(const Path& target, const InfoData& info) {
  using Json = nlohmann::ordered_json;
  // Without a picture the digest is written as null, not as an empty string.
  const Json text{{"WorldName", info.WorldName},
                  {"Size", info.Size},
                  {"BlocksCount", info.BlocksCount},
                  {"PregenId", info.PregenId},
                  {"IconDigest", info.IconDigest.empty() ? Json() : Json(info.IconDigest)}};
  // With `replace`, bytes that are not valid UTF-8 become U+FFFD; by default the library would
  // throw.
  const std::string bytes = text.dump(2, ' ', false, Json::error_handler_t::replace);
  if (!Engine::Files::WriteText(target / INFO, bytes)) throw FailedOperationException("info.json cannot be packed");
}

}  // namespace Qel::Quarvo::PackHelper
