// Tells friends whose body an object is, before its first state.
#pragma once

#include "network/wire/ProtocolToken.h"

namespace Qel::Quarvo {

struct PlayerInitialSetting final : IProtocolToken {
  PlayerInitialSetting() = default;
  PlayerInitialSetting(std::string userId, std::string playerName, int32_t gender, int32_t skin, bool isWorldOwner);

  std::string PlayerId;
  std::string PlayerName = "guest";
  int32_t Gender = 0, Skin = 0;
  bool IsWorldOwner = false;

  int32_t GetInitialPacketSize() const override { return 0; }
  void Read(UdpPacket& packet) override;   // from the position to the end: missing or spare bytes throw RecordError
  void Write(UdpPacket& packet) override;  // becomes the whole packet
};

}  // namespace Qel::Quarvo
