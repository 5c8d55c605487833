// Digests: the identity of worlds, packs, icons and other content. Any thread.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

namespace Hex {
std::string ToHexString(std::span<const uint8_t> bytes);  // lower case
}

namespace EncryptionLib {

using Digest = std::array<uint8_t, 32>;

Digest GetDigest(std::span<const uint8_t> bytes);  // SHA-256
Digest GetDigest(std::string_view text);
std::string GetDigestAsString(std::span<const uint8_t> bytes);  // 64 lower-case digits
std::string GetDigestAsString(std::string_view text);

}  // namespace EncryptionLib
}  // namespace Qel::KitloCore
