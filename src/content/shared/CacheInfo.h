// What the service says of the archive with many building plans. Main thread.
#pragma once

#include <string>
#include <utility>

namespace Qel::Quarvo {

class ICacheInfo {
 public:
  virtual ~ICacheInfo() = default;

  virtual bool IsEmpty() const = 0;  // nothing was ever set: the service has not answered
  virtual const std::string& Digest() const = 0;
  virtual const std::string& Url() const = 0;
  virtual const std::string& CacheFilePath() const = 0;  // the archive on this device; empty: to come
  virtual const std::string& Password() const = 0;       // of the archive; empty: none
  virtual const std::string& DisabledTabs() const = 0;   // of the plan browser
  virtual const std::string& EnabledTabs() const = 0;
  virtual bool IsUpToDate() const = 0;  // the archive here is the service's

  virtual void SetDigest(std::string value) = 0;
  virtual void SetUrl(std::string value) = 0;
  virtual void SetCacheFilePath(std::string value) = 0;
  virtual void SetPassword(std::string value) = 0;
  virtual void SetDisabledTabs(std::string value) = 0;
  virtual void SetEnabledTabs(std::string value) = 0;
  virtual void SetIsUpToDate(bool value) = 0;
};

class CacheInfo : public ICacheInfo {
 public:
  static ICacheInfo& Empty();  // for items without such an archive

  bool IsEmpty() const override { return _isEmpty; }
  const std::string& Digest() const override { return _digest; }
  const std::string& Url() const override { return _url; }
  const std::string& CacheFilePath() const override { return _cacheFilePath; }
  const std::string& Password() const override { return _password; }
  const std::string& DisabledTabs() const override { return _disabledTabs; }
  const std::string& EnabledTabs() const override { return _enabledTabs; }
  bool IsUpToDate() const override { return _upToDate; }

  void SetDigest(std::string value) override { Set(_digest, std::move(value)); }
  void SetUrl(std::string value) override { Set(_url, std::move(value)); }
  void SetCacheFilePath(std::string value) override { Set(_cacheFilePath, std::move(value)); }
  void SetPassword(std::string value) override { Set(_password, std::move(value)); }
  void SetDisabledTabs(std::string value) override { Set(_disabledTabs, std::move(value)); }
  void SetEnabledTabs(std::string value) override { Set(_enabledTabs, std::move(value)); }
  void SetIsUpToDate(bool value) override { Set(_upToDate, value); }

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
