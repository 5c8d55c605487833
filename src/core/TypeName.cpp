/*
 * Demangles the name the runtime keeps for a type and, for the short form, strips the qualifiers.
 */
#include "core/TypeName.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <regex>

namespace Qel::Core {

std::string TypeName(std::type_index type) {
  // The demangled text comes from malloc, hence free; null means failure, and the raw name is
  // returned.
  const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                         &std::free);
  return name ? name.get() : type.name();
}

std::string ShortTypeName(std::type_index type) {
  // Also strips inside template arguments: a::B<c::D> becomes B<D>.
  static const std::regex NAMESPACES("([A-Za-z_]\\w*|\\(anonymous namespace\\))::");
  return std::regex_replace(TypeName(type), NAMESPACES, "");
}

}  // namespace Qel::Core
