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
  static constexpr const char* PROTOCOL_VERSION = "5.1.3";  // worlds with another version are not listed
  static constexpr int LONGEST_NAME = 64;                   // characters, of the world and of its owner

  std::string WorldId, WorldName;
  KitloCore::GameType GameType{};
  KitloCore::WorldType WorldType{};
  LegacyPlayer Owner;
  KitloCore::WorldStatus WorldStatus = KitloCore::WorldStatus::Online;
  KitloCore::Provider Provider = KitloCore::Provider::Google;
  std::string ProtocolVersion = PROTOCOL_VERSION;
  std::string Host;  // IPv4 address from which the world was announced

  const std::string& GetId() const { return WorldId; }
};

// Writes and reads a world as a line of JSON. Reading throws if the text is no JSON or names no owner; other missing
// members stay empty.
std::string ToJson(const LanWorldData& world);
void FromJson(const std::string& text, LanWorldData& world);

// Writes and reads any record that has these two functions.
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

// Messages in UTF-16, low byte first. Remembers the last text, so that an unchanged one is not encoded again.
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
