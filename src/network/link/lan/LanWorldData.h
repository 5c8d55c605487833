// A world that somebody on this network has opened to others.
#pragma once

#include <string>

#include "kitlo/enums/AccountTypes.h"
#include "kitlo/enums/WorldTypes.h"
#include "shell/records/WorldDataAccess.h"

namespace Qel::Quarvo {

struct LanWorldData {
  static constexpr const char* PROTOCOL_VERSION = "5.1.3";  // others are not listed
  static constexpr int LONGEST_NAME = 64;                   // characters, of the world and of its owner

  std::string WorldId, WorldName;
  KitloCore::GameType GameType{};
  KitloCore::WorldType WorldType{};
  LegacyPlayer Owner;
  KitloCore::WorldStatus WorldStatus = KitloCore::WorldStatus::Online;
  KitloCore::Provider Provider = KitloCore::Provider::Google;
  std::string ProtocolVersion = PROTOCOL_VERSION;
  std::string Host;  // IPv4 address; a world that has been found has the one from which it was announced

  const std::string& GetId() const { return WorldId; }
};

// As one line of JSON. Reading throws when it is none, or has no owner; what is missing otherwise stays empty.
std::string ToJson(const LanWorldData& world);
void FromJson(const std::string& text, LanWorldData& world);

// The same for any record with these two functions.
template <class T>
class UdpMulticastMessageStringSerializer {
 public:
  std::string Serialize(const T& message) const { return ToJson(message); }
  T Deserialize(const std::string& text) const {
    T message;
    FromJson(text, message);
    return message;
  }
};

}  // namespace Qel::Quarvo
