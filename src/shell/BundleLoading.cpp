/*
 * Asks the bundle manager for a bundle, waits frame by frame for success or a failure event, and
 * starts over after a pause.
 */
#include "shell/BundleLoading.h"

#include <utility>

#include "core/DebugQel.h"

namespace Qel::Quarvo {

Engine::Routine LoadBundle(IAssetBundleManager* bundles, AssetBundleType type) {
  constexpr double RETRY_SECONDS = 10;
  bool hasFailed = false;
  // Lives in the routine's frame beside the flag it refers to, and is declared after it, so it is
  // destroyed first.
  const Engine::Subscription ends =
      bundles->BundleLoadingFinished.Subscribe([&hasFailed, type](const BundleRequest& bundle, bool success) {
        // A failed root bundle counts like a failure of the requested one.
        const bool isNeeded = bundle->AssetBundleType == type || bundle->AssetBundleType == AssetBundleType::Root;
        hasFailed |= !success && isNeeded;
      });
  for (bool isReported = false; !bundles->IsBundleLoaded(type);) {
    bundles->LoadBundle(type);
    hasFailed = false;  // a failure reported inside LoadBundle belongs to an earlier request
    while (!bundles->IsBundleLoaded(type) && !hasFailed) co_await Engine::NextFrame();
    if (!hasFailed) break;
    if (!std::exchange(isReported, true))
      Core::DebugQel::LogError("The bundle " + KitloCore::ToString(type) + " can't be loaded");
    co_await Engine::Seconds(RETRY_SECONDS);
  }
}

}  // namespace Qel::Quarvo
