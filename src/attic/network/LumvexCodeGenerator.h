// A tool for developers: writes the C++ code of a class that hands each kind of event to its listener. LumvexListeners
// does the same with templates.
#pragma once

#include <string>

#include "core/TypeName.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo::LumvexCodeGenerator {

std::string GenerateEventListeners();

std::string GetTypedLocalValiable(std::string type);    // chatMessageEvent
std::string GetTypedPrivateValiable(std::string type);  // _chatMessageEvent
std::string GetTypedMessageValiable(std::string type);  // chatMessage

// The names of all types in the list that derive from T, without T.
template <class T, class... Type>
std::vector<std::string> FindAllDerivedTypes(LumvexEventList<Type...>) {
  std::vector<std::string> names;
  const auto add = [&]<class One>(const One*) {
    if constexpr (std::is_base_of_v<T, One> && !std::is_same_v<T, One>)
      names.push_back(Core::ShortTypeName(typeid(One)));
  };
  (add(static_cast<const Type*>(nullptr)), ...);
  return names;
}

}  // namespace Qel::Quarvo::LumvexCodeGenerator
