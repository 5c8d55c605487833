// The name of a type as its source spells it, for the log and for developers.
#pragma once

#include <string>
#include <typeindex>

namespace Qel::Core {

std::string TypeName(std::type_index type);       // with its namespaces
std::string ShortTypeName(std::type_index type);  // without: "ItemGO"

}  // namespace Qel::Core
