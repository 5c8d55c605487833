/*
 * Builds C++ source text from the list of event types. One pass over the types fills three texts
 * in parallel, for listener slots, registration and dispatch, which are joined at the end.
 * Variable names come from the type names.
 */
#include "attic/network/LumvexCodeGenerator.h"

#include "engine/base/Words.h"

namespace Qel::Quarvo::LumvexCodeGenerator {

std::string GetTypedLocalValiable(std::string type) {
  if (!type.empty()) type[0] = Engine::ToLower(type[0]);
  return type;
}

std::string GetTypedPrivateValiable(std::string type) { return "_" + GetTypedLocalValiable(std::move(type)); }

std::string GetTypedMessageValiable(std::string type) {
  std::string name = GetTypedLocalValiable(std::move(type));
  // Removes the first "Event" with a capital, wherever it stands. The first letter is already
  // lowered, so EventLogEvent becomes eventLogEvent and then eventLog.
  if (const size_t at = name.find("Event"); at != name.npos) name.erase(at, 5);
  return name;
}

std::string GenerateEventListeners() {
  std::string slots, registration, dispatch;
  for (const std::string& type : FindAllDerivedTypes<LumvexMessageEvent>(AllLumvexEvents())) {
    // For ChatMessageEvent the slot is _chatMessageEventListener and the message chatMessage.
    const std::string slot = GetTypedPrivateValiable(type) + "Listener", message = GetTypedMessageValiable(type);
    slots += "ILumvexMessageListener<" + type + ">* " + slot + " = nullptr;\n";
    // The generated branch returns after a match, so a listener fills only the first slot whose
    // interface it implements.
    registration += "  if (auto* " + message + " = dynamic_cast<ILumvexMessageListener<" + type +
                    ">*>(&listener)) {\n" + "    " + slot + " = " + message + ";\n    return;\n  }\n";
    dispatch += "  if (auto* " + message + " = dynamic_cast<" + type + "*>(&evnt)) {\n" + "    " + slot +
                "->OnEvent(*" + message + ");\n    return;\n  }\n";
  }
  // The closing error line of the dispatch is reached only by events that matched no type above
  // it.
  return slots + "\nvoid RegisterEventListener(auto& listener) {\n" + registration +
         "}\n\nvoid OnMessageReceived(LumvexMessageEvent& evnt) {\n" + dispatch +
         "  DebugQel::LogError(\"Can't find listener of type \" + Core::ShortTypeName(typeid(evnt)));\n}\n";
}

}  // namespace Qel::Quarvo::LumvexCodeGenerator
