// What the service says of the archive with many building plans. Main thread.
#pragma once

#include <string>

namespace Qel::Quarvo {

struct CacheInfo {
  bool IsEmpty = true;  // the service has not answered
  std::string Digest, Url;
  std::string CacheFilePath;              // the archive on this device; empty: it is still to come
  std::string Password;                   // of the archive; empty: none
  std::string DisabledTabs, EnabledTabs;  // tabs of the plan browser
  bool IsUpToDate = false;                // the archive here is the service's

  static const CacheInfo& Empty();  // for items without such an archive

  std::string ToString() const;  // for logs; without the password
};

}  // namespace Qel::Quarvo
