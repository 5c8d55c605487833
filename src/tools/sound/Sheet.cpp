/*
 * Paints sounds into one PNG: a caption, the wave and a spectrum for each. DrawSheet first gives
 * each sound a place, because the height of the picture must be known before Picture sets aside
 * its pixels. Draw then fills the places one by one, and Save hands the finished pixels to libpng.
 */
#include "tools/sound/Sheet.h"

#include <png.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <stdexcept>

#include "tools/sound/Loudness.h"
#include "tools/sound/Spectrum.h"

namespace Qel::SoundTool {
namespace {

constexpr int WIDTH = 1500, CELL = 250, TITLE = 10, WAVE = 36, PITCHES = 70, GAP = 8;

// Letters of 3 x 5 points, a number of three bits for each row from the top.
constexpr const char* LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.-_ ";
// Written in octal, so that one digit is one row of a letter. The order must match LETTERS, and
// the last entry is the blank.
constexpr uint16_t SHAPES[] = {025755, 065656, 034443, 065556, 074647, 074644, 034553, 055755, 072227, 011152,
                               055655, 044447, 057755, 065555, 025552, 065644, 025563, 065655, 034216, 072222,
                               055557, 055552, 055775, 055255, 055222, 071247, 075557, 026227, 061247, 061216,
                               055711, 074616, 034757, 071222, 075757, 075716, 000002, 000700, 000007, 000000};

class Picture {
 public:
  explicit Picture(int height) : Height(height), _pixels(size_t(WIDTH * height * 3), 16) {}
  const int Height;

  void Set(int x, int y, uint8_t r, uint8_t g, uint8_t b) {
    // Points outside are dropped, so a long caption is cut off at the edge of the picture instead
    // of writing past the pixels.
    if (x < 0 || y < 0 || x >= WIDTH || y >= Height) return;
    uint8_t* to = &_pixels[size_t(y * WIDTH + x) * 3];
    to[0] = r, to[1] = g, to[2] = b;
  }
  void Write(int x, int y, const std::string& text) {
    for (const char letter : text) {
      const char* found = std::strchr(LETTERS, std::toupper(letter));
      // strchr also finds the end of LETTERS for a zero character, hence the second test. What has
      // no shape becomes the blank at 39.
      const uint16_t shape = SHAPES[found && *found ? found - LETTERS : 39];
      // The highest of the 15 bits is the top left point: i = 5 reads bit 9, which is column 2 of
      // row 1.
      for (int i = 0; i < 15; ++i)
        if (shape >> (14 - i) & 1) Set(x + i % 3, y + i / 3, 230, 220, 200);
      x += 4;
    }
  }
  void Save(const std::filesystem::path& file) const {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = WIDTH;
    image.height = png_uint_32(Height);
    image.format = PNG_FORMAT_RGB;
    // A row stride of 0 tells libpng that the rows follow each other without padding.
    if (!png_image_write_to_file(&image, file.c_str(), 0, _pixels.data(), 0, nullptr))
      throw std::runtime_error("The picture cannot be written into " + file.string());
  }

 private:
  std::vector<uint8_t> _pixels;
};

void Draw(Picture& picture, int left, int top, int width, const Portrait& sound) {
  const Samples& samples = sound.Samples;
  const Loudness loudness = Measure(samples, sound.IsMusic);
  char about[96];
  std::snprintf(about, sizeof about, "  %.2fs %.1f LUFS %.1f DB", double(samples.Seconds()), double(loudness.Lufs),
                double(loudness.Peak));
  picture.Write(left, top, sound.Name + about);
  top += TITLE;
  const auto channels = size_t(samples.Channels);
  const size_t count = samples.Count(), size = sound.IsMusic ? 4096 : 1024;
  for (int x = 0; x < width; ++x) {
    // Each column covers its share of the samples, and at least one if there are fewer samples
    // than columns: of 100 samples on 242 columns, column 5 takes sample 2 alone.
    const size_t from = count * size_t(x) / size_t(width),
                 end = std::max(from + 1, count * size_t(x + 1) / size_t(width));
    float low = 0, high = 0;
    for (size_t i = from; i < std::min(end, count); ++i) {
      low = std::min(low, samples.Values[i * channels]);
      high = std::max(high, samples.Values[i * channels]);
    }
    for (int y = 0; y < WAVE; ++y) {
      // Rows run from 0.97 at the top to -0.97. The two in the middle lie at 0.028 and -0.028,
      // beyond the margin of 0.02, so silence leaves no line.
      const float at = 1 - 2 * (float(y) + 0.5f) / WAVE;
      if (at <= high + 0.02f && at >= low - 0.02f) picture.Set(left + x, top + y, 240, 190, 90);
    }
    const size_t middle = (from + end) / 2;
    const std::vector<float> energy = Spectrum(samples, middle > size / 2 ? middle - size / 2 : 0, size);
    for (int y = 0; y < PITCHES; ++y) {
      // Equal steps are equal ratios: each row is about 8% higher than the one below it, from 16
      // kHz at the top down to just above 60 Hz.
      const float pitch = 60 * std::pow(16000.0f / 60, 1 - float(y) / PITCHES);
      const float next = pitch * std::pow(16000.0f / 60, 1.0f / PITCHES);
      const auto first = size_t(pitch * float(size) / RATE), last = size_t(next * float(size) / RATE);
      float most = 0;
      // Low rows are narrower than the steps of the spectrum, so `last` is included: otherwise
      // some rows would read nothing.
      for (size_t i = first; i <= std::min(last, energy.size() - 1); ++i) most = std::max(most, energy[i]);
      // Maps -62 to 0 dB onto 0 to 1, so -31 dB gives 0.5. The tiny addend keeps the logarithm of
      // silence finite.
      const float decibels = 10 * std::log10(most + 1e-9f), share = std::clamp((decibels + 62) / 62, 0.0f, 1.0f);
      picture.Set(left + x, top + WAVE + y, uint8_t(255 * std::min(1.0f, share * 1.6f)), uint8_t(255 * share * share),
                  uint8_t(90 + 100 * share * (1 - share) - 80 * (1 - share)));
    }
  }
}

}  // namespace

void DrawSheet(const std::vector<Portrait>& sounds, const std::filesystem::path& png) {
  constexpr int ROW = TITLE + WAVE + PITCHES + GAP, PER_ROW = WIDTH / CELL;
  struct Place {
    int Left, Top, Width;
  };
  std::vector<Place> places;
  int column = 0, top = GAP;
  for (const Portrait& sound : sounds) {
    // Without the test for column 0, music that comes first would leave an empty row above it.
    if (column > 0 && (sound.IsMusic || column == PER_ROW)) column = 0, top += ROW;
    places.push_back({column * CELL + GAP, top, sound.IsMusic ? WIDTH - 2 * GAP : CELL - GAP});
    // Music marks its row as full, so the next sound starts a new one: a short sound, music and a
    // short sound get their tops at 8, 132 and 256.
    column = sound.IsMusic ? PER_ROW : column + 1;
  }
  Picture picture(top + ROW);
  for (size_t i = 0; i < sounds.size(); ++i) Draw(picture, places[i].Left, places[i].Top, places[i].Width, sounds[i]);
  picture.Save(png);
}

}  // namespace Qel::SoundTool
