/*
 * Keeps the connection state of the online service and hands out the controllers that need it.
 * Connect is the hub: it runs at construction and again on ServerChanged, stops the old check, and
 * starts one routine that reads the list of servers into the host resolver and one that probes for
 * an answer again and again. Both are tied to _life. The rest passes application events on to
 * advertising and network, and decides who may write to the world.
 */
#include "services/hosts/WexlorRoot.h"

#include "content/catalogues/SharedBlueprintsController.h"
#include "content/catalogues/SharedFurnitureController.h"
#include "content/catalogues/SharedWorldsController.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "services/rest/JsonForm.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

constexpr float MAP_TIMEOUT = 10, CHECK_PERIOD = 15;  // s

struct InfrastructureMap {
  std::vector<std::string> Balancers;
};
template <class F>
void Form(F& f, InfrastructureMap& m) {
  f("Balancers", m.Balancers);
}

// Whether a server can be reached. Any answer of the online service is enough; a web page must exist.
bool IsAnswered(const Engine::HttpResult& result, bool isPage) {
  // Status 404 from the service still proves that it is there, while the same status from the
  // probe page counts as no connection.
  return result.Outcome == Engine::HttpResult::End::Answered && (!isPage || result.Status < 400);
}

}  // namespace

// The resolver holds a reference to the settings, so it gets the member and not the parameter,
// which has been moved from. For this _settings must stay declared before _hosts.
WexlorRoot::WexlorRoot(IServiceLocator& container, OnlineSettings settings, const IUserData& user)
    : _container(container), _settings(std::move(settings)), _hosts(_settings, user) {
  Engine::Application& app = Engine::Application::Current();
  _subscriptions.Add<&WexlorRoot::OnPauseChanged>(app.PauseChanged, this);
  _subscriptions.Add<&WexlorRoot::OnFocusChanged>(app.FocusChanged, this);
  _subscriptions.Add<&WexlorRoot::Connect>(_hosts.ServerChanged, this);
  _subscriptions.Add<&WexlorRoot::OnApplicationClosed>(container.ApplicationClosed, this);
  Connect();
}

void WexlorRoot::Connect() {
  // The old check has to end first, since two of them would set the same flag in turn.
  _checking.Stop();
  SetInternetConnection(false);
  const bool hasBundles = Engine::Http::IsTrustworthy(_settings.ContentServer);
  // Content bundles and the web share need HTTP even if there is no service, hence this stands
  // before the early return.
  if (hasBundles || !_settings.WebShare.empty()) Engine::Http::SetEnabled(true);
  if (!HasService()) return;
  Engine::Http::SetEnabled(true);
  Engine::RoutineRunner& routines = Engine::Application::Current().Routines();
  // BeginReadingMap sets a plain flag, not a count, so a second reading must not start while one
  // is under way.
  if (_hosts.IsReady()) routines.Start(ReadInfrastructureMap(), _life.Ref());
  _checking = routines.Start(CheckConnection(), _life.Ref());
}

Engine::Routine WexlorRoot::ReadInfrastructureMap() {
  const ServerType type = _hosts.ServerType();
  const char* document = type == ServerType::Release   ? "/webapimap/production.json"
                         : type == ServerType::Develop ? "/webapimap/develop.json"
                                                       : nullptr;
  // Only Release and Develop have a document. Leaving here, before BeginReadingMap, keeps the
  // resolver ready.
  if (!document || !Engine::Http::IsTrustworthy(_settings.Map)) co_return;
  _hosts.BeginReadingMap();
  const auto call = Engine::Http::Send({.Url = _settings.Map + document, .TimeoutSeconds = MAP_TIMEOUT});
  while (!call->IsDone()) co_await Engine::NextFrame();
  const Engine::HttpResult& result = call->Result();
  // A failed download leaves the resolver's present list alone, whereas a list that cannot be
  // parsed resets it.
  if (!result.IsOk()) {
    Core::DebugQel::LogError("The list of servers could not be read: " + result.Error);
  } else if (_hosts.ServerType() == type) {  // unless another server was chosen meanwhile
    Core::DebugQel::Log(result.Text());
    try {
      _hosts.SetInfrastructureMap(Json::Parse<InfrastructureMap>(result.Text()).Balancers);
    } catch (const std::exception& fault) {
      _hosts.ResetInfrastructureMap();
      Core::DebugQel::LogError("The list of servers has no sense: " + std::string(fault.what()));
    }
  }
  // Each path after BeginReadingMap has to come here, failures included, or calls to the service
  // would go on waiting.
  _hosts.EndReadingMap();
}

Engine::Routine WexlorRoot::CheckConnection() {
  for (;;) {
    const bool isPage = Engine::Http::IsWebAddress(_settings.ProbePage);
    // The address is asked for anew in each round, so the probe follows the resolver when it moves
    // to another server.
    const auto call = Engine::Http::Send({.Url = isPage ? _settings.ProbePage : _hosts.IP()});
    while (!call->IsDone()) co_await Engine::NextFrame();
    SetInternetConnection(IsAnswered(call->Result(), isPage));
    // The pause begins after the answer: if that takes 2 s, the probes start about 17 s apart.
    co_await Engine::RealSeconds(CHECK_PERIOD);
  }
}

void WexlorRoot::SetInternetConnection(bool isThere) {
  // The new value is stored before the event is raised, so a listener that asks
  // HasInternetConnection gets it. An unchanged value raises nothing.
  if (std::exchange(_hasInternetConnection, isThere) != isThere) InternetConnectionStatusChanged.Raise(isThere);
}

// --- Shared worlds, plans and furniture

PregeneratedWorldsController* WexlorRoot::PregeneratedWorlds() {
  // This check stands before the cached controller, so the caller gets null whenever there is no
  // address, even if a controller was made earlier. The pointer stays owned by this object.
  if (!HasService()) return nullptr;
  if (!_sharedWorlds) _sharedWorlds = std::make_unique<SharedWorldsController>(_container);
  return _sharedWorlds.get();
}

PregeneratedBlueprintsController* WexlorRoot::PregeneratedBlueprints() {
  if (!HasService()) return nullptr;
  if (!_sharedBlueprints) _sharedBlueprints = std::make_unique<SharedBlueprintsController>(_container);
  return _sharedBlueprints.get();
}

FurnitureBundleController* WexlorRoot::FurnitureBundleController() {
  if (!HasService()) return nullptr;
  if (!_sharedFurniture) _sharedFurniture = std::make_unique<SharedFurnitureController>(_container);
  return _sharedFurniture.get();
}

// --- The world and the program

void WexlorRoot::UpdateDifficulty(KitloCore::LevelDifficulty difficulty) {
  if (_container.GameData()) _container.GameData()->WorldData.LevelDifficulty = difficulty;
  _container.GameSettings()->SetDifficulty(difficulty);
}

bool WexlorRoot::IsCanWrite(const std::string& playerId) const {
  using KitloCore::AccessMode;
  const GameData* game = _container.GameData();
  // Must come first: in a world of this level everyone may write, whatever Accesses holds.
  // Elsewhere a player without an entry is refused.
  if (game && game->WorldData.WorldAccessLevel == KitloCore::WorldAccessLevel::BadWorld) return true;
  const auto access = Accesses.find({.Player = {.PublicKey = playerId}});
  if (access == Accesses.end()) return false;
  const AccessMode mode = access->AccessMode;
  return mode == AccessMode::Owner || mode == AccessMode::Admin || mode == AccessMode::Write;
}

void WexlorRoot::StartEndlessCoroutine(const Engine::Routine& routine) {
  Engine::Application::Current().Routines().Start(routine, _life.Ref());
}

void WexlorRoot::OnPauseChanged(bool isPaused) {
  if (_container.AdvertisingController()) _container.AdvertisingController()->ApllicationPaused(isPaused);
  IMultiplayerMode* mode = _container.Network() ? _container.Network()->MultiplayerManager() : nullptr;
  if (mode) mode->OnApplicationPause(isPaused);
}
void WexlorRoot::OnFocusChanged(bool hasFocus) {
  if (_container.AdvertisingController()) _container.AdvertisingController()->ApplicationFocused(hasFocus);
}
void WexlorRoot::OnApplicationClosed() {
  if (_container.Network()) _container.Network()->Disconnect();
}

}  // namespace Qel::Quarvo
