// The game's own maps, as worlds of a catalogue: they are listed and shown, and are drawn instead of being downloaded.
// All other worlds come from the catalogue of the online service, if there is one. Main thread.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "content/rounds/RoundMaps.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Life.h"
#include "shell/ports/PregeneratedWorldsController.h"

namespace Qel::Quarvo {

class IServiceLocator;

class MapsController final : public PregeneratedWorldsController {
 public:
  explicit MapsController(IServiceLocator& container) : _container(container) {}

  RestRequest GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer, const SortingData& sorting,
                      std::function<void(WorldList, int64_t)> onComplete, std::function<void(int64_t)> onFail) override;
  Core::JobRef GetIconTexture(const GameData& world, int width,
                              std::function<void(Engine::TexturePtr)> onLoaded) override;
  void ClearIconCache() override;
  void Download(const GameData& world, std::function<void(DownloadResult, WorldPtr)> onComplete) override;
  bool StopDownloading() override { return Shared() && Shared()->StopDownloading(); }
  bool StopUnpacking() override { return Shared() && Shared()->StopUnpacking(); }
  void Upload(const WorldPtr& world, bool needSave, UploadStatePhaseCompleteDelegate onComplete) override;
  void StopUploading() override {
    if (Shared()) Shared()->StopUploading();
  }

 private:
  struct Listing;

  PregeneratedWorldsController* Shared() const;  // the service's catalogue; null: there is no service
  void List(std::shared_ptr<Listing> listing);
  WorldPtr Shown(const RoundMap& map) const;

  IServiceLocator& _container;
  std::map<const RoundMap*, WorldData> _records;     // of maps that were listed
  std::map<const RoundMap*, Engine::Bitmap> _looks;  // pictures of maps that were shown
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
