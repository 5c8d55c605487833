#include "helpers/debug/TypeName.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

namespace Qel::Quarvo {

std::string ShortTypeName(std::type_index type) {
  int status = 0;
  const std::unique_ptr<char, decltype(&std::free)> whole(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                          &std::free);
  const std::string name = whole ? whole.get() : type.name();
  const size_t colon = name.substr(0, name.find('<')).rfind(':');
  return colon == name.npos ? name : name.substr(colon + 1);
}

}  // namespace Qel::Quarvo
