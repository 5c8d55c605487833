// One picture of the chat.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

class Emoji {
 public:
  using ShortcutList = std::shared_ptr<const std::vector<std::string>>;

  Emoji(std::string key, ShortcutList shortcuts, std::string resourceId)
      : _key(std::move(key)), _shortcuts(std::move(shortcuts)), _resourceId(std::move(resourceId)) {}

  const std::string& Key() const { return _key; }
  const ShortcutList& Shortcuts() const { return _shortcuts; }  // texts that are typed to insert it
  const std::string& ResourceId() const { return _resourceId; }

  // Two emoji are one when they have the same key and the very same list.
  bool operator==(const Emoji& other) const { return _key == other._key && _shortcuts == other._shortcuts; }

 private:
  std::string _key;
  ShortcutList _shortcuts;
  std::string _resourceId;
};

}  // namespace Qel::KitloCore
