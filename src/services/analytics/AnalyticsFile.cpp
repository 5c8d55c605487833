/*
 * Copies each event with its time on the calling thread and leaves the writing to a low-priority
 * task, which appends one line.
 */
#include "services/analytics/AnalyticsFile.h"

#include <fstream>
#include <nlohmann/json.hpp>
#include <vector>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Time.h"

namespace Qel::Quarvo {

void AnalyticsFile::LogEvent(const std::string& name, std::span<const Entry> entries) {
  auto write = [file = _file, name, entries = std::vector<Entry>(entries.begin(), entries.end()),
                time = Engine::Time::UtcTicks()] {
    nlohmann::ordered_json line{{"Event", name}, {"Time", time}};
    for (const auto& [key, value] : entries) std::visit([&](const auto& each) { line[key] = each; }, value);
    // With replace, invalid UTF-8 is written as a replacement character; the default handler would
    // throw.
    std::ofstream(file, std::ios::app) << line.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace) << "\n";
  };
  Core::ThreadProcessor::Instance().AddTask(std::move(write), Core::Priority::Low);
}

}  // namespace Qel::Quarvo
