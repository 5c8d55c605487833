/*
 * Sends small bitmaps through PNG and JPEG, resizing and cutting, and compares single pixels, with
 * row 0 at the bottom. Damaged or forged files must make Decode return nothing.
 */
#include "engine/assets/Bitmap.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace Qel::Engine {
namespace {

TEST(BitmapTest, PicturesSurviveFilesWithTheirRowsFromTheBottom) {
  Bitmap picture(3, 2, {10, 20, 30, 40});
  picture.Set(0, 0, {255, 0, 0, 255});
  std::vector<std::byte> png = picture.EncodePng();
  std::optional<Bitmap> read = Bitmap::Decode(png);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->At(0, 0), (Rgba8{255, 0, 0, 255}));
  EXPECT_EQ(read->At(2, 1), (Rgba8{10, 20, 30, 40}));
  // JPEG has no alpha, hence three channels, and is lossy, hence the tolerance of 3.
  std::optional<Bitmap> jpeg = Bitmap::Decode(Bitmap(16, 16, {200, 100, 50, 255}).EncodeJpeg(90));
  ASSERT_TRUE(jpeg);
  EXPECT_EQ(jpeg->Channels(), 3);
  EXPECT_NEAR(jpeg->At(5, 5).R, 200, 3);
  png.resize(png.size() / 2);
  EXPECT_FALSE(Bitmap::Decode(png));
  EXPECT_FALSE(Bitmap::Decode({}));
}

// Pictures from other players may be made to crash the decoder or to fill the memory.
TEST(BitmapTest, HostileFilesAreRefused) {
  auto bytes = [](std::initializer_list<int> values) {
    std::vector<std::byte> all;
    for (int value : values) all.push_back(std::byte(value));
    return all;
  };
  std::vector<std::byte> codes = bytes({0xFF, 0xD8, 0xFF, 0xC0, 0, 11, 8, 0, 8, 0, 8, 1, 1, 0x11, 0});
  const std::vector<std::byte> tableOf2040 = bytes({0xFF, 0xC4, 0x08, 0x0B, 0});
  codes.insert(codes.end(), tableOf2040.begin(), tableOf2040.end());
  // Eight counts of 0 and eight of 255 announce 8 * 255 = 2040 codes, and that many bytes follow.
  codes.resize(codes.size() + 8);
  codes.resize(codes.size() + 8, std::byte(255));
  codes.resize(codes.size() + 2040, std::byte(1));
  EXPECT_FALSE(Bitmap::Decode(codes)) << "a table with more codes than there can be";

  std::vector<std::byte> wide = Bitmap(8, 8, {1, 2, 3, 255}).EncodeJpeg(50);
  // The two marker bytes are borrowed from codes. Five bytes on, past marker, length and
  // precision, lie height and width, which become 0x3FFF each: 16383 * 16383 pixels.
  const auto size = std::search(wide.begin(), wide.end(), codes.begin() + 2, codes.begin() + 4) + 5;
  std::copy_n(bytes({0x3F, 0xFF, 0x3F, 0xFF}).begin(), 4, size);
  EXPECT_FALSE(Bitmap::Decode(wide)) << "268 million pixels";
  std::vector<std::byte> tall = Bitmap(8, 8).EncodePng();
  // Byte 18 belongs to the width in the PNG header, which turns from 8 into 0x7F08 = 32520 while
  // the data stays that of 8 by 8 pixels.
  tall[18] = std::byte(0x7F);
  EXPECT_FALSE(Bitmap::Decode(tall));
}

TEST(BitmapTest, ResizingMixesNeighbours) {
  Bitmap picture(2, 1, {0, 0, 0, 255});
  picture.Set(1, 0, {200, 200, 200, 255});
  Bitmap wide = picture.Resize(4, 2);
  EXPECT_EQ(wide.At(0, 1).R, 0);
  // The centre of pixel 1 of 4 falls at 1.5 / 2 - 0.5 = 0.25 between the old pixels, so it gets a
  // quarter of 200. Outer pixels keep the edge values.
  EXPECT_EQ(wide.At(1, 0).R, 50);
  EXPECT_EQ(wide.At(3, 0).R, 200);
}

TEST(BitmapTest, PartsMayReachOverTheEdge) {
  Bitmap picture(4, 4, {1, 2, 3, 255}, 3);
  // The part covers x from 2 to 5 and y from -1 to 1. Its (1, 1) is the picture's (3, 0); its (0,
  // 0) and (2, 1) lie outside and become transparent, which needs the fourth channel.
  Bitmap part = picture.WithChannels(4).Cut(2, -1, 4, 3);
  EXPECT_EQ(part.At(0, 0), (Rgba8{0, 0, 0, 0}));
  EXPECT_EQ(part.At(1, 1), (Rgba8{1, 2, 3, 255}));
  EXPECT_EQ(part.At(2, 1), (Rgba8{0, 0, 0, 0}));
}

}  // namespace
}  // namespace Qel::Engine
