#include "audio/sounds/SoundBundle.h"

#include <string>
#include <utility>

#include "core/DebugQel.h"

namespace Qel::Quarvo {

SoundBundle::SoundBundle(IAssetBundleManager& bundles, AssetBundleType type, std::function<void()> read)
    : _bundles(bundles), _type(type), _read(std::move(read)) {
  _subscriptions.Add<&SoundBundle::OnBundleLoaded>(bundles.BundleLoadingFinished, this);
}

SoundBundle::~SoundBundle() {
  if (_fetch) _fetch->Dispose();
}

void SoundBundle::Load(std::function<void()> resume) {
  if (_isLoaded) return;
  if (resume) _waiting.push_back(std::move(resume));
  if (_bundles.IsBundleLoaded(_type)) return Finish();
  if (!_fetch || !_fetch->Running()) _fetch = Core::Task::Create(Fetch());
}

Engine::Routine SoundBundle::Fetch() {
  constexpr double RETRY_SECONDS = 10;
  for (bool isReported = false; !_bundles.IsBundleLoaded(_type);) {
    _bundles.LoadBundle(_type);
    _hasFailed = false;  // what is reported inside the call is of earlier requests
    while (!_bundles.IsBundleLoaded(_type) && !_hasFailed) co_await Engine::NextFrame();
    if (!_hasFailed) break;
    if (!std::exchange(isReported, true))
      Core::DebugQel::LogError("The bundle " + KitloCore::ToString(_type) + " can't be loaded");
    co_await Engine::Seconds(RETRY_SECONDS);
  }
  if (!_isLoaded) Finish();
}

void SoundBundle::OnBundleLoaded(const BundleRequest& bundle, bool success) {
  if (!success && (bundle->AssetBundleType == _type || bundle->AssetBundleType == AssetBundleType::Root))
    _hasFailed = true;
}

void SoundBundle::Finish() {
  _read();
  _isLoaded = true;
  for (const std::function<void()>& resume : std::exchange(_waiting, {})) resume();
}

Engine::ObjectRef SoundBundle::MakeTable(const char* name) const {
  if (const auto source = Read<Engine::Template>(name)) return Engine::Instantiate(*source);
  Core::DebugQel::LogError("The bundle " + KitloCore::ToString(_type) + " has no table " + name);
  return {};
}

}  // namespace Qel::Quarvo
