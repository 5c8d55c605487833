#include "core/collections/HistoryContainer.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

#include "engine/frame/Time.h"

namespace Qel::Core {

void HistoryContainer::Add(std::string message) {
  if (!_enabled) return;
  _history.push_back({std::this_thread::get_id(), Engine::Time::UtcTicks(), std::move(message)});
  if (_maxLength > 0 && static_cast<int>(_history.size()) > _maxLength) _history.pop_front();
}

std::string HistoryContainer::Get(int count) const {
  int size = static_cast<int>(_history.size());
  if (count < 0 || count > size) count = size;
  std::ostringstream text;
  for (int i = 0; i < count; i++) {
    const HistoryItem& item = _history[size - count + i];
    int64_t time = item.Time % (24 * 3600 * Engine::Time::TICKS_PER_SECOND), seconds = time / 10'000'000;
    char number[16], clock[64];
    std::snprintf(number, sizeof number, "%04X", static_cast<unsigned>(i));
    std::snprintf(clock, sizeof clock, "%02d:%02d:%02d.%07d", int(seconds / 3600), int(seconds / 60 % 60),
                  int(seconds % 60), int(time % Engine::Time::TICKS_PER_SECOND));
    text << (i ? ";\n" : "") << number << ' ' << item.ThreadId << ' ' << clock << ": " << item.Message;
  }
  return text.str();
}

}  // namespace Qel::Core
