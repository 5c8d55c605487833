// Makes, keeps and installs furniture packs, and asks for an opinion on those that were downloaded. Main thread; packs
// on this device, other than those of the game, any thread.
//
// A pack that cannot be written throws std::runtime_error; one that cannot be read is left out, with a line in the log.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "content/packs/FurnitureBundle.h"
#include "core/jobs/IThreadTask.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ports/FurnitureBundleController.h"

namespace Qel::Core {
class Task;
}

namespace Qel::Quarvo {

class BlockChangedData;
class IServiceLocator;
class Item;
struct FurnitureInfo;

class FurnitureBundleManager {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  using Picture = std::shared_ptr<const Engine::Bitmap>;

  explicit FurnitureBundleManager(IServiceLocator& container);
  ~FurnitureBundleManager();

  // --- Packs on this device, also without a world
  static FurnitureBundlePtr LoadBundle(const std::string& token);
  static FurnitureBundlePtr LoadHead(const std::string& token);  // without its models: for lists
  static void SaveBundle(FurnitureBundle& bundle);
  static bool DeleteBundle(const FurnitureBundle& bundle);  // never those of the game
  static PathHelper::Path GetFurnitureBundlePath(const std::string& token);
  // The packs that the game brings; they can neither be changed nor deleted.
  static std::vector<FurnitureBundlePtr> GameBundles();
  static PathHelper::Path GetPreviewPath(const FurnitureBundle& bundle);  // its picture, of a pack on this device

  // Draws the picture of a pack from those of its models. Null: there are none.
  static Picture ComposeTextures(const std::vector<std::vector<uint8_t>>& iconsBytes);

  // --- The loaded world
  // Makes a pack of models of this world, given by their numbers, in this order. Without a picture, the pack gets one
  // drawn from all of them. A number without a model throws std::runtime_error.
  FurnitureBundlePtr CreateBundle(const std::vector<uint8_t>& ids, std::string name, Picture picture = {});
  // Makes furniture of a pack's models in the loaded world. Models that the pack brought before keep their numbers, so
  // their pieces stay. When there are too few numbers, the highest ones lose their models: ask GetFreeIdCount before.
  std::vector<ItemPtr> ExtractBundle(const FurnitureBundle& bundle);
  void TakeStacks(const std::vector<uint8_t>& ids);  // of models that are gone, out of the player's backpack
  // How many free furniture numbers a pack takes: models that it brought before are replaced.
  int CountNewIds(const FurnitureBundle& bundle) const;
  bool IsNewWorld() const;  // it never had furniture, and may get some
  void InstallFirstPack();  // of the game
  void FurnishNewWorld() {
    if (IsNewWorld()) InstallFirstPack();
  }

  void StartComposeFurnitureBundle();  // opens the inventory, where the player chooses models
  // Shares a pack. `onComplete` hears of each phase. A failure is told to the player.
  void UploadBundle(const FurnitureBundlePtr& furniture, UploadStatePhaseCompleteDelegate onComplete);

  Engine::Event<const FurnitureBundlePtr&> DownloadAborted;
  Engine::Event<> DownloadCanceled;
  Engine::Event<DownloadResult, const FurnitureBundlePtr&> DownloadEvent;

 private:
  void OnGameInjected();
  // Reports the tap with a piece of a pack on this device, and the placing of any other.
  void OnPieceUsed(const FurnitureInfo& piece, bool isPlaced);
  // The opinion on a pack, after one of its pieces was placed
  void OnBlockChanged(const BlockChangedData& data);
  const FurnitureBundlePtr& FindUsed(const std::string& token);  // without its models; null: not on this device
  bool CanReviewBundle() const;
  void CheckFurnitureBundle(const FurnitureBundlePtr& pack);
  void LoadCurrentScreenshot(const FurnitureBundle& pack, std::function<void(Engine::TexturePtr)> onLoaded);
  void ShowReview(const FurnitureBundlePtr& pack, Engine::TexturePtr picture);
  // Sends a like, behind a spinner. The pack counts as judged once that has ended, also when it has failed.
  void ReviewBundle(const FurnitureBundlePtr& pack, bool liked, std::function<void()> nextAction);

  struct UsedPack {
    int64_t Written = 0;  // when its file was written, in ticks
    FurnitureBundlePtr Head;
  };

  IServiceLocator& _container;
  std::map<std::string, UsedPack> _used;  // by token: packs whose pieces were placed
  bool _isShowingDialog = false;          // from planning the question until it is answered
  std::shared_ptr<Core::Task> _review;
  Core::JobRef _screenshot;
  std::shared_ptr<char> _life = std::make_shared<char>();  // late answers check that the manager still lives
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
