// Tells by its content whether a file is another one.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace Qel::Quarvo {

std::string Sha256(std::span<const uint8_t> data);  // 64 hexadecimal digits in small letters

}  // namespace Qel::Quarvo
