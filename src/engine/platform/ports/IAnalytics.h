// Where anonymous events go. Main thread.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <variant>

namespace Qel::Engine {

class IAnalytics {
 public:
  using Value = std::variant<std::string, int64_t, double>;
  using Entry = std::pair<std::string, Value>;

  virtual ~IAnalytics() = default;
  virtual bool IsAvailable() const = 0;
  virtual void LogEvent(const std::string& name, std::span<const Entry> entries) = 0;  // the order of entries counts
};

class NoAnalytics final : public IAnalytics {
 public:
  bool IsAvailable() const override { return false; }
  void LogEvent(const std::string&, std::span<const Entry>) override {}
};

}  // namespace Qel::Engine
