// Writes analytics events into a file, a line of JSON each. For developers who study how people play: a switch of the
// program names the file.
#pragma once

#include <filesystem>

#include "engine/platform/ports/IAnalytics.h"

namespace Qel::Quarvo {

class AnalyticsFile final : public Engine::IAnalytics {
 public:
  explicit AnalyticsFile(std::filesystem::path file) : _file(std::move(file)) {}
  bool IsAvailable() const override { return true; }
  void LogEvent(const std::string& name, std::span<const Entry> entries) override;  // a worker writes the line

 private:
  const std::filesystem::path _file;
};

}  // namespace Qel::Quarvo
