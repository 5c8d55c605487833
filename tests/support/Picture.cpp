/*
 * Boils a picture down to 32 by 18 mean colours and holds them against one hex digit per channel
 * in a text file. Measure sums the pixels, ToText writes the digits, and ExpectPicture either
 * stores that text or reads it back and counts the cells that are too far off. The measured side
 * of the comparison stays unrounded.
 */
#include "tests/support/Picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "engine/platform/Files.h"
#include "tests/support/Folders.h"

namespace Qel::Testing {
namespace {

constexpr int COLUMNS = 32, ROWS = 18;
constexpr float TOLERANCE = 0.05f;  // of the range of one channel; half a step of the stored digits is 0.033

using Grid = std::array<float, COLUMNS * ROWS * 3>;  // from the top left

Grid Measure(const Engine::Bitmap& picture) {
  Grid grid{};
  for (int row = 0; row < ROWS; ++row)
    for (int column = 0; column < COLUMNS; ++column) {
      // Neighbours share their edge, so no pixel is skipped or counted twice: with a width of 100,
      // column 0 takes 0 to 2, column 1 takes 3 to 5 and column 31 takes 96 to 99.
      int left = column * picture.Width() / COLUMNS, right = (column + 1) * picture.Width() / COLUMNS;
      // Row 0 is the top of the picture but has the highest y: with a height of 270 it covers 255
      // to 269.
      int bottom = (ROWS - 1 - row) * picture.Height() / ROWS, top = (ROWS - row) * picture.Height() / ROWS;
      float* cell = &grid[(row * COLUMNS + column) * 3];
      for (int y = bottom; y < top; ++y)
        for (int x = left; x < right; ++x) {
          Engine::Rgba8 c = picture.At(x, y);
          cell[0] += c.R, cell[1] += c.G, cell[2] += c.B;
        }
      for (int i = 0; i < 3; ++i) cell[i] /= 255.0f * (top - bottom) * (right - left);
    }
  return grid;
}

std::string ToText(const Grid& grid) {
  std::string text;
  for (size_t i = 0; i < grid.size(); ++i) {
    // A mean of 0.5 gives 7.5, is stored as 8 and reads back as 0.533.
    text += "0123456789abcdef"[std::clamp(static_cast<int>(std::lround(grid[i] * 15)), 0, 15)];
    if (i % 3 == 2) text += i % (COLUMNS * 3) == COLUMNS * 3 - 1 ? '\n' : ' ';
  }
  return text;
}

}  // namespace

void ExpectPicture(const Engine::Bitmap& picture, const std::string& file) {
  ASSERT_GE(picture.Width(), COLUMNS);
  ASSERT_GE(picture.Height(), ROWS);
  std::filesystem::path stored = TestsFolder() / (file + ".txt");
  Grid grid = Measure(picture);
  std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
  std::filesystem::path seen =
      program.parent_path() / "pictures" / (std::filesystem::path(file).filename().string() + ".png");
  Engine::Files::CreateFolder(seen.parent_path());
  if (std::getenv("QUARVO_NEW_PICTURES")) {
    Engine::Files::WriteText(stored, ToText(grid));
    Engine::Files::Write(seen, picture.EncodePng());
    return;
  }
  std::istringstream text(Engine::Files::ReadText(stored).value_or(""));
  float worst = 0;
  int differing = 0;
  for (size_t i = 0; i < grid.size(); i += 3) {
    std::string cell = "";
    text >> cell;
    // A missing or short file gives empty cells, on which substr and stoi would throw; they count
    // as black.
    if (cell.size() != 3) cell = "000";
    float most = 0;
    for (int c = 0; c < 3; ++c)
      most =
          std::max(most, std::fabs(static_cast<float>(std::stoi(cell.substr(c, 1), nullptr, 16)) / 15 - grid[i + c]));
    worst = std::max(worst, most);
    // A cell counts once, by its worst channel.
    differing += most > TOLERANCE;
  }
  if (differing == 0) return;
  Engine::Files::Write(seen, picture.EncodePng());
  ADD_FAILURE() << differing << " of " << COLUMNS * ROWS << " cells differ from tests/" << file << ".txt, by up to "
                << worst << "; look at " << seen.string() << "\n"
                << "Where this is meant, run the program with QUARVO_NEW_PICTURES=1: it writes the file anew.";
}

}  // namespace Qel::Testing
