/*
 * Converts between JSON objects and their text as bytes, without indentation.
 */
#include "helpers/io/JsonBytes.h"

#include <nlohmann/json.hpp>
#include <stdexcept>
#include <string>

namespace Qel::Quarvo {

std::vector<std::byte> ToBytes(const JObject& object) {
  // Invalid UTF-8 is replaced; by default dump would throw.
  const std::string text = object.dump(-1, ' ', false, JObject::error_handler_t::replace);
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

JObject ToJObject(std::span<const std::byte> text) {
  const auto* start = reinterpret_cast<const char*>(text.data());
  // With exceptions off, broken text yields a discarded value, which fails the object test below.
  JObject object = JObject::parse(start, start + text.size(), nullptr, false);
  if (!object.is_object()) throw std::runtime_error("The data holds no JSON object");
  return object;
}

}  // namespace Qel::Quarvo
