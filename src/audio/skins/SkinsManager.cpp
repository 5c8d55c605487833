/*
 * Builds two tables of skins, one per gender, from a record table in a bundle, and puts the saved
 * skin on the local player. The constructor hooks up its signals and then starts Load, which waits
 * for the bundle, fills the tables, asks for a preview from each and fires Initialized when the
 * first tries for atlases are over. Requests for atlases run beside that as tasks, keyed by tag in
 * lower case. Dressing is subscribed to Initialized instead of being called directly, so that it
 * does not read tables that are still empty.
 */
#include "audio/skins/SkinsManager.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/base/Words.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/hands/HandsController.h"
#include "shell/BundleLoading.h"
#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {
namespace {

using Engine::SpritePtr;
using Engine::TexturePtr;

constexpr const char *TABLE = "SkinPackMap", *EXPORTS = "Dovrel_skin_atlas";

// Loads nothing itself: the returned function does so when called. It copies the name but holds
// the bundle manager by reference, so that manager must outlive the skins.
template <class T>
std::function<std::shared_ptr<T>()> Reader(IAssetBundleManager& bundles, const std::string& name) {
  return [&bundles, name] { return bundles.GetAssetFromBundle<T>(AssetBundleType::Skins, name); };
}

// The figure that players may save. These pictures lie in an atlas of their own.
SpritePtr ReadExport(IAssetBundleManager& bundles, const std::string& name) {
  const AssetBundleVariantType skins(AssetBundleType::Skins);
  SpritePtr sprite = bundles.GetAssetFromBundle<Engine::Sprite>(skins, name);
  // The second read can succeed where the first gave null, because the atlas and its sub-assets
  // have been loaded in between. If the atlas is not there, the result stays null.
  if (!sprite && bundles.GetAssetWithSubAssetsFromBundle(skins, EXPORTS))
    sprite = bundles.GetAssetFromBundle<Engine::Sprite>(skins, name);
  return sprite;
}

}  // namespace

SkinId::SkinId(const SkinMapValue& skin) : SkinId(skin.Id, skin.Gender) {}

// The paths are copied into the readers, because the record belongs to an object that BuildTables
// destroys.
SkinMapValue::SkinMapValue(const SkinPackMapData& data, IAssetBundleManager& bundles)
    : Id(data.Id),
      Gender(data.Gender),
      Version(data.Version),
      Name(data.Name),
      HairColor(data.HairColor),
      _texture(Reader<Engine::Texture>(bundles, data.TexturePath)),
      _preview(Reader<Engine::Sprite>(bundles, data.SpritePath)),
      _export([&bundles, name = data.ExportSpritePath] { return ReadExport(bundles, name); }) {}

void SkinsManager::Table::Add(std::unique_ptr<SkinMapValue> skin) {
  // Numbers are unique within one table only: a boy and a girl may both have skin 3, as each
  // gender has its own table.
  if (Find(skin->Id)) throw std::invalid_argument("There are two skins " + std::to_string(skin->Id));
  _all.push_back(std::move(skin));
}

const SkinMapValue* SkinsManager::Table::Find(int32_t id) const {
  // The result points to the skin itself, not into the vector, so it stays valid when more skins
  // are added and ends with Clear.
  const auto found = std::ranges::find(_all, id, [](const auto& skin) { return skin->Id; });
  return found == _all.end() ? nullptr : found->get();
}

// A saved number that is gone, say 57, gives skin 0. Without a skin 0, as in an empty table, it
// throws.
const SkinMapValue& SkinsManager::Table::Get(int32_t id) const {
  if (const SkinMapValue* skin = Find(id)) return *skin;
  if (const SkinMapValue* first = Find(0)) return *first;
  throw std::out_of_range("There are no skins yet");
}

SkinsManager::SkinsManager(IServiceLocator& container) : _container(container) {
  RegisterPackMaps();
  // This hook has to be in place before Load starts, since the previews that Load asks for need an
  // atlas that is supplied through it.
  _subscriptions.Add<&SkinsManager::OnAtlasRequested>(Engine::Resources::AtlasRequested, this);
  _subscriptions.Add<&SkinsManager::OnApplicationClosed>(container.ApplicationClosed, this);
  _subscriptions.Add<&SkinsManager::OnInjectedGame>(container.InjectedGame, this);
  _load = Core::Task::Create(Load());
}

// Shares its teardown with the closing of the application, which may have come first. The service
// locator is used here, so it must outlive this object.
SkinsManager::~SkinsManager() { OnApplicationClosed(); }

void SkinsManager::OnApplicationClosed() {
  // Signals go first, so that none of them starts another atlas task while the running ones are
  // being disposed of. The bundle's assets go last, after the tables and tasks that use them.
  _subscriptions.Clear();
  _world.Clear();
  _undressed.Clear();
  SkinDatasBoy.Clear();
  SkinDatasGirl.Clear();
  _load->Dispose();
  for (auto& [tag, task] : _atlasRetrivalTask) task->Dispose();
  _atlasRetrivalTask.clear();
  Initialized.Clear();
  _container.AssetBundleManager()->UnloadAllAssets(AssetBundleType::Skins);
}

const SkinsManager::Table& SkinsManager::CurSkinDatas() const { return SkinDatas(_container.GameSettings()->Gender()); }

Engine::Routine SkinsManager::Load() {
  co_await LoadBundle(_container.AssetBundleManager(), AssetBundleType::Skins);
  BuildTables();
  // Asks for the atlas of previews, which holds those of all skins and is loaded later.
  SkinDatasBoy.Get(0).Preview();
  // Get throws when a table has no skin 0, so the bundle needs one for both genders, or
  // Initialized is not reached.
  SkinDatasGirl.Get(0).Preview();
  while (!_firstAttempts.empty()) co_await Engine::NextFrame();
  // Reached when the first tries have ended, found or not, so a missing atlas delays the start but
  // does not block it.
  Initialized.Fire();
}

void SkinsManager::BuildTables() {
  IAssetBundleManager& bundles = *_container.AssetBundleManager();
  const auto source = bundles.GetAssetFromBundle<Engine::Template>(AssetBundleType::Skins, TABLE);
  if (!source) throw std::runtime_error("The bundle of skins has no table");
  // The table is a component of a template, so an instance is made to read it and destroyed once
  // the skins have copied what they need. Records whose gender is neither 0 nor 1 are passed over.
  const Engine::ObjectRef object = Engine::Instantiate(*source);
  for (const SkinPackMapData& data : object->Find<SkinPackMap>()->Datas)
    if (data.Gender == 1 || data.Gender == 0)
      (data.Gender == 1 ? SkinDatasBoy : SkinDatasGirl).Add(std::make_unique<SkinMapValue>(data, bundles));
  Engine::Destroy(object);
}

void SkinsManager::OnAtlasRequested(const std::string& tag, const Engine::Resources::SupplyAtlas& supply) {
  const std::string key = Engine::ToLower(tag);
  // A tag that is still being retrieved is not asked for twice, even if its letters differ in
  // case.
  if (_atlasRetrivalTask.contains(key)) return;
  // The key goes in before the task is made, because RetrieveAtlas takes it out after its first
  // try. In the other order a key could be left behind, and Load would wait for ever.
  _firstAttempts.insert(key);
  _atlasRetrivalTask[key] = Core::Task::Create(RetrieveAtlas(tag, supply));
}

// Loads an atlas of pictures, and tries again every 10 seconds. Other parts of the game only wait for the first try,
// because the bundle of skins may not have this atlas.
Engine::Routine SkinsManager::RetrieveAtlas(std::string tag, Engine::Resources::SupplyAtlas supply) {
  constexpr double RETRY_SECONDS = 10;
  // The tag and the callback are parameters by value, since the coroutine outlives the references
  // given to OnAtlasRequested.
  const std::string key = Engine::ToLower(tag);
  const BundleRequest skins = std::make_shared<AssetBundleVariantType>(AssetBundleType::Skins);
  for (bool isReported = false;;) {
    const IAssetBundleManager::Assets found = std::make_shared<std::vector<Engine::AssetPtr>>();
    Engine::Routine load = _container.AssetBundleManager()->GetAssetFromBundleAsync(skins, tag, found, true, false);
    co_await load;
    // Done whether or not the atlas was found: this is what lets Load go on. On later tries there
    // is nothing left to erase.
    _firstAttempts.erase(key);
    if (!found->empty()) {
      supply(found->front().As<Engine::SpriteAtlas>());
      // Only success removes the entry, so a later request for this tag starts a new retrieval,
      // while one made between tries is ignored.
      _atlasRetrivalTask.erase(key);
      co_return;
    }
    // The exchange leaves the flag set, so a long row of failed tries writes one line to the log.
    if (!std::exchange(isReported, true)) Core::DebugQel::LogError("There is no atlas " + tag + " among the skins");
    co_await Engine::Seconds(RETRY_SECONDS);
  }
}

// --- The skin of the player at this device

void SkinsManager::OnInjectedGame() {
  // Drops the subscription of the game before, or one registration would be handled twice.
  _world.Clear();
  _world.Add<&SkinsManager::OnPlayerRegistered>(_container.EventManager()->PlayerRegistered, this);
}

void SkinsManager::OnPlayerRegistered(INetworkPlayer& player) {
  if (&player != _container.Network()->PlayerManager().GetLocalPlayer()) return;
  // Replaces an earlier subscription, so a player who registers again is not dressed once for each
  // registration.
  _undressed.Clear();
  _undressed.Add<&SkinsManager::DressPlayer>(Initialized, this);
}

void SkinsManager::DressPlayer() {
  IClientPlayerController* player = _container.GameInjected() ? LocalPlayer(_container) : nullptr;
  // The game may have ended, or the body may not exist yet, when Initialized arrives. Then nothing
  // is done.
  if (!player || !player->PlayerMob() || !player->PlayerMob()->PlayerGo()) return;
  const int gender = player->Gender();
  // The gender is the player's own, not the one in the settings, and the saved number is looked up
  // for that same gender.
  const SkinMapValue& skin = SkinDatas(gender).Get(_container.GameSettings()->GetSavedSkinId(gender));
  PlayerGo& view = *player->PlayerMob()->PlayerGo();
  view.LoadLocalTextures(skin.Texture(), skin.HairColor);
  if (HandsController* hands = player->HandsController()) hands->FpHand().SetSkin(skin.Texture());
}

}  // namespace Qel::Quarvo
