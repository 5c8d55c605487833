// Packs worlds and building plans: their files, the picture, and a description. What is special to each stands in the
// classes derived from this. Any thread; one item is unpacked at a time.
#pragma once

#include <array>

#include "content/packs/PackFiles.h"
#include "content/shared/SharedContent.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

namespace PackHelper {

inline constexpr const char *DATA = "data", *ICON = "icon.png", *INFO = "info.json";

void StartPack(const Path& target);  // makes an empty folder. All of these throw FailedOperationException
std::string WriteIcon(const Path& target, std::span<const std::byte> picture);  // its digest
void WriteInfo(const Path& target, const InfoData& info);

}  // namespace PackHelper

template <class Item>
class PackController : public IPackController<Item> {
 public:
  using typename IPackController<Item>::Path;
  using typename IPackController<Item>::PlaceOfFile;

  std::optional<std::vector<std::byte>> GetScreenshot(const Item& data, const std::string& fileName,
                                                      bool caching) const override {
    const Path file = GetDataDirectoryPath(data, caching) / PathHelper::GetScreenShotPath() / fileName;
    return Engine::Files::Exists(file) ? Engine::Files::Read(file) : std::nullopt;
  }
  void Unpack(const Path& packPath, const PlaceOfFile& getFilePath) override {
    PackHelper::Unpack(packPath, getFilePath, &_unpacking);
  }
  PackProgress* Unpacking() override { return &_unpacking; }
  auto& PackFileLoaded() { return _unpacking.PackFileLoaded; }
  auto& FileUnpacked() { return _unpacking.FileUnpacked; }
  bool StopUnpacking() override { return !_unpacking.IsStopped.exchange(true); }
  Path GetPakDirectoryPath(const Item& data, bool caching) const override {
    return GetDataDirectoryPath(data, caching) / "pak";
  }

 protected:
  virtual Path GetDataDirectoryPath(const Item& data, bool caching) const = 0;

  // Packs the picture and the files of an item into `target`, which is emptied first. The caller fills in the rest of
  // the description.
  InfoData PackInternal(const Item& data, bool caching, const Path& target) {
    PackHelper::StartPack(target);
    InfoData info;
    for (const std::string_view name : PathHelper::IconsNames) {
      const auto picture = GetScreenshot(data, std::string(name), caching);
      if (!picture) continue;
      info.IconDigest = PackHelper::WriteIcon(target, *picture);
      break;
    }
    info.Size = PackHelper::PackFiles(GetDataDirectoryPath(data, caching), target, PackHelper::DATA);
    return info;
  }

 private:
  PackProgress _unpacking;
};

}  // namespace Qel::Quarvo
