// All skins of players, read from the bundle of skins once for the whole run. Textures and pictures are loaded when
// they are first asked for. Who plays here wears the one that he has saved. Main thread.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "audio/skins/SkinId.h"
#include "content/PackMaps.h"
#include "core/collections/DeferredContainer.h"
#include "core/signals/Signal.h"
#include "core/signals/Subscriptions.h"
#include "core/tasks/Task.h"
#include "engine/gfx/Sprite.h"
#include "shell/ports/IAssetBundleManager.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;

struct SkinMapValue {
  SkinMapValue(const SkinPackMapData& data, IAssetBundleManager& bundles);

  const int32_t Id, Gender, Version;
  const std::string Name;
  const Engine::Rgba8 HairColor;
  Engine::TexturePtr Texture() const { return _texture.Value(); }  // null: the bundle has none
  Engine::SpritePtr Preview() const { return _preview.Value(); }
  Engine::SpritePtr Export() const { return _export.Value(); }  // the figure that players may save

 private:
  mutable Core::DeferredContainer<Engine::TexturePtr> _texture;
  mutable Core::DeferredContainer<Engine::SpritePtr> _preview, _export;
};

class SkinsManager {
 public:
  // The skins of one gender, in the order of their records.
  class Table {
   public:
    void Add(std::unique_ptr<SkinMapValue> skin);  // std::invalid_argument when there is one of that number
    const SkinMapValue* Find(int32_t id) const;
    const SkinMapValue& Get(int32_t id) const;  // skin 0 when there is none of that number
    const std::vector<std::unique_ptr<SkinMapValue>>& All() const { return _all; }
    void Clear() { _all.clear(); }

   private:
    std::vector<std::unique_ptr<SkinMapValue>> _all;
  };

  explicit SkinsManager(IServiceLocator& container);
  ~SkinsManager();

  Table SkinDatasBoy, SkinDatasGirl;  // empty until Initialized
  const Table& CurSkinDatas() const;  // of the gender in the settings
  const Table& SkinDatas(int gender) const { return gender == 1 ? SkinDatasBoy : SkinDatasGirl; }
  Core::BufferedSignal Initialized{512};  // both tables are filled, and previews can be shown

 private:
  Engine::Routine Load();
  void BuildTables();
  Engine::Routine RetrieveAtlas(std::string tag, Engine::Resources::SupplyAtlas supply);
  void OnAtlasRequested(const std::string& tag, const Engine::Resources::SupplyAtlas& supply);
  void OnApplicationClosed();
  void OnInjectedGame();
  void OnPlayerRegistered(INetworkPlayer& player);
  void DressPlayer();

  IServiceLocator& _container;
  std::shared_ptr<Core::Task> _load;
  std::map<std::string, std::shared_ptr<Core::Task>> _atlasRetrivalTask;  // by tag in lower case
  std::set<std::string> _firstAttempts;                                   // tags of atlases in their first try
  Core::Subscriptions _undressed, _world, _subscriptions;
};

}  // namespace Qel::Quarvo
