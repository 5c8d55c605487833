/*
 * Runs a player's session in a world on a server: it finds a host, says hello, reports the
 * player's moves, gear, items and chat, and turns incoming messages into other players, items and
 * changes of blocks. Init binds the events and starts the search; a found host leads to Connect,
 * and from then on OnFrame delivers messages, which pass through OnMessageReceived to
 * HandleReceivedMessage. OnLate sends the changes of blocks, and OnFrameOver pushes at the end of
 * the frame. The flags _isConnected, _isConnecting, _onPause and _wasEverConnected decide together
 * whether silence leads to a new search or a reconnect.
 */
#include "network/modes/BaseMultiplayerModeManager.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "audio/skins/SkinsManager.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "entities/EntityPools.h"
#include "entities/drops/ItemHelper.h"
#include "entities/spectators/Spectator.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/PlayerCodes.h"
#include "input/body/PlayerMob.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "network/chat/ChatManager.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/environment/EnvironmentManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/WorldBounds.h"

namespace Qel::Quarvo {

using KitloCore::ArmorType;
using KitloCore::MessageType;
using Self = BaseMultiplayerModeManager;

namespace {

constexpr std::chrono::seconds LONGEST_PAUSE{120};
constexpr int MOST_NEW_IDS = 3;           // that a player takes in one world because his own is taken
constexpr size_t MOST_PLAYERS = 256;      // whom a server can show here; honest ones have fewer
// Together with LONGEST_WAITING this keeps the waiting messages below 4096 * 4096 bytes, which is
// 16 MiB.
constexpr size_t MOST_WAITING = 4096;     // messages about players whose bodies are not loaded yet
constexpr size_t LONGEST_WAITING = 4096;  // bytes of such a message; honest ones have some hundred
constexpr float STEP = 0.1f, TURN = 5;    // smallest move and turn that are sent: blocks, degrees

// Hello and Disconnect are missing here because they can also concern the player at this device;
// OnMessageReceived looks at their user id instead.
bool IsAboutOthers(MessageType type) {
  using enum KitloCore::MessageType;
  return type == PlayerData || type == UpdateNickname || type == UpdateEquipment || type == PlayAnimation ||
         type == Shoot || type == Hit;
}

// Two null items count as the same and a null and an item as different, so callers know after a
// false result that at least one of them is set.
bool IsSame(const ItemPtr& a, const ItemPtr& b) { return a == b || (a && b && a->IsSameItem(*b)); }

}  // namespace

// World gets a reference to the client, so MultiplayerClient has to be constructed before it. The
// order of the members in the class decides that, not the order of this list.
BaseMultiplayerModeManager::BaseMultiplayerModeManager(IServiceLocator& container,
                                                       std::unique_ptr<IMultiplayerClient> client)
    : Container(container),
      MultiplayerClient(std::move(client)),
      World(container, *MultiplayerClient),
      _search(container, container.GameData()->WorldData.MultiplayerType) {}

BaseMultiplayerModeManager::~BaseMultiplayerModeManager() = default;

void BaseMultiplayerModeManager::Init(IClientPlayerController& player) {
  const WorldData& world = Container.GameData()->WorldData;
  const IGameSettings& settings = *Container.GameSettings();
  _isAlive = true;
  Player = &player;
  HelloData = {.Provider = KitloCore::Provider(1),
               .CloneId = KitloCore::CloneId::Ulbran,
               .UserId = CodePlayerId(player.PlayerId()).value_or(0),
               .Gender = uint8_t(settings.Gender()),
               .Skin = uint8_t(settings.GetSavedSkinIdForCurGender()),
               .NickName = player.Nickname(),
               .MultiplayerType = world.MultiplayerType};
  if (const ILocalizationController* texts = Container.LocalizationController())
    HelloData.SystemLanguage = uint8_t(texts->SystemLanguage());
  const std::string& id = world.SharedInfo.UniqeId;
  // Takes the number at the front of the text: "12ab" gives 12. Without a number there, WorldId
  // keeps its default.
  std::from_chars(id.data(), id.data() + id.size(), HelloData.WorldId);
  World.UserId = _playerData.UserId = HelloData.UserId;

  _subscriptions.Add<&Self::OnNickNameChanged>(player.NicknameChanged, this);
  _subscriptions.Add<&Self::OnArmorEquiped>(player.ArmorEquiped, this);
  _subscriptions.Add<&Self::OnItemInHandChanged>(player.OnItemInHandChange, this);
  _subscriptions.Add<&Self::OnAnimationChanged>(player.AnimationChanged, this);
  _subscriptions.Add<&Self::OnItemAdded>(player.Backpack()->ItemAdded, this);
  _subscriptions.Add<&Self::OnItemRemoved>(player.Backpack()->ItemRemoved, this);
  _subscriptions.Add<&Self::OnMessageReceived>(MultiplayerClient->MessageReceived, this);
  _subscriptions.Add<&Self::OnReconnectStarted>(MultiplayerClient->ReconnectStarted, this);
  _subscriptions.Add<&Self::OnError>(MultiplayerClient->ErrorOccurred, this);
  _subscriptions.Add<&Self::OnHostFound>(_search.Found, this);
  _subscriptions.Add<&Self::ShowDisconnect>(_search.Failed, this);
  IVantorEvents& clock = *Container.VantorEvents();
  _subscriptions.Add<&Self::OnApplicationQuit>(clock.ApplicationQuit, this);
  _subscriptions.Add<&Self::OnTick>(clock.OnTick, this);
  _subscriptions.Add<&Self::OnUpdated>(clock.OnUpdate, this);
  _subscriptions.Add<&Self::OnLate>(clock.OnLateUpdate, this);
  _subscriptions.Add<&ServerWorld::Note>(Container.World()->WorldChangeSent, &World);
  _subscriptions.Add<&ServerWorld::Send>(Container.TileEntityManager()->OperationDone, &World);
  _subscriptions.Add<&ServerWorld::OnChunkDisposed>(Container.EventManager()->ChunkDisposed, &World);
  _subscriptions.Add<&Self::Dispose>(Container.EjectedGame, this);
  Engine::FrameLoop& frames = Engine::Application::Current().Frames();
  _frames = frames.AddHook(Engine::Step::Jobs, Engine::Delegate<>::Bind<&Self::OnFrame>(this));
  _subscriptions.Add(frames.AddHook(Engine::Step::Sweep, Engine::Delegate<>::Bind<&Self::OnFrameOver>(this)));
  // The search starts after the handlers of Found and Failed are bound, so no result can be
  // missed.
  _search.Start();
  _subscriptions.Add<&Self::OnInjectedGame>(Container.InjectedGame, this);  // may call the handler at once
}

// In worlds on a server no creatures appear, nothing grows or spreads, and there is no rain.
void BaseMultiplayerModeManager::PrepareWorld() {
  Container.EntityLifeCycleSystem()->DisablePopulateWorld();
  Container.World()->TurnOffEvolution();
  if (WeatherController* weather = Container.WeatherController()) weather->TurnOffWeather();
  // Skins and bodies can be ready later than the first players arrive. DressAll then dresses those
  // whom Dress had to leave as they were, and OnBodiesLoaded handles the messages that were kept
  // in _untilBodies.
  if (SkinsManager* skins = Container.SkinsManager()) _subscriptions.Add<&Self::DressAll>(skins->Initialized, this);
  if (PrefabManager* templates = Container.PrefabManager())
    _subscriptions.Add<&Self::OnBodiesLoaded>(templates->LoadCompleted, this);
}

void BaseMultiplayerModeManager::Dispose() {
  // The exchange lets only the first call through, as the end of a game may be reported in more
  // than one way.
  if (!std::exchange(_isAlive, false)) return;
  _search.Stop();
  // The subscriptions go before the client is closed, so that an error or a message raised by
  // closing does not come back into an object that is being taken down.
  _subscriptions.Clear();
  _welcome.Clear();
  _frames.Detach();
  MultiplayerClient->Close();
  _isConnected = false;
  SpectatorDisconnected.Clear();  // screens that listen may have been destroyed in part
  PlayerDisconnected.Clear();
  while (!_spectators.empty()) Disconnect(_spectators.rbegin()->first);
}

// --- The connection to the server

void BaseMultiplayerModeManager::OnHostFound(const MultiplayerHostViewModel& host) {
  // Port 0 stands for no server. The notice is bound for the first host only; a host found again
  // after an error just connects.
  const bool isFirst = _server.Port == 0;
  _server = host;
  if (isFirst) _welcome.Add<&Self::OnWorldBuilded>(Container.World()->WorldBuilded, this);
  Connect();
}

void BaseMultiplayerModeManager::OnWorldBuilded() {
  _welcome.Clear();  // shows the notice only once: a long teleport builds the world again
  if (Container.UIManager()) Container.UIManager()->ShowNotice(NicknameMessage());
}

void BaseMultiplayerModeManager::ShowDisconnect() {
  const ILocalizationController* texts = Container.LocalizationController();
  if (!Container.UIManager() || !texts) return;
  OneButtonPanelOptions message;
  message.MessageText = texts->GetDescription(UIElement::NoServerMessage);
  message.OkButtonText = texts->GetDescription(UIElement::Close);
  // Captures the container and not this object, so the button does not depend on whether the
  // manager still exists when it is pressed.
  message.OkButtonAction = [&container = Container] { container.LeaveWorldRequest(); };
  message.ComesByItself = true;
  Container.UIManager()->Show(PanelType::DialogPanel, std::move(message));
}

// Starts a link to _server. Afterwards _isConnected says only that a link was begun, not that the
// server has answered; IsConnected asks in addition how long the server has been silent.
void BaseMultiplayerModeManager::Connect() {
  if (_server.Port == 0) return;
  // OnFrame measures the age of the link from this moment, so a long silence before it does not
  // end the new link at once.
  _connectRequest = Clock::now();
  Send(HelloData);
  MultiplayerClient->Init(_server.Host, _server.Port, GetSendInterval(), HelloData.UserId);
  MultiplayerClient->Start();
  _isConnecting = false;
  _isConnected = true;
}

bool BaseMultiplayerModeManager::IsConnected() const {
  return _isConnected && MultiplayerClient->SecondsSinceLastMessage() < SilenceTimeout;
}

// During a pause messages are left with the client, and a link that waits longer than
// LONGEST_PAUSE is closed; OnApplicationPause then sees from _isConnected that it has to connect
// again. Otherwise messages are delivered and silence is checked.
void BaseMultiplayerModeManager::OnFrame() {
  _search.Update();
  if (_onPause) {
    if (_isConnected && Clock::now() - _pause > LONGEST_PAUSE) {
      MultiplayerClient->Close();
      _isConnected = false;
    }
  } else {
    MultiplayerClient->Deliver();
    const std::chrono::duration<double> age = Clock::now() - _connectRequest;
    // _isAlive is asked after Deliver, because a delivered message can lead to Dispose. Silence
    // counts as an error only when the link itself is older than the timeout, so a server has that
    // long for its first answer.
    if (_isAlive && _isConnected && !IsConnected() && age.count() > SilenceTimeout) OnError();
  }
}

void BaseMultiplayerModeManager::OnFrameOver() { MultiplayerClient->Push(); }

// After an error a server that has never answered is given up, and the search for one goes on.
void BaseMultiplayerModeManager::OnError() {
  if (_wasEverConnected) return OnSpectatorMultiplayerClientErrorOccured();
  MultiplayerClient->Close();
  _isConnected = false;
  _search.Resume();
}

// The server ends the link, and the search tries again. When his own last link would be forgotten, somebody else is
// there with this player's id: he comes in with another one. A server that refuses those, too, is given up.
void BaseMultiplayerModeManager::OnIdTaken() {
  // An empty time point means that no refusal is pending. Any other message from the server
  // empties it again in OnMessageReceived, so the wait covers refusals in a row only.
  if (_idTaken == Clock::time_point()) _idTaken = Clock::now();
  if (Clock::now() - _idTaken < OldLinkForgotten) return;
  _idTaken = {};
  // The count rises before the comparison: the first, second and third new id are tried, and the
  // fourth time gives up. It also gives up when no other id can be had.
  if (++_newIds > MOST_NEW_IDS || !Container.Network()->User()->BecomeSomebodyElse(Container)) return GiveUp();
  Player->SetPlayerId(Container.Network()->UserId());
  // The same id is kept in four places, and all must agree before the chat starts and Connect
  // sends HelloData; otherwise IsOwn and the server would speak of different players.
  World.UserId = _playerData.UserId = HelloData.UserId = CodePlayerId(Player->PlayerId()).value_or(0);
  Container.Network()->StartChat();  // it knows him by his id
  MultiplayerClient->Close();
  Connect();
}

void BaseMultiplayerModeManager::GiveUp() {
  _search.Stop();
  MultiplayerClient->Close();
  _isConnected = false;
  // Port 0 makes Connect return at once and keeps OnApplicationPause from trying this server
  // again.
  _server = {};
  ShowDisconnect();
}

void BaseMultiplayerModeManager::SuggestReconnect(bool withPause) {
  // The exchange stands last on purpose: _isConnecting is set only when the other two conditions
  // allow a reconnect. While it is set further calls return here, until Connect clears it.
  if (!_canReconnectToWorld || _onPause || std::exchange(_isConnecting, true)) return;
  _isConnected = false;
  MultiplayerClient->Close();
  World.ReleaseAll();
  HandleReconnect(withPause);
}

void BaseMultiplayerModeManager::OnReconnect() {
  // The map holds copies of the players' data and not their bodies, as OnReconnectStarted disposes
  // of those.
  std::unordered_map<int64_t, SpectatorData> others;
  for (const Spectator* spectator : AllSpectators()) others.emplace(spectator->UserId, spectator->SpectatorData());
  Reconnect.Raise(others);
}

// Drops what the old link has told about players and items before it connects. The hellos of the
// new link add the players again, and messages still waiting for bodies would otherwise be applied
// to the new session.
void BaseMultiplayerModeManager::OnReconnectStarted() {
  while (!_spectators.empty()) Disconnect(_spectators.begin()->first);
  _untilBodies.clear();
  if (IDropManager* drops = Container.DropManager()) drops->RemoveAllItems();
  World.ClearUnsuccessfulBlockChanges();
  Connect();
}

void BaseMultiplayerModeManager::SendDisconnectMessage() {
  // The changes go before the farewell, while the server still counts the player as present.
  SendLastChanges();
  SendFarewell();
}

// The order matters: the hook lets falling blocks settle, which makes new changes, then World
// sends them, and PushAtOnce does not wait for OnFrameOver, since there may be no further frame.
void BaseMultiplayerModeManager::SendLastChanges() {
  if (!_wasEverConnected || !Container.GameInjected()) return;
  Container.World()->PreSaveHook.Raise();  // falling blocks land
  World.SendChanges();
  MultiplayerClient->PushAtOnce();
}

void BaseMultiplayerModeManager::SendFarewell() {
  // Set even if the server was never heard, so that SuggestReconnect does not bring back a player
  // who leaves by his own will.
  _canReconnectToWorld = false;
  if (_wasEverConnected)
    MultiplayerClient->SendMessageImmediately(
        KitloCore::DisconnectMessage{.UserId = HelloData.UserId}.Serialize(IMultiplayerClient::Version));
}

// Without a farewell: a window may be closed by mistake, and the place in a round then waits as after a crash.
void BaseMultiplayerModeManager::OnApplicationQuit() {
  SendLastChanges();
  _canReconnectToWorld = false;
  MultiplayerClient->Stop();
}

// A repeated report of the same state is ignored. After a pause of 30 seconds the link is normally
// still there and the waiting messages are delivered here; after more than 120 seconds OnFrame has
// closed it, and the player reconnects, or the search goes on if no server ever answered.
void BaseMultiplayerModeManager::OnApplicationPause(bool isPaused) {
  if (!_isAlive || isPaused == _onPause) return;
  if (isPaused) {
    _pause = Clock::now();
    _onPause = true;
    return;
  }
  _onPause = false;
  if (_server.Port && !_isConnected && !_isConnecting)
    return _wasEverConnected ? SuggestReconnect(false) : _search.Resume();
  // The messages of the whole pause arrive in one go. With this flag OnMessageReceived leaves out
  // shots and animations, which are long over, but still applies moves, blocks and items.
  _isCatchingUp = true;
  MultiplayerClient->Deliver();
  _isCatchingUp = false;
}

// --- Frames and ticks

void BaseMultiplayerModeManager::OnUpdated() {
  for (Spectator* spectator : AllSpectators()) spectator->OnUpdate();
}

void BaseMultiplayerModeManager::OnLate() { World.SendChanges(); }

void BaseMultiplayerModeManager::OnTick(int64_t tick) {
  UpdatePlayerData(false);
  const bool isSecondOver = tick % IVantorEvents::TicksInSeconds == 0;
  const float farthest = Player->EnvironmentManager() ? Player->EnvironmentManager()->FogController.Distance() : 0;
  for (Spectator* spectator : AllSpectators()) {
    spectator->PlayerCamera = Player->CameraTr();
    // The square lets a distance be compared without a root: 48 blocks give 2304. Without an
    // EnvironmentManager it is 0.
    spectator->VisibleDistaceSqr = farthest * farthest;
    spectator->OnTick(tick);
  }
  if (!isSecondOver) return;
  UpdateVisibleSpectators();
  World.ReleaseLate(tick);
}

// --- Messages

void BaseMultiplayerModeManager::OnMessageReceived(std::span<const uint8_t> data) {
  const auto type = MessageType(data[1]);
  // A refused id is dealt with before _wasEverConnected is set. A refusal is no admission, and
  // with the flag set OnError would reconnect instead of resuming the search.
  if (type == MessageType::Hello)
    if (const auto hello = Read<KitloCore::HelloMessage>(data);
        IsOwn(hello.UserId) && hello.ResponseCode == KitloCore::HelloMessage::ID_TAKEN)
      return OnIdTaken();
  _wasEverConnected = true;
  _idTaken = {};
  if (_isCatchingUp && (type == MessageType::Shoot || type == MessageType::PlayAnimation)) return;
  const bool isOthersHello = type == MessageType::Hello && !IsOwn(Read<KitloCore::HelloMessage>(data).UserId);
  const bool isOthersLeaving =
      type == MessageType::Disconnect && !IsOwn(Read<KitloCore::DisconnectMessage>(data).UserId);
  // Only messages that need another player's body wait. Blocks, chat and the player's own hello go
  // on at once, so the world can be entered meanwhile. The bytes are copied, because a span does
  // not own them.
  if (!_areBodiesLoaded && (IsAboutOthers(type) || isOthersHello || isOthersLeaving)) {
    if (_untilBodies.size() < MOST_WAITING && data.size() <= LONGEST_WAITING)
      _untilBodies.emplace_back(data.begin(), data.end());
    return;
  }
  HandleReceivedMessage(data);
}

void BaseMultiplayerModeManager::OnBodiesLoaded() {
  _areBodiesLoaded = true;
  // The flag is set and the list taken out first, so a handler that reaches OnReconnectStarted can
  // empty _untilBodies without disturbing this loop. The messages keep their order, so a hello
  // comes before the gear of the same player.
  for (const std::vector<uint8_t>& message : std::exchange(_untilBodies, {})) HandleReceivedMessage(message);
}

void BaseMultiplayerModeManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  using namespace KitloCore;
  switch (MessageType(data[1])) {
    case MessageType::Hello:
      return HandleHello(Read<HelloMessage>(data));
    case MessageType::PlayerData:
      return Move(Read<PlayerDataMessage>(data));
    case MessageType::System:
      return SystemLine.Raise(Read<SystemMessage>(data).Message);
    case MessageType::Chat: {
      const auto chat = Read<ChatMessage>(data);
      Spectator* sender = FindSpectator(chat.UserId);
      // A private line from player 7 to player 9 is shown to 7 and 9 but not to 8. Lines of a
      // sender who is not known here are dropped, whether private or not.
      const bool isHeard = IsOwn(chat.UserId) || (sender && (!chat.IsPrivate || IsOwn(chat.ReceiverId)));
      Quarvo::ChatManager* talk = Container.Network()->ChatManager();
      if (!isHeard || !Container.GameSettings()->ChatStatus() || (talk && !talk->MayTalk(chat.UserId))) return;
      if (sender) sender->ShowMessage(chat.Message);
      return ChatLine.Raise(chat.UserId, chat.ReceiverId, chat.IsPrivate, chat.Message);
    }
    case MessageType::ChatResponse: {
      const auto line = Read<ChatResponseMessage>(data);
      // Set before the setting is asked, so the history counts as received also when the chat is
      // switched off.
      ChatHistoryReceived = true;
      if (!Container.GameSettings()->ChatStatus()) return;
      if (Spectator* sender = FindSpectator(line.UserId)) sender->ShowMessage(line.Message);
      return HistoryLine.Raise(line.NickName, line.Message);
    }
    case MessageType::RequestHello:
      if (IsOwn(Read<RequestHelloMessage>(data).UserId)) Send(HelloData);
      return;
    case MessageType::Disconnect: {
      const int64_t user = Read<DisconnectMessage>(data).UserId;
      if (!IsOwn(user)) return Disconnect(user);
      return MultiplayerClient->Close();  // the lost connection is noticed soon
    }
    case MessageType::StartGame:
      // Only the first message sets the time; later ones are just counted and do not move the
      // start of the game.
      if (++_startGameMessagesCount == 1) _gameStartedTime = Engine::Time::Real();
      return;
    case MessageType::EndGame:
      // After the end of a round a lost link is final: SuggestReconnect returns at once.
      _canReconnectToWorld = false;
      return;
    case MessageType::UpdateNickname: {
      const auto name = Read<UpdateNicknameMessage>(data);
      if (Spectator* spectator = FindSpectator(name.UserId)) spectator->UpdateViewData(name.Nickname);
      return SpectatorNameChanged.Raise(name.UserId, name.Nickname);
    }
    case MessageType::UpdateEquipment: {
      const auto worn = Read<UpdateEquipmentMessage>(data);
      if (Spectator* spectator = FindSpectator(worn.UserId)) spectator->UpdateViewData(worn.Item, worn.ArmorType);
      return;
    }
    case MessageType::PlayAnimation: {
      const auto played = Read<PlayAnimationMessage>(data);
      if (Spectator* spectator = FindSpectator(played.UserId))
        spectator->PlayAnimation(played.AnimationType, played.Active);
      return;
    }
    case MessageType::SetBlock:
      return World.Apply(Read<SetBlockMessage>(data));
    case MessageType::ChunkDiff:
      return World.Apply(Read<ChunkDiffMessage>(data));
    case MessageType::UpdateChest:
      return World.Apply(Read<UpdateChestMessage>(data));
    case MessageType::ReceiveItem: {
      const KitloCore::MinigameItem given = Read<ReceiveItemMessage>(data).Item;
      const ItemPtr item = Helper::CreateItem(given, given.StackCount());
      if (!item) return;
      // Counts the whole stack, including the part that the backpack cannot take.
      ItemsReceived[item->ItemId] += item->StackCount();
      // The answer tells the server in which slot the item lies.
      const int left = item->StackCount() - Player->Backpack()->Add(item, item->StackCount(), true);
      if (left <= 0) return;
      // If 10 pieces come and the backpack takes 7, left is 3, and these 3 are dropped where the
      // player stands.
      item->SetStackCount(left);
      return Container.DropManager()->DropItem(Player->PlayerData().DimensionType, Player->CurrentPosWorld(), item);
    }
    case MessageType::RemoveFromInventory: {
      auto removed = Read<KitloCore::RemoveFromInventory>(data);
      const int slot = removed.Item.BackpackId();
      const ItemPtr wanted = Helper::ToItem(removed.Item), there = Player->Backpack()->GetByIndex(slot);
      const bool isThere = wanted && there && there->IsSameItem(*wanted);  // the player may have dropped it meanwhile
      // The answer carries the number that was really removed. If the server wants 5 pieces from a
      // slot that is empty or holds another item, nothing is taken and it hears 0.
      removed.Item.SetStackCount(isThere ? Player->Backpack()->RemoveByIndex(slot, removed.Item.StackCount(), false)
                                         : 0);
      removed.Item.SetBackpackId(-1);  // -1 in an answer: the server knows the slot
      removed.UserId = HelloData.UserId;
      return Send(removed);
    }
    case MessageType::ShowMessages: {
      const auto counts = Read<ServerShowMessages>(data);
      Core::DebugQel::LogError("-------------------------------------");
      Core::DebugQel::LogError("Messages");
      for (const auto& [type, count] : counts.Messages)
        Core::DebugQel::LogError("Received messages=> " + ToString(type) + " - " + std::to_string(count));
      Core::DebugQel::LogError("Blocks");
      for (const auto& [id, count] : counts.Blocks)
        Core::DebugQel::LogError("Set block message=> " + ToString(ItemId(id)) + " - " + std::to_string(count));
      return;
    }
    default:
      return;
  }
}

// Serves newcomers and players already known alike: a further hello only renews name, team and
// looks. SpectatorConnected is raised last and for newcomers only, so its listeners find the data
// filled in.
void BaseMultiplayerModeManager::HandleHello(const KitloCore::HelloMessage& hello) {
  if (IsOwn(hello.UserId)) return HandleOwnHello(hello);
  // The number in a message may name no team; one above Team_8 counts as none.
  const Team team = hello.Team <= Team::Team_8 ? hello.Team : Team::None;
  Spectator* known = FindSpectator(hello.UserId);
  if (!known && _spectators.size() >= MOST_PLAYERS) return;
  Spectator* spectator = known ? known : AddSpectator(hello);
  if (!spectator) return;
  spectator->UpdateViewData(hello.NickName, team, hello.Skin, hello.Gender);
  Dress(*spectator);
  if (!known) SpectatorConnected.Raise(hello.UserId, spectator->SpectatorData());
}

void BaseMultiplayerModeManager::HandleOwnHello(const KitloCore::HelloMessage& hello) {
  HelloData.RoomId = hello.RoomId;
  HelloData.Team = hello.Team <= Team::Team_8 ? hello.Team : Team::None;
  Player->SetTeam(uint8_t(HelloData.Team));
  // The own team must be set before this loop. Each name is copied, because UpdateViewData may
  // write to the very record it comes from.
  for (Spectator* other : AllSpectators())  // their names tell who is a mate
    other->UpdateViewData(std::string(other->SpectatorData().NickName));
  const auto& spawns = Container.GameData()->WorldData.TeamSpawnPoints;
  const auto spawn = spawns.find(HelloData.Team);
  TeamSpawnPoint = spawn == spawns.end() ? Vector3i() : spawn->second;
  LastReceivedHelloForPlayer = Engine::Time::Real();
  PlayerConnected.Raise(hello.UserId, hello.NickName, HelloData.Team);
  SpectatorNameChanged.Raise(hello.UserId, hello.NickName);  // another player may have had his name before him
  // Runs at each hello for this player, so a new link after a reconnect gets its subscriptions as
  // well.
  World.SubscribeAll();
}

// --- The other players

Spectator* BaseMultiplayerModeManager::FindSpectator(int64_t userId) const {
  const auto found = _spectators.find(userId);
  return found == _spectators.end() ? nullptr : found->second.Get();
}

// The list is separate from _spectators, so a player may be erased from the map while a caller
// loops over it. Entries whose body is gone are left out.
std::vector<Spectator*> BaseMultiplayerModeManager::AllSpectators() const {
  std::vector<Spectator*> all;
  for (const auto& [id, spectator] : _spectators)
    if (Spectator* there = spectator.Get()) all.push_back(there);
  return all;
}

Spectator* BaseMultiplayerModeManager::AddSpectator(const KitloCore::HelloMessage& hello) {
  EntityData record;
  record.Id = hello.Gender == 1 ? EntityId::SpectatorBoy : EntityId::SpectatorGirl;
  record.CustomData = {hello.UserId};
  record.Guid = KitloCore::Guid::NewGuid();
  auto* spectator = dynamic_cast<Spectator*>(Container.EntityPools()->GetEntity(record.Id));
  if (!spectator) return nullptr;
  spectator->Init(nullptr, record, false, false);
  _spectators[hello.UserId] = spectator;
  // Keeps _spectators right when the body is disposed of by something other than Disconnect.
  spectator->Disposed.Add(Engine::Delegate<int64_t>::Bind<&Self::OnSpectatorDisposed>(this));
  PlaceSpectatorToSpawnPoint(*spectator, hello.Team);
  Container.EntityLifeCycleSystem()->RaiseEntityInited(*spectator);
  return spectator;
}

// Removes a player. He may come back in the same frame, with another body.
void BaseMultiplayerModeManager::Disconnect(int64_t userId) {
  PlayerDisconnected.Raise();
  Spectator* spectator = FindSpectator(userId);
  OnSpectatorDisposed(userId);
  if (!spectator) return;
  // Without this, disposing of the body would call OnSpectatorDisposed a second time and could
  // erase the entry of a new body with the same id.
  spectator->Disposed.Clear();
  Container.EntityLifeCycleSystem()->DisposeEntity(spectator->Chunk(), *spectator);
}

void BaseMultiplayerModeManager::OnSpectatorDisposed(int64_t userId) {
  _places.erase(userId);
  // The number of erased entries tells whether the player was still listed, so a second call for
  // him raises nothing.
  if (_spectators.erase(userId) > 0) SpectatorDisconnected.Raise(userId);
}

void BaseMultiplayerModeManager::Move(const KitloCore::PlayerDataMessage& data) {
  if (IsOwn(data.UserId) || !WorldBounds::Contain(Engine::Vec3(data.PosX, data.PosY, data.PosZ)) ||
      !std::isfinite(data.Yaw))
    return;
  if (Spectator* spectator = FindSpectator(data.UserId)) {
    // Kept for UpdatePlayerData, which applies it again when the player at this device changes
    // dimension.
    _places[data.UserId] = data;
    return spectator->UpdateMovementData(data, Player->PlayerData().DimensionType);
  }
  // A move of an unknown player leads to a request for his hello. All unknown players share this
  // delay: if two appear together, the second is asked for at one of his later moves.
  if (Clock::now() - _helloRequest < RequestDelay) return;
  _helloRequest = Clock::now();
  Send(KitloCore::RequestHelloMessage{.UserId = HelloData.UserId, .RequestId = data.UserId});
}

void BaseMultiplayerModeManager::Dress(Spectator& spectator) {
  const SkinsManager* skins = Container.SkinsManager();
  const SpectatorData& looks = spectator.SpectatorData();
  // Any gender other than 0 takes list 1, so a number from a message cannot select a list beyond
  // these two.
  if (!skins || skins->SkinDatas(looks.Gender == 0 ? 0 : 1).All().empty()) return;  // the skins are not loaded yet
  const SkinMapValue& skin = skins->SkinDatas(looks.Gender == 0 ? 0 : 1).Get(looks.Skin);
  spectator.SetSkin(skin.Texture(), skin.HairColor);
}

void BaseMultiplayerModeManager::DressAll() {
  for (Spectator* spectator : AllSpectators()) Dress(*spectator);
}

// --- The player at this device

void BaseMultiplayerModeManager::UpdatePlayerData(bool forced) {
  const PlayerMob* body = Player->PlayerMob();
  if (!body || Player->Deceased()) return;
  const Engine::Vec3 place = body->Position();
  // Compares with the last place sent and not with that of the last tick, so slow moves add up: at
  // 0.04 blocks a tick nothing is sent at 0.04 and 0.08, but at 0.12. Each axis counts by itself,
  // so 0.09 along both x and z is still not sent.
  const Engine::Vec3 step = glm::abs(place - Engine::Vec3(_playerData.PosX, _playerData.PosY, _playerData.PosZ));
  const float yaw = body->Yaw();
  const DimensionType dimension = Player->PlayerData().DimensionType;
  // Must be found out before _playerData is overwritten below, since it is needed again at the
  // end.
  const bool hasTravelled = uint8_t(dimension) != _playerData.Dimension;
  if (!forced && !hasTravelled && step.x < STEP && step.y < STEP && step.z < STEP &&
      std::abs(yaw - _playerData.Yaw) < TURN)
    return;
  const Vector3i column = Player->CurrentPosChunk();
  _playerData.PosX = place.x;
  _playerData.PosY = place.y;
  _playerData.PosZ = place.z;
  _playerData.Yaw = yaw;
  _playerData.Filter = KitloCore::MakeLong(column.x, column.z);
  _playerData.Dimension = uint8_t(dimension);
  MultiplayerClient->UpdateMovementData(_playerData);
  LastPositionSent = Engine::Time::Real();
  if (!hasTravelled) return;
  for (Spectator* spectator : AllSpectators())  // players who stand still send no new position
    if (const auto last = _places.find(spectator->UserId); last != _places.end())
      spectator->UpdateMovementData(last->second, dimension);
}

void BaseMultiplayerModeManager::OnNickNameChanged(INetworkPlayer& player) {
  // HelloData is renewed first, as it is sent again at each Connect and would otherwise bring back
  // the old name.
  HelloData.NickName = player.Nickname();
  SpectatorNameChanged.Raise(HelloData.UserId, HelloData.NickName);
  Send(KitloCore::UpdateNicknameMessage{.UserId = HelloData.UserId, .Nickname = HelloData.NickName});
}

void BaseMultiplayerModeManager::OnArmorEquiped(const ItemPtr& removed, const ItemPtr& equipped, bool, bool) {
  // Behind this test at least one item is set, as two nulls are the same. The kind of armor comes
  // from whichever there is, so taking a piece off names its place, too.
  if (!IsSame(removed, equipped))
    SendEquipment(equipped.get(), (removed ? removed : equipped)->ItemProperties.Armor.ArmorType);
}

void BaseMultiplayerModeManager::OnItemInHandChanged(const ItemPtr& old, const ItemPtr& now) {
  if (!IsSame(old, now)) SendEquipment(now.get(), ArmorType::InHand);
}

void BaseMultiplayerModeManager::SendEquipment(const Item* item, ArmorType type) {
  // A null item goes out as a default MinigameItem, which reports that nothing is worn or held
  // there.
  Send(KitloCore::UpdateEquipmentMessage{.UserId = HelloData.UserId,
                                         .Item = item ? Helper::ToMinigameItem(*item) : KitloCore::MinigameItem(),
                                         .ArmorType = type});
}

void BaseMultiplayerModeManager::OnAnimationChanged(KitloCore::AnimantionType type, bool active) {
  Send(KitloCore::PlayAnimationMessage{.UserId = HelloData.UserId, .AnimationType = type, .Active = active});
}

void BaseMultiplayerModeManager::OnItemAdded(const ItemPtr& item, int count, bool sendToNetwork) {
  if (!sendToNetwork) return;
  KitloCore::MinigameItem moved = Helper::ToMinigameItem(*item);
  // Sends the number added, not the size of the stack: 5 pieces out of a stack of 20 are reported
  // as 5.
  moved.SetStackCount(count);
  Send(KitloCore::ReceiveItemMessage{.Item = std::move(moved), .UserId = HelloData.UserId});
}

void BaseMultiplayerModeManager::OnItemRemoved(const ItemPtr& item, int count, bool sendToNetwork) {
  // Removals that the server has asked for are answered in HandleReceivedMessage, which passes
  // false when it takes the item out.
  if (!sendToNetwork) return;
  KitloCore::MinigameItem moved = Helper::ToMinigameItem(*item);
  moved.SetStackCount(count);
  Send(KitloCore::RemoveFromInventory{.UserId = HelloData.UserId, .Item = std::move(moved)});
}

// The receiver is sent along in either case, but HandleReceivedMessage looks at it only when the
// line is private.
void BaseMultiplayerModeManager::SendChatMessage(bool isPrivate, int64_t privateUser, const std::string& message) {
  Send(KitloCore::ChatMessage{.UserId = HelloData.UserId,
                              .WorldId = HelloData.WorldId,
                              .ReceiverId = privateUser,
                              .IsPrivate = isPrivate,
                              .Message = message});
}

}  // namespace Qel::Quarvo
