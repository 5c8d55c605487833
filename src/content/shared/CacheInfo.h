// What the service says of the archive with many building plans. Main thread.
#pragma once

#include <string>
#include <utility>

namespace Qel::Quarvo {

class CacheInfo {
 public:
  static CacheInfo& Empty();  // for items without such an archive

  virtual ~CacheInfo() = default;

  bool IsEmpty() const { return _isEmpty; }  // nothing was ever set: the service has not answered
  const std::string& Digest() const { return _digest; }
  const std::string& Url() const { return _url; }
  const std::string& CacheFilePath() const { return _cacheFilePath; }  // the archive on this device; empty: to come
  const std::string& Password() const { return _password; }            // of the archive; empty: none
  const std::string& DisabledTabs() const { return _disabledTabs; }    // of the plan browser
  const std::string& EnabledTabs() const { return _enabledTabs; }
  bool IsUpToDate() const { return _upToDate; }  // the archive here is the service's

  void SetDigest(std::string value) { Set(_digest, std::move(value)); }
  void SetUrl(std::string value) { Set(_url, std::move(value)); }
  void SetCacheFilePath(std::string value) { Set(_cacheFilePath, std::move(value)); }
  void SetPassword(std::string value) { Set(_password, std::move(value)); }
  void SetDisabledTabs(std::string value) { Set(_disabledTabs, std::move(value)); }
  void SetEnabledTabs(std::string value) { Set(_enabledTabs, std::move(value)); }
  void SetIsUpToDate(bool value) { Set(_upToDate, value); }

  std::string ToString() const;  // for logs; without the password

 protected:
  virtual bool CanBeSet() const { return true; }

 private:
  template <class T>
  void Set(T& field, T value) {
    if (!CanBeSet()) return;
    field = std::move(value);
    _isEmpty = false;
  }

  bool _isEmpty = true, _upToDate = false;
  std::string _digest, _url, _cacheFilePath, _password, _disabledTabs, _enabledTabs;
};

class CacheInfoEmpty final : public CacheInfo {  // stays empty, whatever is set
 protected:
  bool CanBeSet() const override { return false; }
};

}  // namespace Qel::Quarvo
