/*
 * Fetches a list of products, stores their two pictures as files, and turns one product into the
 * active promo. The list is requested when the menu is there, while GetPromoData may be called
 * before or after it comes; two flags join them, so that the work starts once both have happened.
 * DownloadAndChoose then waits for Download and Show in turn, and raises CheckPromoCompleted at
 * its end even if nothing new could be shown.
 */
#include "services/promo/PromoManager.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"
#include "services/downloads/OnlinePictures.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

namespace {

std::filesystem::path PromoImagesPath(const std::string& name) { return Engine::Paths::Data() / (name + ".png"); }
std::filesystem::path PicturePath(const Promo& promo) { return PromoImagesPath(promo.Name); }
std::filesystem::path IconPath(const Promo& promo) { return PromoImagesPath(promo.Name + "_icon"); }

// Both files are needed, since Show gives up when either picture is missing.
bool IsDownloaded(const Promo& promo) {
  return Engine::Files::Exists(PicturePath(promo)) && Engine::Files::Exists(IconPath(promo));
}

// The list must not be empty, which both calls check first. The result refers into the list.
const Promo& AnyOf(const std::vector<Promo>& promos) {
  return promos[size_t(Core::RandomManager::Next(0, int(promos.size())))];
}

Engine::SpritePtr MakeSprite(const Engine::Bitmap& picture) {
  return Engine::Sprite::FromTexture(Engine::Texture::Create(picture));
}

}  // namespace

PromoManager::PromoManager(IServiceLocator& container) : _container(container) {
  // Without a service no list is requested, and GetPromoData then merely notes the wish.
  if (container.NetRoot()->HasService())
    _subscriptions.Add<&PromoManager::OnInjectedMenu>(container.InjectedMenu, this);
}

void PromoManager::OnInjectedMenu() {
  _container.RestApiClient()->RequestPromo(
      [this, life = _life.Ref()](int64_t, const PromoViewModel& answer) {
        // The answer may come after this object is gone; the copied life reference tells so before
        // any member is used.
        if (!life.IsOver()) OnPromosReceived(answer);
      },
      {});
}

void PromoManager::OnPromosReceived(const PromoViewModel& answer) {
  // Each opening of the menu sends a request, but only the first answer is taken, or products
  // would be listed twice.
  if (std::exchange(_isListThere, true)) return;
  // Takes only products whose name can be that of a file, because their pictures are stored under it.
  std::ranges::copy_if(answer.PromoDatas, std::back_inserter(_promos),
                       [](const Promo& promo) { return PathHelper::IsPlainName(promo.Name); });
  if (std::exchange(_resumeGetPromoData, false)) GetPromoData();
}

void PromoManager::GetPromoData() {
  if (!_isListThere) {
    _resumeGetPromoData = true;
  } else if (!std::exchange(_isRunning, true)) {
    // A call during a run starts no second one; the event at the end of that run serves both.
    Engine::Application::Current().Routines().Start(DownloadAndChoose(), _life.Ref());
  }
}

// Downloads the pictures of one more product, then shows one that was ready before. The new one is only shown if there
// is no other.
Engine::Routine PromoManager::DownloadAndChoose() {
  std::vector<Promo> ready, missing;
  for (const Promo& promo : _promos) (IsDownloaded(promo) ? ready : missing).push_back(promo);
  if (!missing.empty()) {
    const Promo fetched = AnyOf(missing);
    co_await Download(fetched);
    // Added even if the download failed: Show checks the pictures itself and then leaves
    // _activePromo as it was.
    if (ready.empty()) ready.push_back(fetched);
  }
  if (!ready.empty()) co_await Show(AnyOf(ready));
  // Cleared before the event, so that a listener can start a new run from within it.
  _isRunning = false;
  CheckPromoCompleted.Raise(_activePromo);
}

// Takes the product by value, so that the routine keeps its own copy over the waits.
Engine::Routine PromoManager::Download(Promo promo) {
  const std::pair<std::string, std::filesystem::path> files[] = {{promo.ImageUri, PicturePath(promo)},
                                                                 {promo.IconUri, IconPath(promo)}};
  for (const auto& [address, file] : files) {
    // An earlier run may have left one of the two files; then only the other is fetched.
    if (Engine::Files::Exists(file)) continue;
    const auto call = OnlinePictures::Download(
        address, file, [](const auto&) {}, 15);
    while (!call->IsDone()) co_await Engine::NextFrame();
  }
}

Engine::Routine PromoManager::Show(Promo promo) {
  struct Pictures {
    std::shared_ptr<const Engine::Bitmap> Picture, Icon;
    int Left = 2;
  };
  // Shared with the callbacks, which must not depend on this routine still being there. Left
  // counts down for a null picture as well, so the wait ends in that case too.
  const auto pictures = std::make_shared<Pictures>();
  OnlinePictures::Read(PicturePath(promo), [pictures](auto picture) {
    pictures->Picture = std::move(picture);
    --pictures->Left;
  });
  OnlinePictures::Read(IconPath(promo), [pictures](auto icon) {
    pictures->Icon = std::move(icon);
    --pictures->Left;
  });
  while (pictures->Left > 0) co_await Engine::NextFrame();
  if (!pictures->Picture || !pictures->Icon) co_return;
  _activePromo = std::make_shared<PromoData>(
      PromoData{MakeSprite(*pictures->Picture), MakeSprite(*pictures->Icon), promo.Name, promo.ShopUri});
}

}  // namespace Qel::Quarvo
