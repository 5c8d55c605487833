/*
 * Supplies one shared object that ignores its setters, and a log text that shrinks to a single
 * mark while nothing has been set.
 */
#include "content/shared/CacheInfo.h"

namespace Qel::Quarvo {

ICacheInfo& CacheInfo::Empty() {
  static CacheInfoEmpty none;
  return none;
}

std::string CacheInfo::ToString() const {
  if (_isEmpty) return "_isEmpty:True";
  return "_digest:" + _digest + " _url:" + _url + " _cacheFilePath:" + _cacheFilePath +
         " _disabledTabs:" + _disabledTabs + " _enabledTabs:" + _enabledTabs +
         " _upToDate:" + (_upToDate ? "True" : "False");
}

}  // namespace Qel::Quarvo
