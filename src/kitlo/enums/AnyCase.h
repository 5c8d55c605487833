// Finds members of enumerations by names that others write, such as the categories of an online service. Any thread.
#pragma once

#include "engine/base/Words.h"
#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

template <class E>
std::optional<E> FromNameInAnyCase(std::string_view name) {
  for (const E value : ValuesOf<E>())
    if (Engine::IsSameIgnoringCase(NameOf(value), name)) return value;
  return {};
}

}  // namespace Qel::KitloCore
