// The client of a world on a server: finds the server, keeps the connection, and shows the player at this device and
// the others to each other, with what they build. There is a derived class with its own messages for each kind of
// world.
//
// Threads of the connection only collect messages. They are decoded and applied here, in the jobs step of the frame and
// in the order of arrival, and wait while the program is paused. What the player does is sent when the frame is over,
// because his backpack changes before the block that he digs or sets. Time is measured in real time. Ends by itself
// when the world is left. Main thread.
#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "entities/EntityRef.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/enums/PlayerTypes.h"
#include "kitlo/messages/ConnectionMessages.h"
#include "kitlo/messages/PlayerMessages.h"
#include "network/modes/HostSearch.h"
#include "network/modes/IMultiplayerClient.h"
#include "network/modes/ServerWorld.h"
#include "shell/UIElement.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/records/SpectatorData.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class Item;
class Spectator;

class BaseMultiplayerModeManager : public IMultiplayerMode {
 public:
  static constexpr std::chrono::seconds RequestDelay{1};           // between two questions who a player is
  static inline std::chrono::milliseconds OldLinkForgotten{8000};  // until servers notice a lost one; shorter in tests

  ~BaseMultiplayerModeManager() override;

  void Init(IClientPlayerController& player) override;
  bool IsConnected() const override;
  const MultiplayerHostViewModel* ServerGameData() const override { return _server.Port ? &_server : nullptr; }
  void SendDisconnectMessage() override;
  void OnApplicationPause(bool isPaused) override;
  void SendChatMessage(bool isPrivate, int64_t privateUser, const std::string& message) override;
  KitloCore::WorldChangesRepository& WorldChangesRepository() override { return World.Changes; }
  bool IsDestroyableSacredObject(Vector3i, ItemId, uint8_t) const override { return false; }
  void Subscribe(const Chunk2i& column) override { World.Subscribe(column); }
  bool IsAwaitingChanges(const Chunk2i& column) const override { return World.IsAwaiting(column); }
  double GameStartedTime() const override { return _gameStartedTime; }

 protected:
  BaseMultiplayerModeManager(IServiceLocator& container, std::unique_ptr<IMultiplayerClient> client);

  // --- Decided by each kind of world. Overrides of functions that are not pure must also call the function of this
  // class.
  virtual UIElement NicknameMessage() const = 0;  // shown when the world is built
  virtual int GetSendInterval() const = 0;        // milliseconds
  virtual void PrepareWorld();
  virtual void Dispose();  // when the world is left, or the server ends the game; later calls do nothing
  virtual void Connect();
  virtual void OnTick(int64_t tick);
  virtual void HandleReceivedMessage(std::span<const uint8_t> data);
  virtual void OnSpectatorMultiplayerClientErrorOccured() = 0;
  virtual void HandleReconnect(bool withPause) = 0;
  virtual void OnApplicationQuit();                                       // what he did last still reaches the server
  virtual void OnReconnect();                                             // raises Reconnect with the other players
  virtual Spectator* AddSpectator(const KitloCore::HelloMessage& hello);  // null: no body can be made
  virtual void PlaceSpectatorToSpawnPoint(Spectator& spectator, Team team) = 0;
  virtual void OnSpectatorDisposed(int64_t userId);
  virtual void UpdateVisibleSpectators() = 0;  // once a second
  virtual void OnItemAdded(const std::shared_ptr<Item>& item, int count, bool sendToNetwork);
  virtual void OnItemRemoved(const std::shared_ptr<Item>& item, int count, bool sendToNetwork);

  template <class Message>
  static Message Read(std::span<const uint8_t> data) {
    Message message;
    message.Deserialize(data);
    return message;
  }

  void SendFarewell();  // tells the server that the player leaves, without sending waiting block changes
  void SuggestReconnect(bool withPause);
  void Disconnect(int64_t userId);  // removes a player who has left
  void UpdatePlayerData(bool forced);
  void SendEquipment(const Item* item, KitloCore::ArmorType type);  // null: the slot is empty
  template <class Message>
  void Send(const Message& message) {
    MultiplayerClient->AddGlobalMessageToSendQueue(message.Serialize(IMultiplayerClient::Version));
  }
  Spectator* FindSpectator(int64_t userId) const;  // null: unknown, or without a body yet
  std::vector<Spectator*> AllSpectators() const;   // in the order of their ids
  bool IsOwn(int64_t userId) const { return userId == HelloData.UserId; }
  bool IsLastGameStartMessageInitial() const { return _startGameMessagesCount < 2; }

  IServiceLocator& Container;
  IClientPlayerController* Player = nullptr;
  const std::unique_ptr<IMultiplayerClient> MultiplayerClient;
  ServerWorld World;
  KitloCore::HelloMessage HelloData;  // of the player at this device; the server sets room and team
  double SilenceTimeout = 3;          // s without a message until the connection counts as lost
  std::unordered_map<ItemId, int> ItemsReceived;
  Vector3i TeamSpawnPoint{0, -1, 0};
  bool ChatHistoryReceived = false;
  double LastReceivedHelloForPlayer = 0, LastPositionSent = 0;  // Engine::Time::Real(); 0: never

 private:
  using Clock = std::chrono::steady_clock;

  void OnInjectedGame() { PrepareWorld(); }
  void OnHostFound(const MultiplayerHostViewModel& host);
  void ShowDisconnect();
  void OnWorldBuilded();
  void OnFrame();
  void OnFrameOver();
  void OnUpdated();
  void OnLate();
  void OnMessageReceived(std::span<const uint8_t> data);
  void OnError();
  void OnIdTaken();
  void GiveUp();  // for good, and tells the player
  void OnReconnectStarted();
  void SendLastChanges();

  void OnBodiesLoaded();
  void HandleHello(const KitloCore::HelloMessage& hello);
  void HandleOwnHello(const KitloCore::HelloMessage& hello);
  void Move(const KitloCore::PlayerDataMessage& data);
  void Dress(Spectator& spectator);
  void DressAll();

  void OnNickNameChanged(INetworkPlayer& player);
  void OnArmorEquiped(const std::shared_ptr<Item>& removed, const std::shared_ptr<Item>& equipped, bool, bool);
  void OnItemInHandChanged(const std::shared_ptr<Item>& old, const std::shared_ptr<Item>& now);
  void OnAnimationChanged(KitloCore::AnimantionType type, bool active);

  HostSearch _search;
  MultiplayerHostViewModel _server;
  std::map<int64_t, EntityRef<Spectator>> _spectators;
  std::unordered_map<int64_t, KitloCore::PlayerDataMessage> _places;  // last position message of each player
  std::vector<std::vector<uint8_t>> _untilBodies;                     // messages about players without bodies yet
  KitloCore::PlayerDataMessage _playerData;                           // the last message that was sent

  bool _isAlive = false, _areBodiesLoaded = false;
  bool _isConnecting = false, _isConnected = false, _wasEverConnected = false;
  bool _canReconnectToWorld = true;  // false after the end of the round, and when he leaves
  Clock::time_point _connectRequest{}, _helloRequest{}, _pause{}, _idTaken{};
  bool _onPause = false, _isCatchingUp = false;
  int _startGameMessagesCount = 0, _newIds = 0;
  double _gameStartedTime = 0;
  Core::Subscriptions _subscriptions, _welcome;  // the latter until the world is built for the first time
  Engine::Subscription _frames;
};

}  // namespace Qel::Quarvo
