// This device's part in a world on a server: a visited world or a round. Null in all others. Main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

#include "engine/base/Event.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {
class WorldChangesRepository;
}

namespace Qel::Quarvo {

class IClientPlayerController;
struct MinigameResurrectPanelOptions;
struct MultiplayerHostViewModel;
struct RoundState;
struct SpectatorData;

class IMultiplayerMode {
 public:
  virtual ~IMultiplayerMode() = default;

  virtual void Init(IClientPlayerController& player) = 0;  // when he has been made

  // --- The link
  virtual bool IsConnected() const = 0;  // the server was heard of lately; nobody builds or digs otherwise
  virtual const MultiplayerHostViewModel* ServerGameData() const = 0;  // null until a server has been found
  virtual void SendDisconnectMessage() = 0;                            // the player leaves by choice
  virtual void OnApplicationPause(bool isPaused) = 0;
  virtual void SendChatMessage(bool isPrivate, int64_t privateUser, const std::string& message) = 0;

  // --- The world
  virtual KitloCore::WorldChangesRepository& WorldChangesRepository() = 0;  // how the world differs from its map
  virtual bool IsDestroyableSacredObject(Vector3i position, ItemId itemId, uint8_t decorId) const = 0;
  virtual void Subscribe(const Chunk2i& column) = 0;                // asks once for what was changed there
  virtual bool IsAwaitingChanges(const Chunk2i& column) const = 0;  // no light before they have come

  // --- The round
  virtual double GameStartedTime() const = 0;                  // Engine::Time::Real() at its start; 0: it has not begun
  virtual const RoundState* Round() const { return nullptr; }  // null in visited worlds

  Engine::Event<int64_t, const std::string&, Team> PlayerConnected;  // the local player has joined or reconnected
  Engine::Event<> PlayerDisconnected;                                // anybody, known or not
  Engine::Event<int64_t, const SpectatorData&> SpectatorConnected;
  Engine::Event<int64_t> SpectatorDisconnected;
  Engine::Event<int64_t, const std::string&> SpectatorNameChanged;
  Engine::Event<const std::unordered_map<int64_t, SpectatorData>&> Reconnect;  // all others who are there now
  Engine::Event<uint8_t, uint8_t> RoomInitialized;                             // size of the room, count of teams
  Engine::Event<const std::shared_ptr<MinigameResurrectPanelOptions>&> ResurrectRequest;

  // --- The lines of the chat, as they came. None of players while the chat is off.
  Engine::Event<const std::string&> SystemLine;                        // by the server
  Engine::Event<const std::string&> GuideLine;                         // by this game, in the player's language
  Engine::Event<int64_t, int64_t, bool, const std::string&> ChatLine;  // sender, receiver, in private?
  Engine::Event<const std::string&, const std::string&> HistoryLine;   // name, line; from before the player came

  // Events that only rounds raise.
  Engine::Event<WorldState> MinigameStateChanged;
  Engine::Event<int64_t, bool> SpectatorStateChanged;  // is he still in the game?
  Engine::Event<float, float> HealthChanged;           // now, at most
  Engine::Event<int, int> ArmorChanged, OxygenChanged;
  Engine::Event<> EggBroken;  // that of the player's own team
};

}  // namespace Qel::Quarvo
