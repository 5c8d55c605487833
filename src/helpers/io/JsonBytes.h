// JSON objects as compact texts in UTF-8, as they are packed. Any thread.
#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>
#include <span>
#include <vector>

namespace Qel::Quarvo {

using JObject = nlohmann::ordered_json;

std::vector<std::byte> ToBytes(const JObject& object);
JObject ToJObject(std::span<const std::byte> text);  // std::runtime_error when it is no object

}  // namespace Qel::Quarvo
