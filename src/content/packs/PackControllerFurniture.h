// Furniture packs are uploaded as the files in their folder, without an archive. Any thread.
#pragma once

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/packs/FurnitureBundleSerializerExtention.h"
#include "content/shared/SharedContent.h"
#include "engine/base/Words.h"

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
    const auto files = FurnitureSerializeData::Load(data.Token());
    if (!files) return {};
    if (!data.IsUser() && !Engine::IsSameIgnoringCase(files->Manifest.Preview.Crc, data.IconDigest())) return {};
    const auto picture = std::as_bytes(std::span(files->PreviewBuffer));
    return std::vector(picture.begin(), picture.end());
  }
  void Unpack(const Path&, const PlaceOfFile&) override {}
  bool StopUnpacking() override { return true; }
  Path GetPakDirectoryPath(const FurnitureBundle& data, bool /*caching*/) const override {
    return FurnitureBundleManager::GetFurnitureBundlePath(data.Token());
  }
};

}  // namespace Qel::Quarvo
