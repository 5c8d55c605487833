/*
 * Reads ids from text or bytes, writes them back, makes random ones and hashes them. For text,
 * GuidParser::Parse trims the ends, picks one of three readers by the characters it finds and
 * collects the fields in Result; a fault leaves as an exception, which TryParse turns into false.
 * The readers share ReadHex for the digits, and SetFourth and SetLast to split the last two groups
 * into bytes. NewGuid draws on a buffer of random bytes that each thread has for itself, so it
 * takes no lock.
 */
#include "kitlo/Guid.h"

#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <ostream>
#include <stdexcept>

#include "kitlo/math/Hash.h"

namespace Qel::KitloCore {

// The byte constructor, ToByteArray, NewGuid and the hash copy the whole object, so padding or a
// further field would get into the bytes.
static_assert(sizeof(Guid) == Guid::SIZE, "the fields in memory are the byte form");

namespace {

constexpr char NO_DIGITS[] = "Could not find any parsable digits.";
constexpr char JUNK[] = "Additional unparsable characters are at the end of the string.";

[[noreturn]] void Fail(const char* fault) { throw std::invalid_argument(fault); }

bool IsSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// Reads a hexadecimal number from `at` on, which a '+' and a "0x" may open, and moves `at` behind it. Unless
// `wholeText`, the first character that is neither digit nor letter ends it.
uint64_t ReadHex(std::string_view text, size_t& at, bool wholeText, uint64_t max) {
  if (at >= text.size()) Fail(NO_DIGITS);
  if (text[at] == '-') Fail("Format_GuidUnrecognized");
  if (text[at] == '+') ++at;
  if (at + 1 < text.size() && text[at] == '0' && (text[at + 1] | 0x20) == 'x') at += 2;
  uint64_t value = 0;
  size_t first = at;
  for (; at < text.size(); ++at) {
    char c = text[at];
    // A letter beyond 'f' does not end the number but fails below, so "12g4" is a fault in either
    // mode.
    if (!IsDigit(c) && !IsLetter(c)) {
      if (wholeText) Fail(at == 0 ? NO_DIGITS : JUNK);
      break;
    }
    unsigned digit = IsDigit(c) ? c - '0' : (c | 0x20) - 'a' + 10;
    if (digit > 15) Fail(at == first ? NO_DIGITS : JUNK);
    // Tested before multiplying, so `value` cannot wrap. With a max of 0xFFFFFFFF, 0x0FFFFFFF may
    // still take an F, but 0x10000000 takes no further digit.
    if (value > (max - digit) / 16) throw std::overflow_error("Value was too large for a number of this size.");
    value = value * 16 + digit;
  }
  if (at == first) Fail(NO_DIGITS);
  return value;
}

}  // namespace

struct GuidParser {
  std::string_view Text;
  Guid Result;

  void SetFourth(uint64_t group) {
    Result._d = static_cast<uint8_t>(group >> 8);
    Result._e = static_cast<uint8_t>(group);
  }
  // Fills from the lowest byte up: 0xaabbccddeeff gives _k 0xff and _f 0xaa. Bits above the lowest
  // 48 are dropped, which lets ParseWithHexPrefix hand over all eight bytes.
  void SetLast(uint64_t group) {
    uint8_t* bytes[] = {&Result._k, &Result._j, &Result._i, &Result._h, &Result._g, &Result._f};
    for (uint8_t* byte : bytes) {
      *byte = static_cast<uint8_t>(group);
      group >>= 8;
    }
  }

  // The length covers everything ReadHex moved over, so a sign or prefix counts too: "0x12" fills
  // a group of four and gives 0x12.
  uint64_t Group(size_t at, size_t length, const char* fault) const {
    size_t end = at;
    uint64_t value = ReadHex(Text, end, false, UINT64_MAX);
    if (end - at != length) Fail(fault);
    return value;
  }

  void ParseWithDashes() {
    size_t start = 0;
    if (Text[0] == '{' || Text[0] == '(') {
      if (Text.size() != 38 || Text.back() != (Text[0] == '{' ? '}' : ')')) Fail("Format_GuidInvLen");
      start = 1;
    } else if (Text.size() != 36) {
      Fail("Format_GuidInvLen");
    }
    for (size_t dash : {8, 13, 18, 23}) {
      if (Text[start + dash] != '-') Fail("Format_GuidDashes");
    }
    Result._a = static_cast<uint32_t>(Group(start, 8, "Format_GuidInvalidChar"));
    Result._b = static_cast<uint16_t>(Group(start + 9, 4, "Format_GuidInvalidChar"));
    Result._c = static_cast<uint16_t>(Group(start + 14, 4, "Format_GuidInvalidChar"));
    SetFourth(Group(start + 19, 4, "Format_GuidInvalidChar"));
    SetLast(Group(start + 24, 12, "Format_GuidInvLen"));
  }

  void ParseDigits() {
    if (Text.size() != 32) Fail("Format_GuidInvLen");
    // ReadHex would accept a '+' or "0x", so both are refused here.
    if (Text.find_first_not_of("0123456789abcdefABCDEF") != Text.npos) Fail("Format_GuidInvalidChar");
    auto digits = [&](size_t at, size_t count) {
      size_t from = 0;
      return ReadHex(Text.substr(at, count), from, true, UINT64_MAX);
    };
    Result._a = static_cast<uint32_t>(digits(0, 8));
    Result._b = static_cast<uint16_t>(digits(8, 4));
    Result._c = static_cast<uint16_t>(digits(12, 4));
    SetFourth(digits(16, 4));
    SetLast(digits(20, 12));
  }

  // The digits between the "0x" at `at` and `end`; leaves `at` behind that character.
  std::string_view Prefixed(size_t& at, char end, const char* noEnd) const {
    if (at + 1 >= Text.size() || Text[at] != '0' || (Text[at + 1] | 0x20) != 'x') Fail("Format_GuidHexPrefix");
    size_t first = at + 2, stop = Text.find(end, first);
    if (stop == Text.npos || stop == first) Fail(noEnd);
    at = stop + 1;
    return Text.substr(first, stop - first);
  }

  static uint32_t Number(std::string_view digits) {
    size_t from = 0;
    return static_cast<uint32_t>(ReadHex(digits, from, true, UINT32_MAX));
  }

  // A value from 0x100 to 0xFFFFFFFF gives "Overflow_Byte"; a larger one, or bad digits, ends in
  // the catch and gives "Format_GuidUnrecognized".
  static uint32_t Byte(std::string_view digits) {
    uint32_t byte = 0;
    try {
      byte = Number(digits);
    } catch (const std::exception&) {
      Fail("Format_GuidUnrecognized");
    }
    if (byte > 255) Fail("Overflow_Byte");
    return byte;
  }

  void ParseWithHexPrefix() {
    if (Text[0] != '{') Fail("Format_GuidBrace");
    size_t at = 1;
    Result._a = Number(Prefixed(at, ',', "Format_GuidComma"));
    Result._b = static_cast<uint16_t>(Number(Prefixed(at, ',', "Format_GuidComma")));
    Result._c = static_cast<uint16_t>(Number(Prefixed(at, ',', "Format_GuidComma")));
    if (at >= Text.size() || Text[at] != '{') Fail("Format_GuidBrace");
    ++at;
    uint64_t group = 0;
    // Seven bytes end with a comma, the eighth with the inner brace. The first ends up highest, so
    // the top 16 bits are the fourth group.
    for (int i = 0; i < 7; ++i) group = group << 8 | Byte(Prefixed(at, ',', "Format_GuidComma"));
    group = group << 8 | Byte(Prefixed(at, '}', "Format_GuidBraceAfterLastNumber"));
    SetFourth(group >> 48);
    SetLast(group);
    if (at >= Text.size() || Text[at] != '}') Fail("Format_GuidEndBrace");
    if (at + 1 != Text.size()) Fail("Format_ExtraJunkAtEnd");
  }

  Guid Parse() {
    while (!Text.empty() && IsSpace(Text.front())) Text.remove_prefix(1);
    while (!Text.empty() && IsSpace(Text.back())) Text.remove_suffix(1);
    if (Text.empty()) Fail("Format_GuidUnrecognized");
    // Dashes are looked for first, as the dashed form may stand in braces too; a brace without a
    // dash means the "X" form.
    if (Text.find('-') != Text.npos) {
      ParseWithDashes();
    } else if (Text.find('{') != Text.npos) {
      // The "X" form may have spaces anywhere inside. `tight` must live as long as Text is read;
      // after this block only Result is.
      std::string tight(Text);
      std::erase_if(tight, IsSpace);
      Text = tight;
      ParseWithHexPrefix();
    } else {
      ParseDigits();
    }
    return Result;
  }
};

Guid::Guid(std::string_view text) : Guid(GuidParser{text, {}}.Parse()) {}

Guid::Guid(std::span<const uint8_t> bytes) {
  if (bytes.size() != SIZE) Fail("Arg_GuidArrayCtor");
  std::memcpy(this, bytes.data(), SIZE);
}

void Guid::ToByteArray(uint8_t (&bytes)[SIZE]) const { std::memcpy(bytes, this, SIZE); }

bool Guid::TryParse(std::string_view text, Guid& result) {
  try {
    result = Guid(text);
    return true;
  } catch (const std::exception&) {
    // The text of Empty also leaves Empty here, so only the return value tells success from a
    // fault.
    result = Empty;
    return false;
  }
}

Guid Guid::NewGuid() {
  constexpr size_t AT_ONCE = 16;  // Guids made from the random bytes of one system call, which takes microseconds
  thread_local std::array<uint8_t, AT_ONCE * SIZE> bytes;
  // Starts as used up, so that a thread's first call fills the buffer.
  thread_local size_t used = bytes.size();
  if (used == bytes.size()) {
    // 16 times 16 is 256 bytes, the most that getentropy gives in one call; a larger AT_ONCE would
    // make it fail. After a failure `used` stays at the end, so the next call tries again.
    if (getentropy(bytes.data(), bytes.size()) != 0) throw std::runtime_error("The system has no random numbers.");
    used = 0;
  }
  Guid guid;
  std::memcpy(&guid, bytes.data() + used, SIZE);
  used += SIZE;
  guid._c = (guid._c & 0x0FFF) | 0x4000;  // "version 4: random"
  // The top two bits become 10, so the fourth group begins with 8, 9, a or b: 0xFF becomes 0xBF.
  guid._d = (guid._d & 0x3F) | 0x80;
  return guid;
}

std::string Guid::ToString(std::string_view format) const {
  char letter = format.empty() ? 'D' : format.size() == 1 ? static_cast<char>(format[0] & ~0x20) : '?';
  const char* shape = letter == 'D'   ? "%08x-%04x-%04x-%02x%02x-%02x%02x%02x%02x%02x%02x"
                      : letter == 'N' ? "%08x%04x%04x%02x%02x%02x%02x%02x%02x%02x%02x"
                      : letter == 'B' ? "{%08x-%04x-%04x-%02x%02x-%02x%02x%02x%02x%02x%02x}"
                      : letter == 'P' ? "(%08x-%04x-%04x-%02x%02x-%02x%02x%02x%02x%02x%02x)"
                      : letter == 'X'
                          ? "{0x%08x,0x%04x,0x%04x,{0x%02x,0x%02x,0x%02x,0x%02x,0x%02x,0x%02x,0x%02x,0x%02x}}"
                          : nullptr;
  if (!shape) Fail("Format_InvalidGuidFormatSpecification");
  // The "X" form is the longest: 68 characters and the closing zero.
  char text[80];
  int length = std::snprintf(text, sizeof text, shape, _a, _b, _c, _d, _e, _f, _g, _h, _i, _j, _k);
  return std::string(text, static_cast<size_t>(length));
}

int Guid::CompareTo(const Guid& other) const { return *this == other ? 0 : *this < other ? -1 : 1; }

// _d, _e and _g to _j take no part, so ids that differ only there share a code.
// 00112233-4455-6677-8899-aabbccddeeff gives 0xee4444bb.
int32_t Guid::GetHashCode() const {
  return static_cast<int32_t>(_a ^ (uint32_t(_b) << 16 | _c) ^ (uint32_t(_f) << 24 | _k));
}

std::ostream& operator<<(std::ostream& out, const Guid& value) { return out << value.ToString(); }

}  // namespace Qel::KitloCore

size_t std::hash<Qel::KitloCore::Guid>::operator()(const Qel::KitloCore::Guid& guid) const {
  uint64_t halves[2];
  std::memcpy(halves, &guid, sizeof halves);
  // A plain XOR of the halves would give 0 whenever they are equal, so one is mixed first.
  return Qel::KitloCore::MixHash(halves[0] ^ Qel::KitloCore::MixHash(halves[1]));
}
