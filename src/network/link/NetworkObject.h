// A scene object that exists on every device of a shared game. One device owns it and sends its state; on the others it
// follows that state. Main thread.
//
//   class NetworkBehaviour : public NetworkPlayer {
//     void Attached() override;   // Settings say whose body it is; State() is ready
// void Detached() override;   // the owner has left, or the connection is lost; destroyed at the end of the frame
//   };
//
// TesselNetwork makes and destroys these objects.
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
  bool IsOwner = false;  // this device owns the object and sends its state

  // The object's id and its state.
  virtual std::vector<uint8_t> Serialize() = 0;
  virtual void Deserialize(std::span<const uint8_t> data) = 0;  // throws RecordError

 private:
  Guid _networkId;
};

// The object's id and those parts of its state that must be sent. Any thread.
std::vector<uint8_t> SerializeState(const Guid& networkId, IProtocolToken& state);

template <class Token, class State_>
class EntityEventListener : public NetworkObject {
 public:
  Token Settings;
  State_& State() { return *_state; }
  const std::shared_ptr<State_>& SharedState() const { return _state; }  // for the sending thread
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
    if (_isAttached) return;
    Attach();
    packet.Seek(0, SeekOrigin::Begin);
    _state->Read(packet);  // again, for listeners that Attach has added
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
