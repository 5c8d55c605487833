/*
 * Finds JSON members by name and converts time spans and dates between text and 64-bit ticks. Both
 * parsers drive a Scanner, which eats the text from the left, and throw through Refuse when
 * something does not fit or is left over. Both printers share PrintClock for the part below a day,
 * which writes a fraction only if there is one.
 */
#include "services/rest/JsonForm.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <chrono>
#include <cstdio>

#include "engine/base/Words.h"
#include "engine/frame/Calendar.h"

namespace Qel::Quarvo::Json {

using Engine::Time::TICKS_PER_SECOND;

namespace {

constexpr int64_t MINUTE = 60 * TICKS_PER_SECOND, HOUR = 60 * MINUTE, DAY = 24 * HOUR;
// A day has 864,000,000,000 ticks, so this many days make 8.64e18, below the int64_t limit of
// about 9.22e18 with room for the clock part.
constexpr int64_t MAX_DAYS = 10'000'000;  // fit into ticks
constexpr int FRACTION_DIGITS = 7;

// Reads numbers and marks from the beginning of a text.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : _rest(text) {}

  bool Skip(char mark) {
    if (!_rest.starts_with(mark)) return false;
    _rest.remove_prefix(1);
    return true;
  }
  int64_t Number(size_t maxDigits = 9) {
    int64_t value = 0;
    const char* const start = _rest.data();
    const auto [end, error] = std::from_chars(start, start + std::min(_rest.size(), maxDigits), value);
    // from_chars accepts a minus sign, and "-0" gives a value that is not negative, hence the look
    // at the first character. For an empty rest the error is set and that character is not read.
    if (error != std::errc() || value < 0 || *start == '-') Refuse("a time");
    _rest.remove_prefix(size_t(end - start));
    return value;
  }
  int64_t Fraction() {  // of a second, as ticks
    int64_t ticks = 0;
    int digits = 0;
    // ".5" gives 5 and then six zeros, 5,000,000 ticks. Digits after the seventh are eaten but cut
    // off, not rounded.
    for (; !_rest.empty() && std::isdigit(static_cast<unsigned char>(_rest[0])); _rest.remove_prefix(1), ++digits)
      if (digits < FRACTION_DIGITS) ticks = ticks * 10 + (_rest[0] - '0');
    for (; digits < FRACTION_DIGITS; ++digits) ticks *= 10;
    return ticks;
  }
  void Expect(char mark) {
    if (!Skip(mark)) Refuse("a time");
  }
  bool IsAtEnd() const { return _rest.empty(); }

 private:
  std::string_view _rest;
};

std::string PrintClock(int64_t ticks) {  // of less than a day
  char text[32];
  std::snprintf(text, sizeof text, "%02d:%02d:%02d", int(ticks / HOUR), int(ticks / MINUTE % 60),
                int(ticks / TICKS_PER_SECOND % 60));
  std::string clock = text;
  if (const int fraction = int(ticks % TICKS_PER_SECOND)) {
    std::snprintf(text, sizeof text, ".%07d", fraction);
    clock += text;
  }
  return clock;
}

}  // namespace

void Refuse(const char* wanted) { throw std::runtime_error(std::string("The answer lacks ") + wanted); }

const Value* Find(const Value& object, std::string_view name) {
  const Value* similar = nullptr;
  for (const auto& [key, value] : object.items()) {
    // An exact name wins at once; otherwise the last member that differs only in case is taken, or
    // null if there is none.
    if (key == name) return &value;
    if (Engine::IsSameIgnoringCase(key, name)) similar = &value;
  }
  return similar;
}

int64_t ParseTimeSpan(const std::string& text) {
  Scanner scan(text);
  const bool isNegative = scan.Skip('-');
  // The first number counts as hours until a dot shows that it meant days: "1.02:00:00" is one day
  // and two hours, while "26:00:00" stays 26 hours.
  int64_t days = 0, hours = scan.Number(8);
  if (scan.Skip('.')) {
    days = hours;
    if (days > MAX_DAYS) Refuse("a time");
    hours = scan.Number(2);
  }
  scan.Expect(':');
  const int64_t minutes = scan.Number(2);
  scan.Expect(':');
  int64_t ticks = days * DAY + hours * HOUR + minutes * MINUTE + scan.Number(2) * TICKS_PER_SECOND;
  if (scan.Skip('.')) ticks += scan.Fraction();
  if (!scan.IsAtEnd()) Refuse("a time");
  return isNegative ? -ticks : ticks;
}

std::string PrintTimeSpan(int64_t ticks) {
  const std::string sign = ticks < 0 ? "-" : "";
  // The lowest int64_t has no positive counterpart, so it is raised by one before the sign is
  // turned.
  ticks = std::max(ticks, -std::numeric_limits<int64_t>::max());
  if (ticks < 0) ticks = -ticks;
  return sign + (ticks >= DAY ? std::to_string(ticks / DAY) + "." : "") + PrintClock(ticks % DAY);
}

int64_t ParseDateTime(const std::string& text) {
  using namespace std::chrono;
  Scanner scan(text);
  const auto year = std::chrono::year(int(scan.Number(4)));
  scan.Expect('-');
  const auto month = std::chrono::month(unsigned(scan.Number(2)));
  scan.Expect('-');
  const year_month_day date = year / month / day(unsigned(scan.Number(2)));
  // Refuses days such as 30 February, which pass as digits. A valid date with nothing after it
  // means midnight.
  if (!date.ok()) Refuse("a date");
  int64_t ticks = Engine::Time::ToTicks(sys_days(date));
  if (scan.IsAtEnd()) return ticks;
  if (!scan.Skip('T')) scan.Expect(' ');
  ticks += scan.Number(2) * HOUR;
  scan.Expect(':');
  ticks += scan.Number(2) * MINUTE;
  if (scan.Skip(':')) ticks += scan.Number(2) * TICKS_PER_SECOND;
  if (scan.Skip('.')) ticks += scan.Fraction();
  const bool isEast = scan.Skip('+');
  if (isEast || scan.Skip('-')) {
    int64_t offset = scan.Number(2) * HOUR;
    if (scan.Skip(':') || !scan.IsAtEnd()) offset += scan.Number(2) * MINUTE;
    // East is ahead of UTC: "12:00+02:00" becomes 10:00 and "12:00-02:00" becomes 14:00. A time
    // without a zone is taken as UTC, as with Z.
    ticks -= isEast ? offset : -offset;
  } else {
    scan.Skip('Z');
  }
  if (!scan.IsAtEnd()) Refuse("a date");
  return ticks;
}

std::string PrintDateTime(int64_t ticks) {
  using namespace std::chrono;
  const auto time = Engine::Time::FromTicks(ticks);
  // floor rounds down for times before 1970 too, so the rest given to PrintClock is never
  // negative.
  const sys_days day = floor<days>(time);
  const year_month_day date(day);
  char text[32];
  std::snprintf(text, sizeof text, "%04d-%02u-%02uT", int(date.year()), unsigned(date.month()), unsigned(date.day()));
  return text + PrintClock((time - day).count()) + "Z";
}

}  // namespace Qel::Quarvo::Json
