// The state of a player that is sent to all others: where he is, what he holds, wears and does, and the data that the
// host saves for him. His device sets the fields, and a network thread writes them. Other devices read them on the main
// thread, and subscribers are called for each field before the next one is read.
#pragma once

#include "network/wire/LumvexEvent.h"
#include "network/wire/NetworkTransform.h"
#include "network/wire/ProtocolToken.h"
#include "network/wire/TesselPlayerData.h"

namespace Qel::Quarvo {

class PlayerState final : public IProtocolToken, public IState {
  std::mutex _lock;  // guards all fields

 public:
  PlayerState();

  TrackableNetworkData<NetworkTransform> PlayerTransform, CameraTransform;
  TesselPlayerData PlayerData;
  CompressedNetworkData<bool> CameraInverseMode;
  CompressedNetworkData<ItemData> ItemInHand;
  CompressedNetworkData<std::string> Nickname;
  CompressedNetworkArrayData<ItemData> Armors;  // boots, leggings, chestplate, helmet
  CompressedNetworkData<bool> BowIsShooting;
  CompressedNetworkData<float> BowCharge;
  CompressedNetworkData<Engine::Vec3> HeadRotation;  // the point at which the player looks
  LumvexEvent OnDig, OnAttack, OnPutBlock;

  static void SetTransforms(TrackableNetworkData<NetworkTransform>& networkTransform, Engine::ObjectRef transform,
                            bool isOwner);

  int32_t GetInitialPacketSize() const override { return 0; }
  void Read(UdpPacket& packet) override;  // main thread
  void Write(UdpPacket& packet) override;
  void StoreData() override;
  void ExtractData() override;
  void MarkDataAsDirty() override;
  void AddDirtyFlags() override;

 private:
  void Visit(auto&& visit);
};

}  // namespace Qel::Quarvo
