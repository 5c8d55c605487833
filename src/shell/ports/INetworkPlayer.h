// A player of the running game, here or elsewhere. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

#include <glm/ext/quaternion_float.hpp>

namespace Qel::KitloCore {
struct PlayerData;
}

namespace Qel::Quarvo {

class Item;

class INetworkPlayer {
 public:
  virtual ~INetworkPlayer() = default;

  virtual const std::string& PlayerId() const = 0;
  virtual const std::string& Nickname() const = 0;
  virtual void SetNickname(const std::string& name) = 0;
  virtual uint8_t Gender() const = 0;  // 1 = boy, else girl
  virtual void SetGender(uint8_t gender) = 0;

  virtual Vector3i CurrentPosChunk() const = 0;  // corner of the column that he stands in, y 0
  virtual Vector3i CurrentPosWorld() const = 0;  // his block
  virtual int WorldSize() const = 0;             // render distance, columns
  virtual Engine::Vec3 TrPosition() const = 0;
  virtual glm::quat TrRotation() const = 0;
  virtual KitloCore::PlayerData& PlayerData() = 0;

  virtual void SavePlayer() = 0;  // writes his state into PlayerData()
  virtual void TakeItemInHand(std::shared_ptr<Item> item) = 0;

  int MostEntitiesAround = 500;  // that his device can take; the host of a shared game knows it

  Engine::Event<INetworkPlayer&> OnPlayerInited, NicknameChanged;
  // The player has moved from the old place to the new one; the properties still give the old one.
  Engine::Event<INetworkPlayer&, Vector3i, Vector3i> OnPlayerChunkPosChange, OnPlayerWorldPosChange;
};

}  // namespace Qel::Quarvo
