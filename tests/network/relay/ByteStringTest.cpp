/*
 * Checks that a byte string joined from several parts behaves like one array when it is cut,
 * compared, hashed, written or copied. Each cut is compared with a fresh string made of the
 * expected bytes in one part. A second test covers the places and lengths that are refused, and
 * with which exception.
 */
#include "network/relay/ByteString.h"

#include <gmock/gmock.h>

#include <sstream>
#include <stdexcept>
#include <string>

namespace Qel::Quarvo::Relay {
namespace {

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

ByteString Of(Bytes bytes) { return ByteString::FromBytes(std::make_shared<const Bytes>(std::move(bytes))); }

TEST(ByteString, IsCutAndJoinedLikeOneArray) {
  // The parts hold 0 to 2, 3 to 6 and 7 to 9, so a cut of 5 from place 4 takes three bytes of the
  // second part and two of the third.
  const ByteString all = Of({0, 1, 2}).Concat(Of({3, 4, 5, 6})).Concat(Of({7, 8, 9}));
  struct Case {
    const char* Name;
    int Index, Count;
    Bytes Expected;
  };
  // A start outside is moved to the nearest byte and the count applies from there: -5 with 2 gives
  // {0, 1}, and 10 with 3 gives {9}. A count that is too large ends at the last byte.
  const Case CASES[] = {
      {"whole", 0, 10, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}},
      {"from the second part into the third", 4, 5, {4, 5, 6, 7, 8}},
      {"one part", 3, 4, {3, 4, 5, 6}},
      {"before the start", -5, 2, {0, 1}},
      {"more than there is", 7, 100, {7, 8, 9}},
      {"behind the end", 10, 3, {9}},
      {"nothing", 4, 0, {}},
  };
  for (const Case& c : CASES) {
    const ByteString part = all.Slice(c.Index, c.Count);
    EXPECT_EQ(part.ToArray(), c.Expected) << c.Name;
    EXPECT_EQ(part.Count(), std::ssize(c.Expected)) << c.Name;
    EXPECT_TRUE(part == Of(c.Expected)) << c.Name;
    EXPECT_EQ(part.GetHashCode(), Of(c.Expected).GetHashCode()) << c.Name;
    std::ostringstream stream;
    part.WriteTo(stream);
    EXPECT_EQ(stream.str(), std::string(c.Expected.begin(), c.Expected.end())) << c.Name;
  }
  // Without a count, a start at the end gives nothing, unlike the case of 10 with 3 above.
  EXPECT_TRUE(all.Slice(10).IsEmpty());
  EXPECT_FALSE(all == all.Slice(1));
  EXPECT_FALSE(Of({1, 2}) == Of({1, 3}));
  // The cases above only compare hashes with each other; this one pins the value itself.
  EXPECT_EQ(Of({1, 2}).GetHashCode(), 399);

  Bytes buffer(5, 99);
  EXPECT_EQ(all.Slice(2, 3).CopyTo(buffer, 1, 4), 3);
  EXPECT_THAT(buffer, ElementsAre(99, 2, 3, 4, 99));
}

TEST(ByteString, RefusesPlacesThatAreNotThere) {
  const auto array = std::make_shared<const Bytes>(Bytes{1, 2, 3});
  EXPECT_THROW(ByteString::FromBytes(nullptr), std::invalid_argument);
  // A start equal to the length is refused even for a count of 0.
  EXPECT_THROW(ByteString::FromBytes(array, 3, 0), std::out_of_range);
  EXPECT_THROW(ByteString::FromBytes(array, -1, 1), std::out_of_range);
  // The start is good here, but 1 + 3 reaches beyond the 3 bytes, which is a different exception.
  EXPECT_THROW(ByteString::FromBytes(array, 1, 3), std::invalid_argument);
  EXPECT_TRUE(Of({}).IsEmpty());

  Bytes buffer(2);
  EXPECT_THROW(Of({1}).CopyTo({}, 0, 0), std::out_of_range);
  EXPECT_THROW(Of({1}).CopyTo(buffer, 1, 2), std::invalid_argument);
}

}  // namespace
}  // namespace Qel::Quarvo::Relay
