/*
 * Loads one bundle on demand and then wakes those who wait for it. Load finishes at once if the
 * bundle is in memory and otherwise shares one running Fetch among its callers; both ways end in
 * Finish.
 */
#include "audio/sounds/SoundBundle.h"

#include <string>
#include <utility>

#include "core/DebugQel.h"
#include "shell/BundleLoading.h"

namespace Qel::Quarvo {

SoundBundle::SoundBundle(IAssetBundleManager& bundles, AssetBundleType type, std::function<void()> read)
    : _bundles(bundles), _type(type), _read(std::move(read)) {}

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
  co_await LoadBundle(&_bundles, _type);
  // Another call of Load may have found the bundle in memory and finished during the wait, and the
  // table must not be read twice.
  if (!_isLoaded) Finish();
}

void SoundBundle::Finish() {
  _read();
  _isLoaded = true;
  // The flag is already set and the list emptied, so a function that calls Load again returns at
  // once and does not disturb this loop.
  for (const std::function<void()>& resume : std::exchange(_waiting, {})) resume();
}

Engine::ObjectRef SoundBundle::MakeTable(const char* name) const {
  if (const auto source = Read<Engine::Template>(name)) return Engine::Instantiate(*source);
  Core::DebugQel::LogError("The bundle " + KitloCore::ToString(_type) + " has no table " + name);
  return {};
}

}  // namespace Qel::Quarvo
