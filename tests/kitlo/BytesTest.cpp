/*
 * Pins down the byte forms of single values and how reader and writer behave at their limits.
 * ExpectForm sends a value through the writer, compares the hex text and reads it back, while the
 * other tests cover fixed arrays, counts, growth, text repair and small helpers.
 */
#include <gmock/gmock.h>

#include "kitlo/Utils.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::KitloCore {
namespace {

std::string Hex(std::span<const uint8_t> bytes) {
  std::string text;
  for (uint8_t byte : bytes) text += "0123456789abcdef"[byte >> 4], text += "0123456789abcdef"[byte & 15];
  return text;
}

// Besides the round trip, each shorter prefix must throw, so a reader never makes up missing
// bytes. A four-byte value is tried with 0, 1, 2 and 3 bytes.
template <class T>
void ExpectForm(T value, const char* hex) {
  ByteWriter out;
  out.Write(value);
  EXPECT_EQ(Hex(out.Bytes()), hex);
  ByteReader in(out.Bytes());
  EXPECT_EQ(in.Read<T>(), value) << hex;
  EXPECT_EQ(in.Left(), 0u);
  for (size_t cut = 0; cut < out.Size(); ++cut) {
    EXPECT_THROW(ByteReader(out.Bytes().first(cut)).Read<T>(), RecordError) << hex << " cut to " << cut;
  }
}

TEST(Bytes, EveryValueHasOneForm) {
  // Whole numbers go high byte first but floats low byte first: 1.0f is 3f800000 and is written
  // 0000803f. A text is led by its count of bytes, not characters, so the single é has 2.
  ExpectForm<int32_t>(-2, "fffffffe");
  ExpectForm<int16_t>(-2, "fffe");
  ExpectForm<int64_t>(0x0102030405060708, "0102030405060708");
  ExpectForm<int64_t>(2147483648, "0000000080000000");
  ExpectForm(1.0f, "0000803f");
  ExpectForm(-2.5f, "000020c0");
  ExpectForm(1.0, "000000000000f03f");
  ExpectForm(true, "01");
  ExpectForm(ItemId::QuadCopter, "03ef");
  ExpectForm(Vector3i(1, -1, 0), "00000001ffffffff00000000");
  ExpectForm(Vector2i(1, -1), "00000001ffffffff");
  ExpectForm(Guid("00112233-4455-6677-8899-aabbccddeeff"), "33221100554477668899aabbccddeeff");
  ExpectForm<std::string>("abc", "00000003616263");
  ExpectForm<std::string>("é", "00000002c3a9");
  ExpectForm<std::string>("", "00000000");
}

TEST(Bytes, ArrayFormsReturnTheirLength) {
  uint8_t bytes[12] = {};
  // The result is the length used, 4 for the count and 3 for the letters, and not the end position
  // 9.
  EXPECT_EQ(ByteConverter::ToByteArrayWithSize("abc", bytes, 2), 7);
  std::string text = "before";
  EXPECT_EQ(ByteConverter::FromByteArrayWithSize(bytes, 2, text), 7);
  EXPECT_EQ(text, "abc");
  EXPECT_EQ(ByteConverter::ToByteArray(int32_t{-1}, bytes, 0), 4);
  EXPECT_EQ(ByteConverter::FromByteArrayWithSize(bytes, 0, text), 4) << "a negative count is the empty text";
  EXPECT_EQ(text, "");
  // Eight bytes from position 5 would end at 13, past the 12 there are.
  EXPECT_THROW(ByteConverter::ToByteArray(int64_t{1}, bytes, 5), std::out_of_range);
  bool flag = true;
  bytes[0] = 2;
  ByteConverter::FromByteArray(bytes, 0, flag);
  EXPECT_FALSE(flag) << "only 1 is true";
}

TEST(Bytes, CountsThatCannotFitAreRefusedBeforeAllocating) {
  ByteWriter out;
  out(int32_t{1000000000}, Vector3i());
  // The argument is the least size of one element. Twelve bytes follow the count, so one element
  // of 12 fits and a thousand million do not.
  EXPECT_THROW(ByteReader(out.Bytes()).ReadCount(12), RecordError);
  EXPECT_THROW(ByteReader(out.Bytes()).Read<std::string>(), RecordError);
  out.Patch(0, int32_t{1});
  EXPECT_EQ(ByteReader(out.Bytes()).ReadCount(12), 1u);
  out.Patch(0, int32_t{-1});
  // With elements of size 0 any count would fit, so the sign needs its own check.
  EXPECT_THROW(ByteReader(out.Bytes()).ReadCount(0), RecordError);
}

TEST(Bytes, WriterKeepsWhatItWroteWhileGrowing) {
  ByteWriter out;
  // Reserve hands out a position and not a pointer, so it still holds after the buffer has moved.
  // The count patched in is 10000 * 2 = 20000 bytes.
  size_t length = out.Reserve<int32_t>();
  for (int i = 0; i < 10000; ++i) out.WriteLittle<uint16_t>(static_cast<uint16_t>(i));
  out.Patch(length, static_cast<int32_t>(out.Size() - 4));
  std::vector<uint8_t> bytes = out.Take();
  EXPECT_EQ(out.Size(), 0u);
  ByteReader in(bytes);
  ASSERT_EQ(in.ReadCount(1), 20000u);
  for (int i = 0; i < 10000; ++i) ASSERT_EQ(in.ReadLittle<uint16_t>(), i);
}

TEST(Text, WhatIsNoUtf8IsReplaced) {
  struct Case {
    const char *Bytes, *Text;
  };
  // A sequence that breaks off gives one mark for its valid beginning, as E2 82 does. Bytes that
  // can begin no valid sequence, such as C0 80 or an encoded surrogate, give one mark each.
  for (auto [bytes, text] : {Case{"aé₴😀", "aé₴😀"},
                             {"a\xFFz", "a\uFFFDz"},
                             {"\xC3", "\uFFFD"},
                             {"\xE2\x82z", "\uFFFDz"},
                             {"\xC0\x80", "\uFFFD\uFFFD"},
                             {"\xED\xA0\x80", "\uFFFD\uFFFD\uFFFD"}}) {
    EXPECT_EQ(UTF8Decode(UTF8Encode(bytes)), text);
  }
}

TEST(Utils, CircuitsMinigamesAndKeys) {
  EXPECT_TRUE(IsRedstoneItemId(55));
  EXPECT_TRUE(IsRedstoneItemId(251));
  EXPECT_FALSE(IsRedstoneItemId(0));
  EXPECT_FALSE(IsMinigameWorld(MultiplayerType::Peer2Peer));
  EXPECT_TRUE(IsMinigameWorld(MultiplayerType::BedWars));
  // The low half must be taken as unsigned: 1 * 2^32 + 4294967295 = 8589934591. With its sign
  // extended, -1 would overwrite the high half.
  EXPECT_EQ(MakeLong(1, -1), 8589934591);
  EXPECT_EQ(LongToDoubleInt(8589934591), std::pair(1, -1));
}

}  // namespace
}  // namespace Qel::KitloCore
