// Whoever holds the build button on his way lays a row: of rails, of wires or along a wall.
#include <gtest/gtest.h>

#include <utility>

#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Window.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Key;
using Engine::Vec3;
using Kind = Engine::RawEvent::Kind;

constexpr int LENGTH = 64;  // blocks towards North that are loaded

// The order of the ways counts: everything from FliesOver on plays in Creative with flight
// enabled, so a way on foot belongs before it.
struct Layer {
  enum Way { Walks, Runs, FliesOver, Flies };

  // He looks at the ground `ahead` of him, or flies past a wall beside him.
  Layer(Way way, ItemId id, float ahead)
      : Play({.GameType = way >= FliesOver ? KitloCore::GameType::Creative : KitloCore::GameType::Survival,
              .HasWindow = true}),
        Piece(id),
        _go(way == Flies ? Key::A : Key::W) {
    Play.EndTasks();
    Play.Stand(Start + Vector3i(0, way == FliesOver ? 2 : 0, 0));
    Play.Give(id, 64);
    if (way >= FliesOver) Play.Player().EnableFly(true);
    if (way == Flies) {
      // Start is at x 8, so the wall stands at x 18 and the row, one block nearer, at x 17 and one
      // block above his soles.
      const Vector3i wall = Start + Vector3i(10, 0, -2);
      Play.Fill(wall, wall + Vector3i(0, 3, LENGTH), BlockData(ItemId::Stone, 0));
      Row = Start + Vector3i(9, 1, 0);
    }
    // Cells have their middle at whole numbers, so half a block more in x is the near face of the
    // wall, and half a block less in y is the top of the ground.
    Play.Aim(way == Flies ? ToV3(Row) + Vec3(0.5f, 0, ahead) : ToV3(Start) + Vec3(0, -0.5f, ahead));
    if (way == Runs) Send({.What = Kind::KeyDown, .Code = uint16_t(Key::LeftCtrl)});
  }

  void Send(Engine::RawEvent event) { Play.Game().App().Window()->Received.Raise(event); }
  void Go(bool on) { Send({.What = on ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(_go)}); }
  void Build(bool on) { Send({.What = on ? Kind::PointerDown : Kind::PointerUp, .Code = 2}); }

  // Counts cells at the height of Row, in its column and the eight west of it, so stray pieces
  // beside the row count, too.
  int Laid() {
    int count = 0;
    for (int x = 0; x < 9; ++x)  // some may stand before others
      for (int z = 0; z < LENGTH; ++z) count += Play.Id(Row + Vector3i(-x, 0, z)) == Piece;
    return count;
  }
  int Gaps() {  // between the first and the last piece
    // `since` starts so low that empty cells before the first piece add nothing, and those after
    // the last are never added. With pieces at z 2, 3 and 6 it is 0 at 3 and 2 at 6, so the result
    // is 2.
    int gaps = 0, since = -LENGTH;
    for (int z = 0; z < LENGTH; ++z, ++since)
      if (Play.Id(Row + Vector3i(0, 0, z)) == Piece) gaps += std::max(std::exchange(since, -1), 0);
    return gaps;
  }

  // Must stay above Row, which is initialised from it.
  const Vector3i Start{8, TestPlay::GROUND + 1, -28};
  TestPlay Play;
  const ItemId Piece;
  Vector3i Row = Start;

 private:
  const Key _go;
};

TEST(LayingTest, RowsHaveNoGapsAfterTheClick) {
  struct Case {
    const char* Name;
    Layer::Way Way;
    ItemId Piece;
    float Ahead;
    int Ticks, Gaps;
  };
  constexpr Case CASES[] = {{"rails before his feet", Layer::Walks, ItemId::Rail, 1.5f, 140, 1},
                            {"wires far ahead", Layer::Walks, ItemId::Redstone, 4.5f, 140, 1},
                            {"rails, in a run", Layer::Runs, ItemId::Rail, 3, 108, 2},
                            {"a wall, in flight", Layer::Flies, ItemId::Wooden_Planks, 0, 60, 3}};
  for (const Case& c : CASES)
    for (const int start : {0, 9}) {  // ticks on his way before he presses
      SCOPED_TRACE(std::string(c.Name) + " " + std::to_string(start));
      Layer layer(c.Way, c.Piece, c.Ahead);
      layer.Go(true);
      layer.Play.Tick(start);
      layer.Build(true);
      layer.Play.Tick(c.Ticks);
      layer.Build(false);
      EXPECT_GE(layer.Laid(), 27);
      // The limit is for empty cells in all: 2 may be one hole of two cells or two holes of one.
      EXPECT_LE(layer.Gaps(), c.Gaps);
    }
}

// Each block hides some of the ground behind it. Others on top of it would be in his way.
TEST(LayingTest, WhoFliesAlongARoofStacksNothing) {
  for (const float ahead : {3.0f, 4.0f, 5.0f}) {
    SCOPED_TRACE(ahead);
    Layer layer(Layer::FliesOver, ItemId::Wooden_Planks, ahead);
    layer.Go(true);
    layer.Build(true);
    layer.Play.Tick(60);
    EXPECT_GE(layer.Laid(), 10);
    // Laid takes its height from Row, so the same count now covers the layer on top of the roof.
    layer.Row += Vector3i::Up;
    EXPECT_EQ(layer.Laid(), 0);
  }
}

TEST(LayingTest, AClickOnTheWayPlacesOne) {
  for (const auto way : {Layer::Walks, Layer::Runs, Layer::Flies}) {
    Layer layer(way, ItemId::Wooden_Planks, 3);
    layer.Go(true);
    layer.Play.Tick(10);
    layer.Build(true);
    layer.Play.Tick(5);
    layer.Build(false);
    layer.Play.Tick(10);
    EXPECT_EQ(layer.Laid(), 1) << way;
  }
}

// On the way through his tunnel.
TEST(LayingTest, ASlowClickPlacesOneTorch) {
  for (const auto way : {Layer::Walks, Layer::Runs}) {
    Layer layer(way, ItemId::Torch, 3);
    layer.Go(true);
    layer.Play.Tick(10);
    for (const int clicks : {1, 2}) {
      // He walks on between the clicks and no torch is taken away, so the count goes from 1 to 2.
      layer.Build(true);
      layer.Play.Tick(11);
      layer.Build(false);
      layer.Play.Tick(20);
      EXPECT_EQ(layer.Laid(), clicks) << way;
    }
  }
}

TEST(LayingTest, ShortTapsOfAKeyHurryNobody) {
  int laid[2] = {};
  for (const bool taps : {false, true}) {
    Layer layer(Layer::Flies, ItemId::Wooden_Planks, 0);
    // Both runs last 14 + 2 * (2 + 8) = 34 ticks with the button held; they differ only in whether
    // the key goes down.
    layer.Build(true);
    layer.Play.Tick(14);
    for (int i = 0; i < 2; ++i)
      for (const bool on : {true, false}) {
        if (taps) layer.Go(on);
        layer.Play.Tick(on ? 2 : 8);
      }
    laid[taps] = layer.Laid();
  }
  EXPECT_LE(laid[true], laid[false]);
  EXPECT_GE(laid[true], laid[false] - 2);
}

}  // namespace
}  // namespace Qel::Quarvo
