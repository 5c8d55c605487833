// A bundle of sounds or music, with the table of its clips. It is loaded when it is first needed. A failure is logged
// once, and loading is tried again after a pause. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "content/PackMaps.h"
#include "core/tasks/Task.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "helpers/values/Constants.h"
#include "shell/ports/IAssetBundleManager.h"

namespace Qel::Quarvo {

class SoundBundle {
 public:
  SoundBundle(IAssetBundleManager& bundles, AssetBundleType type, std::function<void()> read);
  ~SoundBundle();
  SoundBundle(const SoundBundle&) = delete;

  bool IsLoaded() const { return _isLoaded; }
  // Loads the bundle unless it is loaded. `resume` functions run afterwards in the order of the calls, or at once if
  // the file is in memory.
  void Load(std::function<void()> resume = {});
  void Forget() { _isLoaded = false; }  // the next Load reads the table again

  // The records of a table that belong to this edition of the game. Empty, with a line in the log, if the bundle has no
  // such table.
  template <class Data>
  std::vector<Data> ReadTable(const char* name) const {
    const Engine::ObjectRef object = MakeTable(name);
    if (!object) return {};
    std::vector<Data> records = std::move(object->Find<PackMap<Data>>()->Datas);
    Engine::Destroy(object);
    std::erase_if(records, [](const Data& data) { return !(data.CloneId & uint32_t(Constants::CLONE)); });
    return records;
  }
  template <class T>
  std::shared_ptr<T> Read(std::string_view name) const {
    return _bundles.GetAssetFromBundle<T>(_type, name);
  }
  void ReleaseUnused() const { _bundles.ReleaseUnused(_type); }
  void Unload() { _bundles.UnloadAllAssets(_type); }

 private:
  Engine::ObjectRef MakeTable(const char* name) const;
  Engine::Routine Fetch();
  void Finish();

  IAssetBundleManager& _bundles;
  const AssetBundleType _type;
  const std::function<void()> _read;
  std::vector<std::function<void()>> _waiting;
  std::shared_ptr<Core::Task> _fetch;
  bool _isLoaded = false;
};

}  // namespace Qel::Quarvo
