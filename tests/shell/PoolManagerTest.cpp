/*
 * Follows pooled objects through the life of a game: registration for a phase, use, a change of
 * view distance, and cleaning. Piece counts its living instances, which shows how many objects a
 * pool keeps and when it destroys them. Pools of the Game phase can be used between InitializeGame
 * and CleanGameElements, those of the Common phase without either.
 */
#include "shell/pools/PoolManager.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>
#include <vector>

#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {
namespace {

struct NearSettings : IGameSettings {
  int Distance = 2;
  int RenderDistance() const override { return Distance; }
};

struct Piece {
  Piece() { Alive++; }
  ~Piece() { Alive--; }
  static inline int Alive = 0;
};
struct Sound {};

TEST(PoolManager, KeepsPoolsForTheirPhase) {
  NearSettings settings;
  PoolManager pools(settings);
  pools.Register<Piece>(PoolPhase::Game, {.PerRenderArea = 2});
  pools.Register<Sound>(PoolPhase::Common);
  EXPECT_THROW(pools.Register<Sound>(PoolPhase::Common), std::logic_error);
  EXPECT_TRUE(pools.Get<Sound>());
  // The pool is registered, but its phase has not begun.
  EXPECT_THROW(pools.Get<Piece>(), std::logic_error);

  pools.InitializeGame();
  std::vector<Core::Pooled<Piece>> out;
  for (int i = 0; i < 10; i++) out.push_back(pools.Get<Piece>());
  out.resize(1);
  // The limit fits PerRenderArea times the square of the distance: 2 x 2 x 2 = 8. Of the nine
  // pieces given back one is therefore destroyed.
  EXPECT_EQ(Piece::Alive, 9);  // 8 kept, one out
  settings.Distance = 1;
  pools.Resize();
  // The limit is now 2 x 1 x 1 = 2. Resize destroys the surplus at once, and the piece in use is
  // not touched.
  EXPECT_EQ(Piece::Alive, 3);
  std::string line;
  const Engine::Subscription lines =
      Engine::Log::OnMain.Subscribe([&](Engine::Log::Level, std::string_view text) { line = text; });
  Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
  pools.ShowSize<Piece>("Pieces");
  EXPECT_EQ(line, "Pieces size - 2");
  pools.CleanGameElements();
  // Cleaning destroys what lies in the pool. The piece still out lives on until its holder lets
  // go, and is then destroyed instead of kept.
  EXPECT_EQ(Piece::Alive, 1);
  out.clear();
  EXPECT_EQ(Piece::Alive, 0);
  EXPECT_THROW(pools.Get<Piece>(), std::logic_error);
  EXPECT_EQ(pools.GetLargeByteArray()->Size(), 131072);
}

TEST(PoolManager, ServicesOfEveryWorldRegisterAnew) {
  NearSettings settings;
  PoolManager pools(settings);
  for (int world = 0; world < 2; ++world) {
    pools.InitializeGame();
    // Cleaning has dropped the registration of the world before, so the same type is accepted
    // again. Within one world a second registration still throws.
    pools.Register<Piece>(PoolPhase::Game);
    EXPECT_TRUE(pools.Get<Piece>());
    EXPECT_THROW(pools.Register<Piece>(PoolPhase::Game), std::logic_error);
    pools.CleanGameElements();
  }
}

}  // namespace
}  // namespace Qel::Quarvo
