#include "tools/content/Recipes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>
#include <string>

#include "engine/base/Numbers.h"
#include "engine/base/Random.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"

namespace Qel::Quarvo {
namespace {

using Engine::Random;
using Engine::Rgba8;

std::vector<std::string_view> Split(std::string_view text, char sign) {
  std::vector<std::string_view> parts;
  for (;;) {
    const size_t at = text.find(sign);
    parts.push_back(text.substr(0, at));
    if (at == text.npos) return parts;
    text.remove_prefix(at + 1);
  }
}

uint64_t HashOf(std::string_view text) {
  uint64_t hash = 0xcbf29ce484222325u;
  for (char letter : text) hash = (hash ^ uint8_t(letter)) * 0x100000001b3u;
  return hash;
}

// One step of a recipe: the picture that it works on, and the words behind its name.
class Step {
 public:
  Pixmap& Canvas;
  PictureBook& Book;
  Random Chance;

  Step(Pixmap& canvas, PictureBook& book, std::string_view picture, std::span<const std::string_view> words)
      : Canvas(canvas), Book(book) {
    for (std::string_view word : words) {
      const size_t sign = word.find('=');
      if (sign == word.npos)
        _plain.push_back(word);
      else
        _named[word.substr(0, sign)] = word.substr(sign + 1);
    }
    Chance = Random(_named.contains("seed") ? uint64_t(Number("seed", 0)) : HashOf(picture));
    _isWide = picture.starts_with(PictureBook::WIDE);
  }

  const Palette& Colors() const { return Book.Colors(); }
  size_t Count() const { return _plain.size(); }
  std::string_view Word(size_t i) const {
    if (i >= _plain.size()) throw std::runtime_error("Too few words in a step");
    return _plain[i];
  }
  int Int(size_t i) const { return ReadNumber(Word(i)); }
  std::string_view Named(std::string_view name, std::string_view otherwise = {}) const {
    auto value = _named.find(name);
    return value == _named.end() ? otherwise : value->second;
  }
  int Number(std::string_view name, int otherwise) const {
    auto value = _named.find(name);
    return value == _named.end() ? otherwise : ReadNumber(value->second);
  }
  bool IsWide() const { return _isWide; }
  int Amount() const {  // n: how many things on one tile
    return Number("n", 8) * (_isWide ? PictureBook::WIDE_TILES * PictureBook::WIDE_TILES : 1);
  }
  std::vector<int> Numbers(std::string_view name, std::string_view otherwise) const {
    std::vector<int> numbers;
    for (std::string_view part : Split(Named(name, otherwise), ',')) numbers.push_back(ReadNumber(part));
    return numbers;
  }

  // "stone 1..3": some shades of a ramp, from dark to light.
  std::vector<Rgba8> Shades(size_t i, std::string_view otherwise) const {
    const std::string_view range = i + 1 < Count() ? Word(i + 1) : otherwise;
    const Palette::Ramp ramp = Colors().Find(Word(i));
    if (range.size() != 4 || range.substr(1, 2) != "..") throw std::runtime_error("No shades: " + std::string(range));
    const int first = range[0] - '0', last = range[3] - '0';
    if (first < 0 || last > 4 || first > last) throw std::runtime_error("No shades: " + std::string(range));
    return {ramp.begin() + first, ramp.begin() + last + 1};
  }
  template <class T>
  const T& Any(const std::vector<T>& choices) {
    return choices[size_t(Chance.Next(int(choices.size())))];
  }

 private:
  std::vector<std::string_view> _plain;
  std::map<std::string_view, std::string_view> _named;
  bool _isWide;
};

template <class F>
void ForEach(const Pixmap& picture, F pixel) {
  for (int y = 0; y < picture.Height; ++y)
    for (int x = 0; x < picture.Width; ++x) pixel(x, y);
}

// --- Surfaces

// Soft noise between 0 and 1 on a lattice whose edges meet.
std::vector<float> Noise(int width, int height, int cellWidth, int cellHeight, Random& chance) {
  const int columns = std::max(width / cellWidth, 1), rows = std::max(height / cellHeight, 1);
  std::vector<float> lattice(size_t(columns * rows)), noise;
  for (float& value : lattice) value = chance.NextFloat();
  auto soft = [](float t) { return t * t * (3 - 2 * t); };
  auto at = [&](int x, int y) { return lattice[size_t(y % rows * columns + x % columns)]; };
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const int i = x / cellWidth, j = y / cellHeight;
      const float u = soft(float(x % cellWidth) / float(cellWidth)),
                  v = soft(float(y % cellHeight) / float(cellHeight));
      noise.push_back((at(i, j) * (1 - u) + at(i + 1, j) * u) * (1 - v) +
                      (at(i, j + 1) * (1 - u) + at(i + 1, j + 1) * u) * v);
    }
  return noise;
}

// Takes the mean of what lies around each place, about half a tile, from it: no part is lighter than the others. On a
// wide picture such a part would stand out, and one sees it again every four blocks.
void Level(std::vector<float>& noise, int width, int height) {
  constexpr int REACH = 4, SIDE = 2 * REACH + 1;
  const std::vector<float> old = noise;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      float sum = 0;
      for (int i = 0; i < SIDE * SIDE; ++i) {
        const int column = (x + i % SIDE - REACH + width) % width, row = (y + i / SIDE - REACH + height) % height;
        sum += old[size_t(row * width + column)];
      }
      noise[size_t(y * width + x)] -= sum / (SIDE * SIDE);
    }
}

// grain RAMP 1..3: noise in shares of shades. cells: sizes of its spots in pixels, mix: their weights, wide, high: how
// often as wide and high.
void Grain(Step& step) {
  const std::vector<Rgba8> shades = step.Shades(0, "1..3");
  const std::vector<int> cells = step.Numbers("cells", "4,2,1"), mix = step.Numbers("mix", "15,45,40");
  std::vector<int> shares = step.Numbers("share", shades.size() == 3 ? "16,68,16" : "1");
  shares.resize(shades.size(), shares.back());
  Pixmap& canvas = step.Canvas;
  std::vector<float> noise(canvas.Pixels.size());
  for (size_t i = 0; i < std::min(cells.size(), mix.size()); ++i) {
    const std::vector<float> part = Noise(canvas.Width, canvas.Height, cells[i] * step.Number("wide", 1),
                                          cells[i] * step.Number("high", 1), step.Chance);
    for (size_t p = 0; p < noise.size(); ++p) noise[p] += part[p] * float(mix[i]);
  }
  if (step.IsWide()) Level(noise, canvas.Width, canvas.Height);
  std::vector<float> sorted = noise;
  std::ranges::sort(sorted);
  int all = 0, sum = 0;
  for (int share : shares) all += share;
  std::vector<float> limits;  // the least noise of each shade but the darkest
  for (size_t i = 0; i + 1 < shades.size(); ++i) {
    sum += shares[i];
    limits.push_back(sorted[std::min(sorted.size() * size_t(sum) / size_t(all), sorted.size() - 1)]);
  }
  for (size_t p = 0; p < noise.size(); ++p)
    canvas.Pixels[p] = shades[size_t(std::ranges::count_if(limits, [&](float limit) { return noise[p] >= limit; }))];
}

// flames RAMP N: the N-th of nine frames, which follow each other without an end. One wave of heat climbs through the
// tongues in a cycle: nine frames last 0.45 s, and a place that flared up twice in them would flash more than three
// times a second, which some people cannot bear.
void Flames(Step& step) {
  constexpr float FRAMES = 9, TURN = 6.2831853f, WAVE = 18;  // rows of a wave: more than a tile has
  constexpr struct {
    float Column, Height, Lag;  // lag: how far it is ahead of the others, in cycles
  } TONGUES[] = {{2, 0.95f, 0}, {7, 0.75f, 0.33f}, {12, 0.85f, 0.67f}};
  const Palette::Ramp ramp = step.Colors().Find(step.Word(0));
  Pixmap& canvas = step.Canvas;
  const float width = float(canvas.Width), frame = float(step.Int(1));
  const std::vector<float> uneven = Noise(canvas.Width, canvas.Height, 4, 4, step.Chance);
  ForEach(canvas, [&](int x, int y) {
    const float up = float(canvas.Height - 1 - y), height = up / float(canvas.Height);
    float heat = 0;
    for (const auto& tongue : TONGUES) {
      const float lean = std::sin(TURN * (up / 12 + tongue.Lag)) * up / 8;
      const float aside = std::abs(std::remainder(float(x) - tongue.Column - lean, width));
      const float wave = std::cos(TURN * (up / WAVE - frame / FRAMES + tongue.Lag));
      heat = std::max(heat, tongue.Height - aside * 0.12f * (0.5f + height) + wave * 0.12f);
    }
    heat += 0.18f + uneven[size_t(y * canvas.Width + x)] * 0.3f - height * 1.05f;
    const int shade = heat < 0.46f ? -1 : heat < 0.56f ? 1 : heat < 0.72f ? 2 : heat < 0.92f ? 3 : 4;
    canvas.At(x, y) = shade < 0 ? Pixmap::CLEAR : ramp[size_t(shade)];
  });
}

// cracks N COLOUR: the N-th of nine steps from a first fissure to a face that falls apart. With the same seed each step
// holds the one before.
void Cracks(Step& step) {
  constexpr int STEPS = 9, ARMS = 9, REACH = 15;
  constexpr int WAYS[8][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  const Rgba8 color = step.Colors().Color(step.Word(1));
  Pixmap& canvas = step.Canvas;
  for (int arm = 0; arm < ARMS; ++arm) {
    int x = canvas.Width / 2, y = canvas.Height / 2, way = arm * 8 / ARMS + step.Chance.Next(2);
    for (int length = 0; length < REACH; ++length) {
      // Later arms begin when the first have run through half the face.
      if (length * STEPS < (step.Int(0) + 1) * (REACH + 4) - arm * 9 && canvas.IsInside(x, y)) canvas.At(x, y) = color;
      const int turn = way + step.Chance.Next(-1, 2);
      x += WAYS[turn & 7][0], y += WAYS[turn & 7][1];
      if (length % 5 == 4) way += step.Chance.Next(-1, 2);
    }
  }
}

int Distance(int a, int b, int size) { return std::min(std::abs(a - b), size - std::abs(a - b)); }

// Picks places that keep apart, each the best of some tries.
std::vector<std::pair<int, int>> Spread(const Pixmap& canvas, int count, Random& chance) {
  std::vector<std::pair<int, int>> places;
  for (int i = 0; i < count; ++i) {
    std::pair<int, int> best;
    int gap = -1;
    for (int tries = 0; tries < 12; ++tries) {
      const int row = chance.Next(canvas.Height);  // thrown first: compilers differ in the order of a call's arguments
      const std::pair<int, int> place(chance.Next(canvas.Width), row);
      int nearest = 1 << 20;
      for (auto [x, y] : places) {
        const int dx = Distance(x, place.first, canvas.Width), dy = Distance(y, place.second, canvas.Height);
        nearest = std::min(nearest, dx * dx + dy * dy);
      }
      if (nearest > gap) best = place, gap = nearest;
    }
    places.push_back(best);
  }
  return places;
}

// cells RAMP n=8: stones with dark joints, lit from the top left. gap: colour of the joints.
void Cells(Step& step) {
  Pixmap& canvas = step.Canvas;
  const std::vector<Rgba8> shades = step.Shades(0, "0..4");
  const auto stones = Spread(canvas, step.Amount(), step.Chance);
  const Rgba8 gap = step.Named("gap").empty() ? shades[0] : step.Colors().Color(step.Named("gap"));
  std::vector<int> base;
  for (size_t i = 0; i < stones.size(); ++i) {
    // On a wide picture chance would put some light ones together. The first third of the places keep apart.
    const bool isFirst = 3 * i < stones.size();
    base.push_back(step.IsWide() ? 2 + isFirst : step.Any(std::vector{2, 2, 3}));
  }
  auto stoneAt = [&](int x, int y) {
    x = (x + canvas.Width) % canvas.Width, y = (y + canvas.Height) % canvas.Height;
    int nearest = 0, least = 1 << 20;
    for (int i = 0; i < int(stones.size()); ++i) {
      const int dx = Distance(x, stones[size_t(i)].first, canvas.Width);
      const int dy = Distance(y, stones[size_t(i)].second, canvas.Height);
      if (dx * dx + dy * dy < least) least = dx * dx + dy * dy, nearest = i;
    }
    return nearest;
  };
  ForEach(canvas, [&](int x, int y) {
    const int stone = stoneAt(x, y);
    const size_t shade = size_t(base[size_t(stone)]);
    const bool isDark = stoneAt(x + 1, y) != stone || stoneAt(x, y + 1) != stone;
    const bool isLight = stoneAt(x - 1, y) != stone || stoneAt(x, y - 1) != stone;
    canvas.At(x, y) = isDark ? gap : shades[std::min(shade + (isLight ? 1 : 0), shades.size() - 1)];
  });
}

// bricks RAMP 8x4: mortar: colour of the joints.
void Bricks(Step& step) {
  Pixmap& canvas = step.Canvas;
  const Palette::Ramp ramp = step.Colors().Find(step.Word(0));
  const std::vector<std::string_view> size = Split(step.Count() > 1 ? step.Word(1) : "8x4", 'x');
  const int width = ReadNumber(size.at(0)), height = ReadNumber(size.at(1));
  const Rgba8 mortar = step.Named("mortar").empty() ? ramp[0] : step.Colors().Color(step.Named("mortar"));
  std::map<std::pair<int, int>, int> base;
  ForEach(canvas, [&](int x, int y) {
    const int row = y / height, at = (x + (row % 2 ? width / 2 : 0)) % canvas.Width;
    auto [brick, isNew] = base.try_emplace({row, at / width}, 2);
    if (isNew) brick->second = step.Any(std::vector{2, 2, 3});
    const int u = at % width, v = y % height;
    int shade = brick->second;
    if (v == 0 && u < width - 2)
      ++shade;
    else if ((u == width - 2 || v == height - 2) && height > 3)
      --shade;
    canvas.At(x, y) = v == height - 1 || u == width - 1 ? mortar : ramp[size_t(std::clamp(shade, 0, 4))];
  });
}

// planks RAMP: four boards, each with a joint and some streaks.
void Planks(Step& step) {
  constexpr int JOINTS[] = {3, 11, 6, 14};
  Pixmap& canvas = step.Canvas;
  const Palette::Ramp ramp = step.Colors().Find(step.Word(0));
  for (int board = 0; board * 4 < canvas.Height; ++board) {
    const int joint = JOINTS[board % 4];
    struct Streak {
      int Start, Length, Row;
    } streaks[2];
    for (Streak& streak : streaks)
      streak = {step.Chance.Next(canvas.Width), step.Chance.Next(3, 8), step.Chance.Next(1, 3)};
    for (int v = 0; v < std::min(4, canvas.Height - board * 4); ++v)
      for (int x = 0; x < canvas.Width; ++x) {
        const bool isStreak = std::ranges::any_of(streaks, [&](const Streak& streak) {
          return v == streak.Row && (x - streak.Start + canvas.Width) % canvas.Width < streak.Length;
        });
        int shade = v == 0 ? 4 : isStreak ? 2 : 3;
        if (v == 3 || x == joint) shade = 1;
        canvas.At(x, board * 4 + v) = ramp[size_t(shade)];
      }
  }
}

// bark RAMP 0..3: ridges that run up the trunk.
void Bark(Step& step) {
  Pixmap& canvas = step.Canvas;
  const std::vector<Rgba8> shades = step.Shades(0, "0..3");
  constexpr int RIDGES[] = {2, 1, 0, 2, 3, 1, 2, 0, 1, 3, 2, 1, 0, 2, 1, 3};
  for (int x = 0; x < canvas.Width; ++x) {
    const int start = step.Chance.Next(canvas.Height), length = step.Chance.Next(5, 11), base = RIDGES[x % 16];
    for (int y = 0; y < canvas.Height; ++y) {
      const bool isChanged = (y - start + canvas.Height) % canvas.Height < length;
      canvas.At(x, y) =
          shades[size_t(std::clamp(base + (isChanged ? (base < 2 ? 1 : -1) : 0), 0, int(shades.size()) - 1))];
    }
  }
}

// rings RAMP BARK: the end of a trunk.
void Rings(Step& step) {
  Pixmap& canvas = step.Canvas;
  const Palette::Ramp wood = step.Colors().Find(step.Word(0)), bark = step.Colors().Find(step.Word(1));
  const int size = canvas.Width;
  ForEach(canvas, [&](int x, int y) {
    const int dx = std::abs(2 * x + 1 - size) / 2, dy = std::abs(2 * y + 1 - size) / 2, ring = std::max(dx, dy);
    const bool isCorner =
        std::min(dx, dy) >= size / 2 - 2 || (ring == size / 2 - 2 && std::min(dx, dy) >= size / 2 - 3);
    int shade = ring % 2 ? 3 : 2;
    if (shade == 3 && x < size / 2 && y < size / 2) shade = 4;
    canvas.At(x, y) = ring == size / 2 - 1 || isCorner ? bark[(x + y) % 3 ? 2 : 1] : wood[size_t(shade)];
  });
}

// metal RAMP: a bevelled plate with a shine across.
void Metal(Step& step) {
  Pixmap& canvas = step.Canvas;
  const Palette::Ramp ramp = step.Colors().Find(step.Word(0));
  const int right = canvas.Width - 1, bottom = canvas.Height - 1;
  ForEach(canvas, [&](int x, int y) {
    const bool isShine = (x + y) % 9 < 2;
    const size_t shade = x == 0 || y == 0                    ? 4
                         : x == right || y == bottom         ? 1
                         : x == right - 1 || y == bottom - 1 ? 2
                                                             : (isShine ? 4 : 3);
    canvas.At(x, y) = ramp[shade];
  });
}

// coat acacia.3: carved and painted, calm in the middle: a light upper edge, and a darker lower one that is a little
// uneven. deep: rows of the lower edge; 0: none. even: without the light edge.
void Coat(Step& step) {
  Pixmap& canvas = step.Canvas;
  const Rgba8 color = step.Colors().Color(step.Word(0));
  const Rgba8 light = step.Colors().Lighter(color, 1), dark = step.Colors().Lighter(color, -1);
  const int deep = step.Number("deep", canvas.Height > 7 ? 2 : canvas.Height > 3 ? 1 : 0);
  const bool isEven = std::string_view(step.Named("even")) == "1" || canvas.Height < 4;
  for (int x = 0; x < canvas.Width; ++x) {
    const int edge = deep > 1 ? deep - (step.Chance.Next(3) == 0 ? 1 : 0) : deep;
    for (int y = 0; y < canvas.Height; ++y)
      canvas.At(x, y) = y >= canvas.Height - edge ? dark : y == 0 && !isEven ? light : color;
  }
}

// --- Shapes on a surface

void Fill(Step& step) {  // fill COLOUR
  std::ranges::fill(step.Canvas.Pixels, step.Colors().Color(step.Word(0)));
}

void Blank(Step& step) {  // blank 32x32
  const std::vector<std::string_view> size = Split(step.Word(0), 'x');
  step.Canvas = Pixmap(ReadNumber(size.at(0)), ReadNumber(size.at(1)));
}

void Paste(Step& step) {  // paste PICTURE [X Y]
  const bool isMoved = step.Count() > 1;
  step.Canvas.Paste(step.Book.Find(step.Word(0)), isMoved ? step.Int(1) : 0, isMoved ? step.Int(2) : 0);
}

void Under(Step& step) {  // under PICTURE: what lies behind the clear pixels
  Pixmap below = step.Book.Find(step.Word(0));
  below.Paste(step.Canvas, 0, 0);
  step.Canvas = std::move(below);
}

// scatter PICTURES n=8: some of them, here and there, and half of them mirrored.
void Scatter(Step& step) {
  for (auto [x, y] : Spread(step.Canvas, step.Amount(), step.Chance)) {
    Pixmap stamp = step.Book.Find(step.Word(size_t(step.Chance.Next(int(step.Count())))));
    if (step.Chance.Next(2) && step.Number("turn", 1))
      for (int row = 0; row < stamp.Height; ++row)
        std::reverse(stamp.Pixels.begin() + row * stamp.Width, stamp.Pixels.begin() + (row + 1) * stamp.Width);
    step.Canvas.Paste(stamp, x, y);
  }
}

// ore RAMP [SPOTS]: lumps in the stone, each with a light and a shadow.
void Ore(Step& step) {
  const Palette::Ramp ramp = step.Colors().Find(step.Word(0));
  const Pixmap& spots = step.Book.Find(step.Count() > 1 ? step.Word(1) : "ore_spots");
  Pixmap& canvas = step.Canvas;
  auto isOre = [&](int x, int y) { return spots.At(x, y).A > 0; };
  ForEach(canvas, [&](int x, int y) {
    if (!isOre(x, y)) {
      if (isOre(x, y - 1) || (isOre(x - 1, y) && isOre(x - 1, y - 1)))
        canvas.At(x, y) = step.Colors().Lighter(canvas.At(x, y), -1);
      return;
    }
    const bool isLight = !isOre(x, y - 1) || !isOre(x - 1, y), isDark = !isOre(x, y + 1) || !isOre(x + 1, y);
    canvas.At(x, y) = ramp[isLight && !isDark ? 4 : isDark && !isLight ? 1 : isLight ? 3 : 2];
  });
}

// fringe TOP [2..5]: what grows on top hangs over the upper edge.
void Fringe(Step& step) {
  const Pixmap& top = step.Book.Find(step.Word(0));
  const std::string_view depth = step.Count() > 1 ? step.Word(1) : "2..5";
  const std::vector<std::string_view> ends = Split(depth, '.');  // what is between two dots is empty
  const int least = ReadNumber(ends.front()), most = ReadNumber(ends.back());
  Pixmap& canvas = step.Canvas;
  std::vector<int> lengths;
  const int middle = (least + most + 1) / 2;
  int length = middle;
  for (int x = 0; x < canvas.Width; ++x) {
    length = std::clamp(length + step.Chance.Next(-1, 2), least, most);
    if (x > canvas.Width - 3) length = std::clamp(length, middle - 1, middle + 1);  // fits the tile's left edge
    lengths.push_back(length);
  }
  for (int x = 0; x < canvas.Width; ++x) {
    const int end = lengths[size_t(x)];
    for (int y = 0; y < end; ++y) canvas.At(x, y) = top.At(x, y);
    if (end > 1) canvas.At(x, end - 1) = step.Colors().Lighter(canvas.At(x, end - 1), -1);
    canvas.At(x, end) = step.Colors().Lighter(canvas.At(x, end), -1);
  }
}

void Tile(Step& step) {  // tile PICTURE: again and again over all
  const Pixmap& picture = step.Book.Find(step.Word(0));
  ForEach(step.Canvas, [&](int x, int y) { step.Canvas.At(x, y) = picture.At(x, y); });
}

// relief N: N shades lighter where the shape ends above or on the left, darker where it ends below or on the right.
void Relief(Step& step) {
  const Pixmap old = step.Canvas;
  ForEach(old, [&](int x, int y) {
    if (!old.IsSeen(x, y)) return;
    const bool isLight = !old.IsSeen(x, y - 1) || !old.IsSeen(x - 1, y);
    const bool isDark = !old.IsSeen(x, y + 1) || !old.IsSeen(x + 1, y);
    if (isLight != isDark)
      step.Canvas.At(x, y) = step.Colors().Lighter(old.At(x, y), isLight ? step.Int(0) : -step.Int(0));
  });
}

void Extrude(Step& step) {  // extrude N SHADES: as thick as N pixels, seen from above
  for (int i = 0; i < step.Int(0); ++i) {
    const Pixmap old = step.Canvas;
    ForEach(old, [&](int x, int y) {
      if (!old.IsSeen(x, y) && old.IsSeen(x, y - 1))
        step.Canvas.At(x, y) = i == 0 ? step.Colors().Lighter(old.At(x, y - 1), step.Int(1)) : old.At(x, y - 1);
    });
  }
}

// --- Landscapes

void Bands(Step& step) {  // bands RAMP 1..4: the first shade above, the last below, mixed where they meet
  const std::vector<Rgba8> shades = step.Shades(0, "1..4");
  Pixmap& canvas = step.Canvas;
  const int steps = 2 * int(shades.size()) - 1;
  ForEach(canvas, [&](int x, int y) {
    const int band = std::min(y * steps / canvas.Height, steps - 1);
    canvas.At(x, y) = shades[size_t(band / 2 + (band % 2 ? (x + y) % 2 : 0))];
  });
}

// hills COLOUR Y HEIGHT [WIDTH]: land up to HEIGHT pixels above Y, with a lighter crest; WIDTH of a hill.
void Hills(Step& step) {
  Pixmap& canvas = step.Canvas;
  const Rgba8 color = step.Colors().Color(step.Word(0));
  const std::vector<float> line = Noise(canvas.Width, 1, step.Count() > 3 ? step.Int(3) : 16, 1, step.Chance);
  for (int x = 0; x < canvas.Width; ++x) {
    const int top = std::max(step.Int(1) - int(line[size_t(x)] * float(step.Int(2))), 0);
    for (int y = top; y < canvas.Height; ++y) canvas.At(x, y) = y == top ? step.Colors().Lighter(color, 1) : color;
  }
}

void Disc(Step& step) {  // disc X Y RADIUS COLOUR
  const Rgba8 color = step.Colors().Color(step.Word(3));
  const int radius = step.Int(2);
  ForEach(step.Canvas, [&](int x, int y) {
    const int dx = x - step.Int(0), dy = y - step.Int(1);
    if (dx * dx + dy * dy <= radius * radius + radius / 2) step.Canvas.At(x, y) = color;
  });
}

void Frame(Step& step) {  // frame RAMP: two pixels of moulding
  const Palette::Ramp ramp = step.Colors().Find(step.Word(0));
  Pixmap& canvas = step.Canvas;
  ForEach(canvas, [&](int x, int y) {
    const int right = canvas.Width - 1 - x, bottom = canvas.Height - 1 - y, edge = std::min({x, y, right, bottom});
    if (edge > 1) return;
    const bool isLight = std::min(x, y) < std::min(right, bottom);
    canvas.At(x, y) = ramp[edge == 0 ? (isLight ? 3 : 1) : (isLight ? 1 : 3)];
  });
}

void Rectangle(Step& step) {  // rect X Y WIDTH HEIGHT COLOUR
  const Rgba8 color = step.Word(4) == "clear" ? Pixmap::CLEAR : step.Colors().Color(step.Word(4));
  for (int y = 0; y < step.Int(3); ++y)
    for (int x = 0; x < step.Int(2); ++x) step.Canvas.At(step.Int(0) + x, step.Int(1) + y) = color;
}

// rim N [X Y WIDTH HEIGHT]: N shades lighter on the upper and left edge, darker on the others.
void Rim(Step& step) {
  Pixmap& canvas = step.Canvas;
  const bool isPart = step.Count() > 1;
  const int left = isPart ? step.Int(1) : 0, top = isPart ? step.Int(2) : 0;
  const int right = left + (isPart ? step.Int(3) : canvas.Width) - 1;
  const int bottom = top + (isPart ? step.Int(4) : canvas.Height) - 1;
  for (int y = top; y <= bottom; ++y)
    for (int x = left; x <= right; ++x) {
      const bool isDark = x == right || y == bottom, isLight = x == left || y == top;
      if (isDark != isLight)
        canvas.At(x, y) = step.Colors().Lighter(canvas.At(x, y), isLight ? step.Int(0) : -step.Int(0));
    }
}

// --- Changes

void Swap(Step& step) {  // swap oak->iron stone.2->gold.1: all at once
  std::vector<std::pair<Rgba8, Rgba8>> pairs;
  for (size_t i = 0; i < step.Count(); ++i) {
    const std::string_view word = step.Word(i);
    const size_t sign = word.find("->");
    if (sign == word.npos) throw std::runtime_error("No exchange: " + std::string(word));
    const std::string_view from = word.substr(0, sign), to = word.substr(sign + 2);
    if (from.find('.') != from.npos)
      pairs.emplace_back(step.Colors().Color(from), step.Colors().Color(to));
    else
      for (size_t shade = 0; shade < 5; ++shade)
        pairs.emplace_back(step.Colors().Find(from)[shade], step.Colors().Find(to)[shade]);
  }
  for (Rgba8& pixel : step.Canvas.Pixels)
    for (auto [old, next] : pairs)
      if (pixel.R == old.R && pixel.G == old.G && pixel.B == old.B) {
        pixel = {next.R, next.G, next.B, pixel.A};
        break;
      }
}

void Shade(Step& step) {  // shade -1: everything one shade darker
  for (Rgba8& pixel : step.Canvas.Pixels) pixel = step.Colors().Lighter(pixel, step.Int(0));
}

void Alpha(Step& step) {  // alpha 128 [COLOUR]: of all, or of that colour alone
  const Rgba8 color = step.Count() > 1 ? step.Colors().Color(step.Word(1)) : Pixmap::CLEAR;
  for (Rgba8& pixel : step.Canvas.Pixels)
    if (pixel.A > 0 && (color.A == 0 || (pixel.R == color.R && pixel.G == color.G && pixel.B == color.B)))
      pixel.A = uint8_t(step.Int(0));
}

void Mirror(Step& step) {  // left and right
  const Pixmap old = step.Canvas;
  ForEach(old, [&](int x, int y) { step.Canvas.At(x, y) = old.At(old.Width - 1 - x, y); });
}

void Flip(Step& step) {  // up and down
  const Pixmap old = step.Canvas;
  ForEach(old, [&](int x, int y) { step.Canvas.At(x, y) = old.At(x, old.Height - 1 - y); });
}

void Turn(Step& step) {  // turn N: quarters to the right
  for (int i = 0; i < step.Int(0); ++i) {
    const Pixmap old = step.Canvas;
    step.Canvas = Pixmap(old.Height, old.Width);
    ForEach(step.Canvas, [&](int x, int y) { step.Canvas.At(x, y) = old.At(y, old.Height - 1 - x); });
  }
}

void Shift(Step& step) {  // shift X Y: what leaves comes back on the other side
  const Pixmap old = step.Canvas;
  ForEach(old, [&](int x, int y) { step.Canvas.At(x + step.Int(0), y + step.Int(1)) = old.At(x, y); });
}

void Cut(Step& step) {  // cut X Y WIDTH HEIGHT
  step.Canvas = step.Canvas.Cut(step.Int(0), step.Int(1), step.Int(2), step.Int(3));
}

void Enlarge(Step& step) {  // enlarge N: each pixel becomes N x N
  step.Canvas = step.Canvas.Enlarged(step.Int(0));
}

void Keep(Step& step) {  // keep PICTURE: only where that one is not clear
  const Pixmap& mask = step.Book.Find(step.Word(0));
  ForEach(step.Canvas, [&](int x, int y) {
    if (mask.At(x, y).A == 0) step.Canvas.At(x, y) = Pixmap::CLEAR;
  });
}

// hollow COLOUR: clear pixels take its colour and stay clear. From afar leaves are drawn without holes.
void Hollow(Step& step) {
  Rgba8 color = step.Colors().Color(step.Word(0));
  color.A = 0;
  for (Rgba8& pixel : step.Canvas.Pixels)
    if (pixel.A == 0) pixel = color;
}

void Clear(Step& step) {  // clear COLOUR: what has it becomes clear
  const Rgba8 color = step.Colors().Color(step.Word(0));
  for (Rgba8& pixel : step.Canvas.Pixels)
    if (pixel == color) pixel = Pixmap::CLEAR;
}

// outline [COLOUR]: around what is there; without a colour each part gets the darkest shade of its own.
void Outline(Step& step) {
  constexpr int SIDES[4][2] = {{0, -1}, {-1, 0}, {1, 0}, {0, 1}};
  const Pixmap old = step.Canvas;
  ForEach(old, [&](int x, int y) {
    if (old.IsSeen(x, y)) return;
    for (auto [dx, dy] : SIDES) {
      if (!old.IsSeen(x + dx, y + dy)) continue;
      Rgba8 color =
          step.Count() > 0 ? step.Colors().Color(step.Word(0)) : step.Colors().Lighter(old.At(x + dx, y + dy), -4);
      color.A = 255;
      step.Canvas.At(x, y) = color;
      return;
    }
  });
}

constexpr std::pair<std::string_view, void (*)(Step&)> RECIPES[] = {
    {"alpha", Alpha},     {"bands", Bands},     {"bark", Bark},       {"blank", Blank},    {"bricks", Bricks},
    {"cells", Cells},     {"clear", Clear},     {"coat", Coat},       {"cracks", Cracks},  {"cut", Cut},
    {"disc", Disc},       {"enlarge", Enlarge}, {"extrude", Extrude}, {"fill", Fill},      {"flames", Flames},
    {"flip", Flip},       {"fringe", Fringe},   {"frame", Frame},     {"grain", Grain},    {"hills", Hills},
    {"hollow", Hollow},   {"keep", Keep},       {"metal", Metal},     {"mirror", Mirror},  {"ore", Ore},
    {"outline", Outline}, {"paste", Paste},     {"planks", Planks},   {"rect", Rectangle}, {"relief", Relief},
    {"rim", Rim},         {"rings", Rings},     {"scatter", Scatter}, {"shade", Shade},    {"shift", Shift},
    {"swap", Swap},       {"tile", Tile},       {"turn", Turn},       {"under", Under},
};

}  // namespace

Pixmap Paint(PictureBook& book, std::string_view name, std::string_view recipe, Pixmap canvas) {
  bool isFirst = true;
  for (std::string_view part : Split(recipe, '|')) {
    const std::vector<std::string_view> words = Engine::Words(part);
    if (words.empty()) throw std::runtime_error("An empty step");
    auto known = std::ranges::find(RECIPES, words[0], [](const auto& entry) { return entry.first; });
    if (known != std::end(RECIPES)) {
      Step step(canvas, book, name, std::span(words).subspan(1));
      known->second(step);
    } else if (isFirst && words.size() == 1) {
      const bool isWide = name.starts_with(PictureBook::WIDE);
      canvas = book.Find(isWide ? std::string(PictureBook::WIDE) + std::string(words[0]) : words[0]);
    } else {
      throw std::runtime_error("No recipe " + std::string(words[0]));
    }
    isFirst = false;
  }
  return canvas;
}

}  // namespace Qel::Quarvo
