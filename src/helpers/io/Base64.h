#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Qel::Quarvo {

std::string ToBase64(std::span<const uint8_t> bytes);
std::optional<std::vector<uint8_t>> FromBase64(const std::string& text);  // none: it is no Base64

}  // namespace Qel::Quarvo
