// Furniture packs are uploaded as the files in their folder, without an archive. Any thread.
#pragma once

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/shared/SharedContent.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {

class PackControllerFurniture final : public IPackController<FurnitureBundle> {
 public:
  InfoData Pack(const FurnitureBundle& data, bool /*forEditor*/, bool /*caching*/) override {
    FurnitureBundle saved = data;
    FurnitureBundleManager::SaveBundle(saved);
    return {.WorldName = saved.Name,
            .Size = saved.Manifest.Data.Size,
            .BlocksCount = saved.Manifest.Count,
            .PregenId = saved.Manifest.Token,
            .IconDigest = saved.Manifest.Preview.Crc};
  }
  // The picture of a pack on this device. For a pack from the service, only while the service has no newer picture.
  std::optional<std::vector<std::byte>> GetScreenshot(const FurnitureBundle& data, const std::string& /*fileName*/,
                                                      bool /*caching*/) const override {
    const auto manifest = FurnitureBundleManifest::Load(data.Token());
    if (!manifest) return {};
    if (!data.IsUser() && !Engine::IsSameIgnoringCase(manifest->Preview.Crc, data.IconDigest())) return {};
    return Engine::Files::Read(manifest->PreviewFilePath());
  }
  void Unpack(const Path&, const PlaceOfFile&) override {}
  bool StopUnpacking() override { return true; }
  Path GetPakDirectoryPath(const FurnitureBundle& data, bool /*caching*/) const override {
    return FurnitureBundleManager::GetFurnitureBundlePath(data.Token());
  }
};

}  // namespace Qel::Quarvo
