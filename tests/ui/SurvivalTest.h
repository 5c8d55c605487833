// The whole game, drawn off screen, with a player in a new survival world where everything has come to rest.
#pragma once

#include <gtest/gtest.h>

#include "kitlo/records/PlayerData.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

class SurvivalTest : public testing::Test {
 protected:
  explicit SurvivalTest(GameType type = GameType::Survival) : Game({}, 0.05f, false, TestGame::Output::Offscreen) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = type;
    Game.Enter(world);
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
    Game.Run(40);
  }
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }

  TestGame Game;
};

}  // namespace Qel::Quarvo
