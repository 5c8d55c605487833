#include "content/shared/CacheInfo.h"

namespace Qel::Quarvo {

const CacheInfo& CacheInfo::Empty() {
  static const CacheInfo none;
  return none;
}

std::string CacheInfo::ToString() const {
  if (IsEmpty) return "_isEmpty:True";
  return "_digest:" + Digest + " _url:" + Url + " _cacheFilePath:" + CacheFilePath + " _disabledTabs:" + DisabledTabs +
         " _enabledTabs:" + EnabledTabs + " _upToDate:" + (IsUpToDate ? "True" : "False");
}

}  // namespace Qel::Quarvo
