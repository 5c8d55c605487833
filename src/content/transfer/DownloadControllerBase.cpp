/*
 * Remembers in a small file which version of an item lies in a folder, so that a cached copy can
 * be compared with the catalogue.
 */
#include "content/transfer/DownloadControllerBase.h"

namespace Qel::Quarvo {

bool CheckDataServerVersion(const std::filesystem::path& dataPath, int32_t serverVersion) {
  const std::filesystem::path file = PathHelper::GetVersionFilePath(dataPath);
  // No version file counts as version 0.
  if (!Engine::Files::Exists(file)) return serverVersion == 0;
  const auto bytes = Engine::Files::Read(file);
  return bytes && !bytes->empty() && int32_t(bytes->front()) == serverVersion;
}

void UpdateDataServerVersion(const std::filesystem::path& dataPath, int32_t serverVersion) {
  const std::byte version[] = {std::byte(serverVersion)};
  Engine::Files::Write(PathHelper::GetVersionFilePath(dataPath), version);
}

}  // namespace Qel::Quarvo
