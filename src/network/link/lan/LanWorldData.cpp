/*
 * Turns a world into JSON and back, and text into UTF-16 bytes and back. The Form functions name
 * the members once, and writer and reader are both passed through them, so the two directions
 * cannot drift apart. Failures while reading leave as exceptions.
 */
#include "network/link/lan/LanWorldData.h"

#include <codecvt>
#include <locale>

#include "services/rest/JsonForm.h"

namespace Qel::Quarvo {

namespace {

class NamingWriter {  // writes enumerations by name, and leaves out empty texts
 public:
  NamingWriter& operator()(const char* name, const std::string& text) {
    if (!text.empty()) Object[name] = text;
    return *this;
  }
  template <class E>
  requires std::is_enum_v<E> NamingWriter& operator()(const char* name, E value) {
    Object[name] = KitloCore::ToString(value);
    return *this;
  }
  // Being no template, this is preferred to the one for enumerations, so the provider is written
  // as a number and not by name.
  NamingWriter& operator()(const char* name, KitloCore::Provider value) {
    Object[name] = int(value);
    return *this;
  }
  NamingWriter& operator()(const char* name, LegacyPlayer& player) {
    NamingWriter inner;
    Object[name] = inner("Name", player.Name)("PublicKey", player.PublicKey).Object;
    return *this;
  }
  Json::Value Object = Json::Value::object();
};

}  // namespace

template <class F>
void Form(F& f, LegacyPlayer& m) {
  f("Name", m.Name)("PublicKey", m.PublicKey);
}
template <class F>
void Form(F& f, LanWorldData& m) {
  f("WorldId", m.WorldId)("WorldName", m.WorldName)("GameType", m.GameType)("WorldType", m.WorldType);
  f("Owner", m.Owner)("WorldStatus", m.WorldStatus)("Provider", m.Provider);
  f("ProtocolVersion", m.ProtocolVersion)("Host", m.Host);
}

std::string ToJson(const LanWorldData& world) {
  NamingWriter writer;
  // Form takes its record by reference that is not const, because the reader fills it; hence the
  // copy.
  LanWorldData copy = world;
  Form(writer, copy);
  // Bytes that are not valid UTF-8 are replaced instead of making dump throw.
  return writer.Object.dump(-1, ' ', false, Json::Value::error_handler_t::replace);
}

void FromJson(const std::string& text, LanWorldData& world) {
  const Json::Value value = Json::Value::parse(text);
  // The version starts empty instead of as our own, so a text without one does not pass for a
  // world of this version. Reading into a separate record leaves the caller's unchanged if
  // anything throws.
  LanWorldData read{.ProtocolVersion = ""};
  Json::Reader reader(value);
  Form(reader, read);
  if (!Json::Find(value, "Owner")) throw std::runtime_error("a world without an owner");
  world = std::move(read);
}

// --- UTF-16

using Utf16Converter = std::wstring_convert<std::codecvt_utf8_utf16<char16_t>, char16_t>;  // throws std::range_error

std::vector<uint8_t> ToUtf16(std::string_view text) {
  std::vector<uint8_t> bytes;
  // The low byte goes first: the euro sign, 0x20AC, becomes AC 20. Characters above 0xFFFF take
  // two units, thus four bytes.
  for (char16_t unit : Utf16Converter().from_bytes(text.data(), text.data() + text.size())) {
    bytes.push_back(uint8_t(unit));
    bytes.push_back(uint8_t(unit >> 8));
  }
  return bytes;
}

std::string FromUtf16(std::span<const uint8_t> bytes) {
  std::u16string units;
  // A single byte left over at the end is ignored: five bytes give two units.
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) units += char16_t(bytes[i] | bytes[i + 1] << 8);
  return Utf16Converter().to_bytes(units);
}

}  // namespace Qel::Quarvo
