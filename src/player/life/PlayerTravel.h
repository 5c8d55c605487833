// Carries the local player far away at once: through portals, into another dimension, back to his bed. The loaded world
// is saved, dropped, and built anew around the place where he will be. Main thread.
//
// A rebuild never begins inside a tick or a move, and goes on as soon as the snapshot is taken. A request that comes
// during one replaces its target; every completion runs once. Until the land around the new place is drawn, his body
// rests and takes no harm.
#pragma once

#include <functional>
#include <memory>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;
struct PortalData;
struct PortalResult;

class PlayerTravel {
 public:
  PlayerTravel(IServiceLocator& container, ClientPlayerController& player);
  ~PlayerTravel();

  // Rebuilds the world around that column. The player's SpawnPosition says where in it he will stand.
  void DestroyWorld(const Chunk2i& respawnPos, bool isTeleport, std::function<void()> onComplete);

  // --- Portals. A journey ends when the land beyond is drawn and an exit portal stands there. If the program ends
  // before, the player wakes beside the entrance.
  bool IsEnteringPortal() const;
  void OnWorldBuilded();                                     // puts the player at his place
  void OnNetherPortalEntered(const PortalResult& inPortal);  // the player's body stands in a portal
  void PortalEnteredPostActions(const PortalData& inPortal, const PortalResult& outPortal);
  void OnPortalEnteredPostEvent(const PortalData& inPortal, const PortalResult& outPortal);  // the exit has been built
  void TeleportToAnotherDimension(DimensionType dimension, std::function<void()> onComplete);

 private:
  struct Journey;

  void RebuildWorld(std::function<void()> onComplete);  // around the player's SpawnPosition

  std::unique_ptr<Journey> _journey;
};

}  // namespace Qel::Quarvo
