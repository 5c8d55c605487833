/*
 * Paints still pictures from small scripts: a script is read line by line into pages, and a page
 * holds a view of the land plus the guests that stand in it. WriteComics reads both scripts
 * completely before it paints, so a mistake in a line stops the run before the first page is
 * painted. A page then takes two steps, first the land, then its guests over it in the order of
 * their lines. The text of a page is kept as well, since it goes into the hash of its sources.
 */
#include "tools/content/Comics.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/platform/Files.h"
#include "kitlo/enums/ItemId.h"
#include "tools/content/AssetFolder.h"
#include "tools/content/LandPainter.h"
#include "tools/content/Lines.h"
#include "tools/content/Palette.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"
#include "tools/content/bodies/Bodies.h"
#include "tools/content/bodies/BodyView.h"

namespace Qel::Quarvo {

namespace {

using Engine::Rgba8;
using Engine::Vec3;

constexpr Rgba8 EYES{236, 240, 190, 255};

struct Story {  // a file, and where and how large its pages are painted
  const char *File, *Folder;
  int Width, Height;
};
constexpr Story STORIES[] = {{"comics.txt", "Art/Comics/", 1440, 810}, {"cards.txt", "Art/Menu/", 640, 480}};

float Fraction(std::string_view word) {
  const auto number = Engine::ReadNumber<float>(word);
  if (!number) throw std::runtime_error(std::string(word) + " is no number");
  return *number;
}

struct Guest {       // a body that stands in a picture
  std::string Name;  // of a body; empty: a pair of eyes in the dark
  Vec3 Place;        // from the corner of the page
  float Yaw = 0, Light = 1;
  std::string Clip;
  float Share = 0;
};

struct Page {
  std::string Path, Text;  // Text: all its lines
  LandView View;
  std::vector<Guest> Guests;
};

// A guest covers whatever is painted already, because depths are not compared here. The lines of a
// page therefore decide who stands in front: the last one wins.
void AddGuest(const Guest& guest, const Page& page, const Bodies& bodies, const Palette& colors, Pixmap& picture) {
  const SeenPlace seen = PlaceInView(page.View, guest.Place);
  if (guest.Name.empty()) {
    // Eyes are two squares that grow with the scale, with a lower limit so that they neither
    // vanish nor merge far away. At a scale of 60 they are 7 pixels wide and 9 to either side of
    // the middle: columns X-12 to X-6 and X+6 to X+12.
    const int size = std::max(int(seen.Scale * 0.13f), 3), apart = std::max(int(seen.Scale * 0.16f), 4);
    for (const int side : {-1, 1})
      for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
          const int px = int(seen.X) + side * apart - size / 2 + x, py = int(seen.Y) + y;
          if (picture.IsInside(px, py)) picture.At(px, py) = EYES;
        }
    return;
  }
  const BodyEntry* body = bodies.Find(guest.Name);
  if (!body) throw std::runtime_error("There is no body " + guest.Name);
  BodyViewing how{.Yaw = guest.Yaw, .Pitch = page.View.Pitch, .Scale = seen.Scale};
  if (!body->Source.Looks.empty() && !body->Source.Looks[0].Hair.empty()) {  // players are dressed
    how.Textures = {{0, &body->Painted.Looks[0].second}};
    how.Dyes = {{"Hair", colors.Color(body->Source.Looks[0].Hair)}};
  }
  // A clip that the graph does not have is no error: the body keeps the pose that BodyViewing
  // starts with.
  if (body->Graph)
    for (const auto& clip : body->Graph->Clips)
      if (clip.Name == guest.Clip) how.Pose = PoseOf(clip, guest.Share, body->Painted.Shape);
  // The body gets a layer of its own, so that its light dims only its own pixels and not the land
  // behind them.
  Pixmap layer(picture.Width, picture.Height);
  DrawBody(body->Painted, how, layer, int(seen.X), int(seen.Y));
  for (size_t i = 0; i < layer.Pixels.size(); ++i) {
    Rgba8 pixel = layer.Pixels[i];
    if (pixel.A == 0) continue;
    // Alpha only decides whether a pixel is taken; a taken one is written opaque, without mixing.
    // Light is a factor from 0 to 1, as the product has to fit into a byte again: 200 at a light
    // of 0.5 becomes 100.
    pixel = {uint8_t(float(pixel.R) * guest.Light), uint8_t(float(pixel.G) * guest.Light),
             uint8_t(float(pixel.B) * guest.Light), 255};
    picture.Pixels[i] = pixel;
  }
}

// The number of words is part of what tells the lines apart. A body with a clip but without its
// share has eight words, matches no branch and ends as an error. A script that cannot be read
// counts as empty and gives no pages.
std::vector<Page> ReadPages(const Story& story, const std::filesystem::path& folder) {
  const std::string text = Engine::Files::ReadText(folder / story.File).value_or("");
  std::vector<Page> pages;
  Vec3 corner(0);
  for (const Line& line : ReadLines(text)) try {
      const std::vector<std::string_view>& words = line.Words;
      auto number = [&](size_t i) { return Fraction(words.at(i)); };
      if (words[0] == "page" && words.size() == 10) {
        Page& page = pages.emplace_back();
        page.Path = story.Folder + std::string(words[1]);
        page.View = {.Width = story.Width,
                     .Height = story.Height,
                     .Seed = ReadNumber(words[2]),
                     .X = number(3),
                     .Y = number(4),
                     .Z = number(5),
                     .Yaw = number(6),
                     .Pitch = number(7),
                     .Distance = ReadNumber(words[8]),
                     .Daylight = number(9)};
        // A corner holds until the next corner line or the next page, so that a page does not
        // depend on the one before it.
        corner = Vec3(0);
      } else if (pages.empty()) {
        throw std::runtime_error("A page comes first");
      } else if (words[0] == "corner" && words.size() == 4) {
        corner = {number(1), number(2), number(3)};
      } else if (words[0] == "blocks" && words.size() == 9) {
        const auto id = KitloCore::FromName<KitloCore::ItemId>(words[1]);
        if (!id) throw std::runtime_error("There is no block " + std::string(words[1]));
        // Cut to whole blocks only after the corner is added: 0.5 and 1.5 give block 2, where
        // cutting each first would give 1.
        auto place = [&](size_t i) {
          return KitloCore::Vector3i(int(corner.x + number(i)), int(corner.y + number(i + 1)),
                                     int(corner.z + number(i + 2)));
        };
        pages.back().View.Blocks.push_back({place(3), place(6), *id, uint8_t(ReadNumber(words[2]))});
      } else if (words[0] == "eyes" && words.size() == 4) {
        pages.back().Guests.push_back({.Name = {}, .Place = corner + Vec3(number(1), number(2), number(3))});
      } else if (words[0] == "body" && (words.size() == 7 || words.size() == 9)) {
        pages.back().Guests.push_back({.Name = std::string(words[1]),
                                       .Place = corner + Vec3(number(2), number(3), number(4)),
                                       .Yaw = number(5),
                                       .Light = number(6),
                                       .Clip = words.size() > 7 ? std::string(words[7]) : std::string(),
                                       .Share = words.size() > 7 ? number(8) : 0});
      } else {
        throw std::runtime_error("Neither a page, a corner, blocks, a body nor eyes");
      }
      // The line of the page itself is included, as its page has been appended above.
      pages.back().Text += line.Text + "\n";
    } catch (const std::exception& error) {
      throw std::runtime_error(std::string(story.File) + ":" + std::to_string(line.Number) + ": " + error.what());
    }
  return pages;
}

}  // namespace

void WriteComics(PictureBook& book, const TileAtlas& tiles, const Bodies& bodies, AssetFolder& assets) {
  std::vector<Page> pages;
  for (const Story& story : STORIES) std::ranges::move(ReadPages(story, book.Folder()), std::back_inserter(pages));
  for (const Page& page : pages) {
    // The sources of a page are its text, all tiles and all bodies.
    auto sourcesOf = [&](const std::string&) {
      // Tiles count for every page, but bodies only where they stand, so a repainted body changes
      // the hash of just those pages. An unknown body adds nothing here; AddGuest throws for it.
      std::string all = page.Text + tiles.Table() + tiles.Levels()[0].Text();
      for (const Guest& guest : page.Guests)
        if (const BodyEntry* body = bodies.Find(guest.Name)) all += body->Painted.Textures[0].Text() + body->GraphText;
      return Engine::Hash128::Of(all);
    };
    assets.MakePicture(page.Path, sourcesOf, [&] {
      PaintedAsset painted{PaintLand(book, tiles, page.View), ""};
      for (const Guest& guest : page.Guests) AddGuest(guest, page, bodies, book.Colors(), painted.Picture);
      return painted;
    });
  }
}

}  // namespace Qel::Quarvo
