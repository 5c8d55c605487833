// What tells one version of a file from every other: the first 16 bytes of its SHA-256.
#pragma once
#include <array>
#include <cstddef>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace Qel::Engine {

struct Hash128 {
  std::array<std::byte, 16> Bytes{};

  static Hash128 Of(std::span<const std::byte> data);
  static Hash128 Of(std::string_view text) { return Of(std::as_bytes(std::span(text))); }
  static Hash128 Of(std::FILE* file);                            // from the file position to the end
  static std::optional<Hash128> Parse(std::string_view digits);  // 32 hexadecimal ones
  std::string ToString() const;                                  // in small letters

  bool operator==(const Hash128&) const = default;
};

}  // namespace Qel::Engine
