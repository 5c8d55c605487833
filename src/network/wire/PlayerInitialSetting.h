// The token of a player's body: tells other devices to whom it belongs, before its first state.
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
  void Read(UdpPacket& packet) override;   // up to the end; RecordError if bytes are missing or left over
  void Write(UdpPacket& packet) override;  // replaces the packet's content
};

}  // namespace Qel::Quarvo
