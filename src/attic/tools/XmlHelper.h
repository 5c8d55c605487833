// Objects that stand as XML documents among the game's resources. Main thread.
//
//   struct Prices {
//     explicit Prices(const pugi::xml_node& root);  // throws when the document is about something else
//   };
//   const auto prices = XmlHelper::LoadXmlData<Prices>("Shop/Prices.xml");
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <utility>

namespace pugi {
class xml_node;
}

namespace Qel::Quarvo::XmlHelper {

// Calls `read` with the root of the document. Throws std::runtime_error when there is no such resource or no XML in it.
void ReadXmlData(std::string_view filename, const std::function<void(const pugi::xml_node& root)>& read);

template <class T>
T LoadXmlData(std::string_view filename) {  // with or without ".xml"
  std::optional<T> data;
  ReadXmlData(filename, [&](const pugi::xml_node& root) { data.emplace(root); });
  return *std::move(data);
}

// Resources are made when the game is built and never change: this does nothing.
template <class T>
void SaveXmlData(std::string_view, const T&) {}

}  // namespace Qel::Quarvo::XmlHelper
