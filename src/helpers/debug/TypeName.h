// The name of a class as it is written, without its namespaces: "ItemGO".
#pragma once

#include <string>
#include <typeindex>

namespace Qel::Quarvo {

std::string ShortTypeName(std::type_index type);

}  // namespace Qel::Quarvo
