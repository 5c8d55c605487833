/*
 * Looks up a resource by name, parses its bytes with pugixml and hands the root element to a
 * callback.
 */
#include "attic/tools/XmlHelper.h"

#include <pugixml.hpp>
#include <stdexcept>
#include <string>

#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo::XmlHelper {

void ReadXmlData(std::string_view filename, const std::function<void(const pugi::xml_node& root)>& read) {
  std::string name(filename);
  // The lookup goes without the ending, so both spellings reach the same resource.
  if (name.ends_with(".xml")) name.resize(name.size() - 4);
  const auto file = Engine::Resources::Find<Engine::Bytes>(name);
  if (!file) throw std::runtime_error("No file " + std::string(filename) + " at this address!");
  pugi::xml_document document;
  if (const auto result = document.load_buffer(file->data(), file->size()); !result)
    throw std::runtime_error(std::string(filename) + " is no XML document: " + result.description());
  // The nodes belong to document, which dies on return, so the callback must not keep them.
  read(document.document_element());
}

}  // namespace Qel::Quarvo::XmlHelper
