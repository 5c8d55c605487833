// Names of shader values and shader variants as small numbers. Ask once and keep the answer. Any thread.
#pragma once
#include <cstdint>
#include <string_view>

namespace Qel::Engine {

enum class PropertyId : uint16_t {};
enum class KeywordId : uint16_t {};

PropertyId Property(std::string_view name);
KeywordId Keyword(std::string_view name);
std::string_view NameOf(PropertyId property);
std::string_view NameOf(KeywordId keyword);

}  // namespace Qel::Engine
