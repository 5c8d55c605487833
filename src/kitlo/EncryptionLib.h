// Digests, the identity of worlds, packs, icons and other content, and the sealed form of one old protocol. Any thread.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

namespace Hex {
std::string ToHexString(std::span<const uint8_t> bytes);  // lower case
}

namespace Encryption {

using Digest = std::array<uint8_t, 32>;

Digest GetDigest(std::span<const uint8_t> bytes);  // SHA-256
Digest GetDigest(std::string_view text);
std::string GetDigestAsString(std::span<const uint8_t> bytes);  // 64 lower-case digits
std::string GetDigestAsString(std::string_view text);

// The sealed form of the balancer's packets. Nothing in it shows that it was changed: use it for nothing new.
// Throws std::runtime_error, also for an empty password.
std::vector<uint8_t> Encrypt(std::span<const uint8_t> payload, std::string_view pass);
std::vector<uint8_t> Decrypt(std::span<const uint8_t> sealed, std::string_view pass);

}  // namespace Encryption
}  // namespace Qel::KitloCore
