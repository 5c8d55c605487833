/*
 * Has the C++ ABI demangle the type's name and cuts out namespace and class prefixes by regex;
 * where demangling fails, the raw name goes through the same cut.
 */
#include "helpers/debug/TypeName.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <regex>

namespace Qel::Quarvo {

std::string ShortTypeName(std::type_index type) {
  int status = 0;
  const std::unique_ptr<char, decltype(&std::free)> whole(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                          &std::free);
  return std::regex_replace(std::string(whole ? whole.get() : type.name()),
                            std::regex("([A-Za-z_]\\w*|\\(anonymous namespace\\))::"), "");
}

}  // namespace Qel::Quarvo
