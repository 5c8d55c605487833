/*
 * Sends the fields of a player's state as one run of bytes. Visit() holds the list of fields;
 * writing, reading and marking each pass it a function to apply. Write() and the marking methods
 * hold the shared mutex, so they can't overlap. Poses take a further step: StoreData() and
 * ExtractData() move them between the scene objects and the two transforms.
 */
#include "network/wire/PlayerState.h"

namespace Qel::Quarvo {

PlayerState::PlayerState()
    : PlayerTransform(_lock),
      CameraTransform(_lock),
      PlayerData(_lock),
      CameraInverseMode(_lock),
      ItemInHand(_lock),
      Nickname(_lock),
      Armors(_lock, 4),
      BowIsShooting(_lock),
      BowCharge(_lock),
      HeadRotation(_lock),
      OnDig(_lock),
      OnAttack(_lock),
      OnPutBlock(_lock) {}

// Both devices need the same order, as no field names are sent. It differs from the declaration:
// HeadRotation comes last.
void PlayerState::Visit(auto&& visit) {  // in the order of the bytes
  auto all = [&](auto&... fields) { (visit(fields), ...); };
  all(PlayerTransform, CameraTransform, PlayerData, CameraInverseMode, ItemInHand, Nickname, Armors, BowIsShooting,
      BowCharge, OnDig, OnAttack, OnPutBlock, HeadRotation);
}

void PlayerState::Write(UdpPacket& packet) {
  std::lock_guard lock(_lock);
  Visit([&](auto& field) { field.Serialize(packet); });
}

// Takes no lock: subscribers run within the loop, and one that called MarkDataAsDirty() would
// block on a mutex its own thread held.
void PlayerState::Read(UdpPacket& packet) {
  Visit([&](auto& field) { field.Deserialize(packet); });
}

void PlayerState::MarkDataAsDirty() {
  std::lock_guard lock(_lock);
  Visit([](auto& field) {
    // Fields without this method are skipped at compile time.
    if constexpr (requires { field.MarkDataAsDirty(); }) field.MarkDataAsDirty();
  });
}

void PlayerState::AddDirtyFlags() {
  std::lock_guard lock(_lock);
  Visit([](auto& field) {
    if constexpr (requires { field.AddDirtyFlag(); }) field.AddDirtyFlag();
  });
}

// Must not lock here: NetworkTransform::StoreData() locks for itself, and a std::mutex can't be
// locked twice by one thread.
void PlayerState::StoreData() {
  PlayerTransform.Value().StoreData();
  CameraTransform.Value().StoreData();
}

void PlayerState::ExtractData() {
  PlayerTransform.Value().ExtractData();
  CameraTransform.Value().ExtractData();
}

void PlayerState::SetTransforms(TrackableNetworkData<NetworkTransform>& networkTransform, Engine::ObjectRef transform,
                                bool isOwner) {
  networkTransform.Value().SetTransform(transform, isOwner);
}

}  // namespace Qel::Quarvo
