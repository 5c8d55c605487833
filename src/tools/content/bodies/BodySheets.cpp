/*
 * Draws contact sheets on which a person can judge the bodies by eye. BodySheet picks one of three
 * by name: all bodies in a grid, all outfits, or a single body with its views, clips and looks.
 * Each sheet is sized from the number of its entries, then filled field by field through DrawBody,
 * with scales in pixels per block chosen so that a body fits its field. The bodies themselves are
 * only read.
 */
#include "tools/content/bodies/BodySheets.h"

#include <algorithm>
#include <cmath>

#include "tools/content/Lettering.h"
#include "tools/content/Palette.h"
#include "tools/content/bodies/Bodies.h"
#include "tools/content/bodies/BodyView.h"

namespace Qel::Quarvo {
namespace {

using Engine::Rgba8;

constexpr Rgba8 GROUND{132, 160, 118, 255}, FIELD{154, 180, 138, 255}, INK{30, 36, 44, 255}, BLOCK{178, 178, 178, 255};

// Cuts the rectangle to the picture, so callers may pass one that reaches beyond its edges.
void Fill(Pixmap& to, int x, int y, int width, int height, Rgba8 color) {
  for (int j = std::max(y, 0); j < std::min(y + height, to.Height); ++j)
    for (int i = std::max(x, 0); i < std::min(x + width, to.Width); ++i) to.At(i, j) = color;
}

Engine::Vec3 SizeOf(const PaintedBody& body) {  // the size of a body at rest
  Engine::BonePlace places[Engine::MAX_BONES];
  body.Shape.Place({}, false, places);
  Engine::Bounds box;
  for (const auto& surface : body.Shape.Surfaces)
    for (const auto& vertex : surface.Vertices) {
      const Engine::Vec3 at = places[vertex.Bone] * vertex.Position;
      // Hidden pieces do not count, or an unworn one could shrink the drawing.
      if (body.Shape.Pieces[vertex.Piece].IsShown) box.Include({at, at});
    }
  return box.Size();
}

// One body in its field: three views, the young one, and the outlines from the front and the side.
void DrawEntry(const BodyEntry& body, Pixmap& sheet, int x, int y, int width, int height) {
  Fill(sheet, x, y, width, height, FIELD);
  const Engine::Vec3 size = SizeOf(body.Painted);
  // The lower limits keep the divisions below from a zero when a body is flat or shows nothing.
  const float high = std::max(size.y, 0.1f), wide = std::max(size.z + size.x, 0.1f);
  // The tightest limit wins. In a field of 400 by 150, a body 1.5 high with width and depth of 1.5
  // together gets 80 from its height, less than the 102 from its width and the cap of 96.
  const float scale = std::min({96.0f, float(height - 30) / high, float(width) / 2.6f / wide});
  const int ground = y + height - 14;
  Fill(sheet, x + width - 12 - int(scale), ground - int(scale), int(scale), int(scale),
       BLOCK);  // one block, to compare
  const int step = width * 10 / 46;
  DrawBody(body.Painted, {.Yaw = 0, .Pitch = 0, .Scale = scale}, sheet, x + step / 2 + 2, ground);
  DrawBody(body.Painted, {.Yaw = 90, .Pitch = 0, .Scale = scale}, sheet, x + step * 3 / 2, ground);
  DrawBody(body.Painted, {.Yaw = 35, .Pitch = 18, .Scale = scale}, sheet, x + step * 5 / 2 + 4, ground - 4);
  // A mesh that is held or thrown has no young form.
  if (body.Source.Option("mesh").empty())
    DrawBody(body.Painted, {.Yaw = 35, .Pitch = 18, .Scale = scale, .IsYoung = true}, sheet, x + step * 7 / 2,
             ground - 4);
  // The outlines are at most 24 pixels high and 64 wide.
  const float small = std::min(24 / high, 64 / std::max(size.x, size.z));
  DrawBody(body.Painted, {.Yaw = 0, .Scale = small, .IsOutline = true}, sheet, x + step * 3 + 8, y + 34);
  DrawBody(body.Painted, {.Yaw = 90, .Scale = small, .IsOutline = true}, sheet, x + step * 4 - 4, y + 34);
  Write(sheet, body.Source.Name + (body.IsPlain ? " (plain)" : ""), x + 3, y + height - 9, INK);
}

Pixmap Overview(const Bodies& bodies) {
  constexpr int COLUMNS = 4, WIDTH = 400, HEIGHT = 150, GAP = 4;
  // Rounded up: 9 bodies need 3 rows.
  const int count = int(bodies.All().size()), rows = (count + COLUMNS - 1) / COLUMNS;
  Pixmap sheet(COLUMNS * (WIDTH + GAP) + GAP, rows * (HEIGHT + GAP) + GAP, GROUND);
  for (int i = 0; i < count; ++i)
    DrawEntry(bodies.All()[size_t(i)], sheet, GAP + i % COLUMNS * (WIDTH + GAP), GAP + i / COLUMNS * (HEIGHT + GAP),
              WIDTH, HEIGHT);
  return sheet;
}

Pixmap OneBody(const BodyEntry& body) {
  constexpr int FRAMES = 8, FIELD_SIZE = 200;
  // A body without a graph gets no rows of clips, just its views and looks.
  const size_t clips = body.Graph ? body.Graph->Clips.size() : 0;
  const int looks = int(body.Painted.Looks.size()), lookRows = (looks + FRAMES - 1) / FRAMES;
  const Engine::Vec3 size = SizeOf(body.Painted);
  // Long bodies count with 0.8 of their length, since turned views need room sideways too. A
  // height of 2 gives 70 pixels for a block.
  const float high = std::max({size.y, size.z * 0.8f, size.x * 0.8f, 0.3f});
  const float scale = float(FIELD_SIZE - 60) / high;
  // One row of views, one for each clip, then the looks, eight to a row: 3 clips and 9 looks make
  // 6 rows.
  Pixmap sheet(FRAMES * FIELD_SIZE, int(clips + 1 + size_t(lookRows)) * FIELD_SIZE, GROUND);
  for (int view = 0; view < FRAMES; ++view) {
    constexpr float YAWS[] = {0, 30, 60, 90, 135, 180, 270, 35}, PITCHES[] = {0, 15, 15, 0, 15, 0, 0, 60};
    DrawBody(body.Painted, {.Yaw = YAWS[view], .Pitch = PITCHES[view], .Scale = scale}, sheet,
             view * FIELD_SIZE + FIELD_SIZE / 2, FIELD_SIZE - 25);
  }
  for (size_t row = 0; row < clips; ++row) {
    const auto& clip = body.Graph->Clips[row];
    const int y = int(row + 1) * FIELD_SIZE;
    Fill(sheet, 0, y + FIELD_SIZE - 24, sheet.Width, 1, FIELD);
    for (int frame = 0; frame < FRAMES; ++frame) {
      // The end of a loop equals its start, so its frames stop at 7/8; other clips run to 1, so
      // that the last frame shows the pose they end in.
      const float share = float(frame) / float(clip.IsLoop ? FRAMES : FRAMES - 1);
      DrawBody(body.Painted,
               {.Yaw = clip.Name == "Idle" ? 30.0f : 75.0f,
                .Pitch = 8,
                .Scale = scale,
                .Pose = PoseOf(clip, share, body.Painted.Shape)},
               sheet, frame * FIELD_SIZE + FIELD_SIZE / 2, y + FIELD_SIZE - 25);
    }
    Write(sheet, clip.Name, 4, y + 4, INK);
  }
  for (int i = 0; i < looks; ++i) {
    const int x = i % FRAMES * FIELD_SIZE, y = int(clips + 1 + size_t(i / FRAMES)) * FIELD_SIZE;
    const auto& [path, texture] = body.Painted.Looks[size_t(i)];
    BodyViewing how{.Yaw = 30, .Pitch = 12, .Scale = scale};
    // The painted look holds only path and texture, so the surfaces it goes on are found by their
    // size. Pieces on surfaces other than the first are named as shown, or a look for a hidden
    // piece could not be seen.
    for (size_t s = 0; s < body.Painted.Textures.size(); ++s)
      if (body.Painted.Textures[s].Width == texture.Width && body.Painted.Textures[s].Height == texture.Height) {
        how.Textures.emplace_back(int(s), &texture);
        for (const auto& piece : body.Painted.Shape.Pieces)
          if (s > 0 && piece.Surface == int(s)) how.Shown.push_back(piece.Name);
      }
    DrawBody(body.Painted, how, sheet, x + FIELD_SIZE / 2, y + FIELD_SIZE - 25);
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole path is written.
    Write(sheet, path.substr(path.rfind('/') + 1), x + 4, y + FIELD_SIZE - 12, INK);
  }
  return sheet;
}

// All outfits from both sides, and in one armour after another.
Pixmap Outfits(const Bodies& bodies, const Palette& colors) {
  constexpr int FIELDS = 8, WIDTH = 190, HEIGHT = 150;
  // The first entry stands for no armour. Looks that name a surface count as armours here, looks
  // with hair as outfits; the index is good for Source.Looks and Painted.Looks alike.
  std::vector<const Pixmap*> armours{nullptr};
  for (const BodyEntry& body : bodies.All())
    for (size_t i = 0; i < body.Source.Looks.size(); ++i)
      if (!body.Source.Looks[i].Surface.empty()) armours.push_back(&body.Painted.Looks[i].second);
  std::vector<std::pair<const BodyEntry*, size_t>> all;
  for (const BodyEntry& body : bodies.All())
    for (size_t i = 0; i < body.Source.Looks.size(); ++i)
      if (!body.Source.Looks[i].Hair.empty()) all.emplace_back(&body, i);
  // At least one row, so that the sheet has a height even without outfits.
  Pixmap sheet(FIELDS * WIDTH, std::max((int(all.size()) + FIELDS - 1) / FIELDS, 1) * HEIGHT, FIELD);
  for (size_t i = 0; i < all.size(); ++i) {
    const auto& [body, index] = all[i];
    const ModelLook& look = body->Source.Looks[index];
    const int x = int(i) % FIELDS * WIDTH, y = int(i) / FIELDS * HEIGHT + HEIGHT - 20;
    BodyViewing how{.Yaw = 20, .Pitch = 8, .Scale = 62, .Dyes = {{"Hair", colors.Color(look.Hair)}}};
    // Surface 0 is the body itself, and the outfit takes the place of its texture.
    how.Textures = {{0, &body->Painted.Looks[index].second}};
    DrawBody(body->Painted, how, sheet, x + 36, y);
    how.Yaw = 160;
    DrawBody(body->Painted, how, sheet, x + 92, y);
    how.Yaw = 20;
    // The third figure wears the pieces that have a surface of their own, except the shield. The
    // armours take turns: with 3 of them the list has 4 entries, so outfit 5 gets entry 1, while
    // outfits 0 and 4 show the pieces in their own textures.
    for (const auto& piece : body->Painted.Shape.Pieces)
      if (piece.Surface > 0 && piece.Name != "Shield") {
        how.Shown.push_back(piece.Name);
        if (const Pixmap* armour = armours[i % armours.size()]) how.Textures.emplace_back(piece.Surface, armour);
      }
    DrawBody(body->Painted, how, sheet, x + 150, y);
    Write(sheet, look.Path.substr(look.Path.rfind('/') + 1), x + 20, y + 10, INK);
  }
  return sheet;
}

}  // namespace

// The two group names are tried before the names of bodies. An unknown name gives an empty result
// and no error.
std::optional<Pixmap> BodySheet(const Bodies& bodies, const Palette& colors, std::string_view group) {
  if (group == "bodies") return Overview(bodies);
  if (group == "skins") return Outfits(bodies, colors);
  if (const BodyEntry* body = bodies.Find(group)) return OneBody(*body);
  return {};
}

}  // namespace Qel::Quarvo
