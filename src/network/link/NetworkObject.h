// An object of the scene that exists on every device of a shared game: one device owns it and sends its state, on all
// others it follows. Main thread.
//
//   class NetworkBehaviour : public NetworkPlayer {
//     void Attached() override;   // Settings say whose body it is; State() is ready
//     void Detached() override;   // its owner has gone, or the line has; the object goes at the end of the frame
//   };
//
// TesselNetwork makes and ends them.
#pragma once

#include <memory>

#include "engine/scene/Component.h"
#include "network/wire/PlayerInitialSetting.h"
#include "network/wire/PlayerState.h"

namespace Qel::Quarvo {

class NetworkObject : public Engine::Component {
 public:
  const Guid& NetworkId() const { return _networkId; }
  void SetNetworkId(const Guid& id) { _networkId = id; }
  bool IsOwner = false;  // this device sends it

  // The id, then the state.
  virtual std::vector<uint8_t> Serialize() = 0;
  virtual void Deserialize(std::span<const uint8_t> data) = 0;  // throws RecordError

 private:
  Guid _networkId;
};

// The id, then what of the state has to be told. Any thread.
std::vector<uint8_t> SerializeState(const Guid& networkId, IProtocolToken& state);

template <class Token, class State_>
class EntityEventListener : public NetworkObject {
 public:
  Token Settings;
  State_& State() { return *_state; }
  const std::shared_ptr<State_>& SharedState() const { return _state; }  // for the thread that sends it
  bool IsAttached() const { return _isAttached; }

  void Attach() {
    if (std::exchange(_isAttached, true)) return;
    Attached();
  }
  void Detach() {  // once detached, it is never attached again
    if (_isAttached) Detached();
  }

  std::vector<uint8_t> Serialize() override { return SerializeState(NetworkId(), *_state); }
  void Deserialize(std::span<const uint8_t> data) override {
    if (data.size() < Guid::SIZE) throw KitloCore::RecordError("a state without an id");
    UdpPacket packet(std::vector<uint8_t>(data.begin() + Guid::SIZE, data.end()));
    _state->Read(packet);
    Attach();
  }

 protected:
  virtual void Attached() {}
  virtual void Detached() {}
  void OnUpdate() override {
    _state->StoreData();
    _state->ExtractData();
  }

 private:
  std::shared_ptr<State_> _state = std::make_shared<State_>();
  bool _isAttached = false;
};

using NetworkPlayer = EntityEventListener<PlayerInitialSetting, PlayerState>;

}  // namespace Qel::Quarvo
