// What the service says of the archive with many building plans. Main thread.
#pragma once

#include <string>

namespace Qel::Quarvo {

struct CacheInfo {
  bool IsEmpty = true;  // nothing has come yet
  std::string Digest, Url;
  std::string CacheFilePath;              // here; empty: it is still to come
  std::string Password;                   // of the archive; empty: none
  std::string DisabledTabs, EnabledTabs;  // of the browser
  bool IsUpToDate = false;                // what lies here is what the service has

  static const CacheInfo& Empty();  // of things without such an archive

  std::string ToString() const;  // for logs; without the password
};

}  // namespace Qel::Quarvo
