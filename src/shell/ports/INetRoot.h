// Whether the game has an online service, and can reach it. Main thread unless marked.
#pragma once

#include "engine/base/Event.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

enum class Peer2PeerConnectMode { Udp, Lumvex };

class INetRoot {
 public:
  virtual ~INetRoot() = default;

  virtual bool HasService() const = 0;  // false: no address is configured; what only leads there is not shown
  virtual bool HasInternetConnection() const = 0;
  virtual bool IsRenderOff() const { return false; }  // any thread; true: sections get no meshes
  virtual KitloCore::SeasonEventType SeasonEventType() const { return {}; }
  virtual Peer2PeerConnectMode ConnectMode() const { return Peer2PeerConnectMode::Udp; }

  Engine::Event<bool> InternetConnectionStatusChanged;
};

class NoNetRoot final : public INetRoot {  // of a game without an online service
 public:
  bool HasService() const override { return false; }
  bool HasInternetConnection() const override { return false; }
};

}  // namespace Qel::Quarvo
