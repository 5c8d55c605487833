// The name of a type as its source spells it, for the log and for developers.
#pragma once

#include <string>
#include <typeinfo>

namespace Qel::Core {

std::string TypeName(const std::type_info& type);       // with its namespaces
std::string ShortTypeName(const std::type_info& type);  // without

}  // namespace Qel::Core
