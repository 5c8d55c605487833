// A world that somebody on this network has opened to others.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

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

std::vector<uint8_t> ToUtf16(std::string_view text);
std::string FromUtf16(std::span<const uint8_t> bytes);

// In UTF-16, low byte first. A message that stays the same is not written again.
template <class T>
class UdpMulticastMessageSerializer {
 public:
  const std::vector<uint8_t>& Serialize(const T& message) {
    std::string text = ToJson(message);
    if (text == _cache.first && !_cache.second.empty()) return _cache.second;
    _cache = {text, ToUtf16(text)};
    return _cache.second;
  }
  T Deserialize(std::span<const uint8_t> bytes) const {
    T message;
    FromJson(FromUtf16(bytes), message);
    return message;
  }

 private:
  std::pair<std::string, std::vector<uint8_t>> _cache;
};

}  // namespace Qel::Quarvo
