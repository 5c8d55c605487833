/*
 * Holds Guid to its byte order, its text forms, its errors and its ordering. Most tests go through
 * one sample value whose bytes all differ, so a swapped pair shows up. Faulty texts are given to
 * both the constructor, which throws, and TryParse, which returns false.
 */
#include "kitlo/Guid.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace Qel::KitloCore {
namespace {

constexpr char TEXT[] = "00112233-4455-6677-8899-aabbccddeeff";

TEST(Guid, BytesHaveTheFirstGroupsReversed) {
  uint8_t bytes[Guid::SIZE],
      expected[] = {0x33, 0x22, 0x11, 0x00, 0x55, 0x44, 0x77, 0x66, 0x88, 0x99, 0xaa, 0xbb, 0xcc, 0xdd, 0xee, 0xff};
  // The first three groups are stored low byte first, 00112233 as 33 22 11 00, and the last eight
  // bytes in reading order.
  Guid(TEXT).ToByteArray(bytes);
  EXPECT_TRUE(std::equal(bytes, bytes + 16, expected));
  EXPECT_EQ(Guid(std::span<const uint8_t>(bytes)), Guid(TEXT));
  EXPECT_THROW(Guid(std::span(bytes, 15)), std::invalid_argument);
}

TEST(Guid, EveryTextFormReadsBack) {
  for (const char* format : {"D", "N", "B", "P", "X", "x", ""}) {
    std::string text = Guid(TEXT).ToString(format);
    EXPECT_EQ(Guid(" \t" + text + "\n"), Guid(TEXT)) << text;
    // This also turns the 0x prefixes into 0X, which must be accepted.
    for (char& c : text) c = static_cast<char>(std::toupper(c));
    EXPECT_EQ(Guid(text), Guid(TEXT)) << text;
  }
  EXPECT_EQ(Guid(TEXT).ToString("X"), "{0x00112233,0x4455,0x6677,{0x88,0x99,0xaa,0xbb,0xcc,0xdd,0xee,0xff}}");
  // The two-byte groups keep their low 16 bits, so 0x12345 becomes 2345, whereas a byte of 0x100
  // is an error in the table below.
  EXPECT_EQ(Guid("{ 0x1, 0x12345, 0x2, { 0x1,0x2,0x3,0x4,0x5,0x6,0x7,0x8 } }"),
            Guid("00000001-2345-0002-0102-030405060708"));
  EXPECT_EQ(Guid("+0112233-4455-6677-8899-aabbccddeeff"), Guid(TEXT)) << "a sign counts as a character of the group";
}

TEST(Guid, FaultsAreNamed) {
  struct Case {
    const char *Text, *Fault;
  };
  for (auto [text, fault] : {
           Case{" ", "Format_GuidUnrecognized"},
           {"00112233-4455-6677-8899-aabbccddeef", "Format_GuidInvLen"},
           {"{00112233-4455-6677-8899-aabbccddeeff)", "Format_GuidInvLen"},
           {"00112233-4455-6677-8899_aabbccddeeff", "Format_GuidDashes"},
           {"0011223 -4455-6677-8899-aabbccddeeff", "Format_GuidInvalidChar"},
           {"00112233--455-6677-8899-aabbccddeeff", "Format_GuidUnrecognized"},
           {"001122zz-4455-6677-8899-aabbccddeeff", "Additional unparsable characters are at the end of the string."},
           {"0011223344556677", "Format_GuidInvLen"},
           {"0011223344556677g899aabbccddeeff", "Format_GuidInvalidChar"},
           {"0{1}", "Format_GuidBrace"},
           {"{1}", "Format_GuidHexPrefix"},
           {"{0x1}", "Format_GuidComma"},
           {"{0x1,0x2,0x3,0x4", "Format_GuidBrace"},
           {"{0x1,0x2,0x3,{0x100,0x2,0x3,0x4,0x5,0x6,0x7,0x8}}", "Overflow_Byte"},
           {"{0x1,0x2,0x3,{0xzz,0x2,0x3,0x4,0x5,0x6,0x7,0x8}}", "Format_GuidUnrecognized"},
           {"{0x1,0x2,0x3,{0x1,0x2,0x3,0x4,0x5,0x6,0x7,0x8", "Format_GuidBraceAfterLastNumber"},
           {"{0x1,0x2,0x3,{0x1,0x2,0x3,0x4,0x5,0x6,0x7,0x8}", "Format_GuidEndBrace"},
           {"{0x1,0x2,0x3,{0x1,0x2,0x3,0x4,0x5,0x6,0x7,0x8}}}", "Format_ExtraJunkAtEnd"},
       }) {
    try {
      // The constructor throws while the message is still being put together, so the failure is
      // recorded only if the text was accepted.
      ADD_FAILURE() << text << " was read as " << Guid(text);
    } catch (const std::invalid_argument& error) {
      EXPECT_STREQ(error.what(), fault) << text;
    }
    // Starts from a value that is not empty, to show that a failed TryParse clears it.
    Guid result(TEXT);
    EXPECT_FALSE(Guid::TryParse(text, result));
    EXPECT_EQ(result, Guid::Empty);
  }
  // Nine hex digits overflow the first group, and this exception is no invalid_argument, so the
  // case can't stand in the table.
  EXPECT_THROW(Guid("{0x123456789,0x2,0x3,{0x1,0x2,0x3,0x4,0x5,0x6,0x7,0x8}}"), std::overflow_error);
  EXPECT_THROW(Guid().ToString("DD"), std::invalid_argument);
  EXPECT_THROW(Guid().ToString("G"), std::invalid_argument);
}

TEST(Guid, OrderIsUnsignedAndNewOnesAreRandom) {
  // Read as signed, ffffffff would be -1 and come first.
  EXPECT_EQ(Guid("ffffffff-0000-0000-0000-000000000000").CompareTo(Guid("00000001-0000-0000-0000-000000000000")), 1);
  Guid a = Guid::NewGuid(), b = Guid::NewGuid();
  EXPECT_NE(a, b);
  // Character 14 opens the third group and holds the version, 4 for random ones. Character 19
  // opens the fourth, where the two top bits are 10, leaving 8, 9, a or b.
  EXPECT_EQ(a.ToString()[14], '4');
  EXPECT_NE(std::string("89ab").find(a.ToString()[19]), std::string::npos);
}

}  // namespace
}  // namespace Qel::KitloCore
