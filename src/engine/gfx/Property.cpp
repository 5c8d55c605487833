#include "engine/gfx/Property.h"

#include <deque>
#include <map>
#include <mutex>
#include <string>

namespace Qel::Engine {
namespace {

class Names {
 public:
  uint16_t Intern(std::string_view name) {
    std::lock_guard lock(_mutex);
    auto found = _ids.find(name);
    if (found != _ids.end()) return found->second;
    uint16_t id = static_cast<uint16_t>(_names.size());
    _ids.emplace(_names.emplace_back(name), id);
    return id;
  }
  std::string_view Find(uint16_t id) {
    std::lock_guard lock(_mutex);
    return _names.at(id);
  }

 private:
  std::mutex _mutex;
  std::deque<std::string> _names;  // never moves its texts
  std::map<std::string_view, uint16_t> _ids;
};

// Constants of other files are interned before main() begins, in any order: hence made at first use.
Names& Properties() {
  static Names names;
  return names;
}
Names& Keywords() {
  static Names names;
  return names;
}

}  // namespace

PropertyId Property(std::string_view name) { return PropertyId(Properties().Intern(name)); }
KeywordId Keyword(std::string_view name) { return KeywordId(Keywords().Intern(name)); }
std::string_view NameOf(PropertyId property) { return Properties().Find(uint16_t(property)); }
std::string_view NameOf(KeywordId keyword) { return Keywords().Find(uint16_t(keyword)); }

}  // namespace Qel::Engine
