// Outfits: all can be worn without a service; with one some are bought, also when the screen has gone meanwhile.
#include <gtest/gtest.h>

#include "engine/frame/Application.h"
#include "engine/platform/Preferences.h"
#include "services/NoRestApiClient.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/SkinsPanel.h"

namespace Qel::Quarvo {
namespace {

struct Pending : IRESTApiRequest {
  void Cancel() override {}
  bool IsDone() const override { return true; }
};

struct Shop : NoRestApiClient {
  RestRequest RequestSkins(RestAnswer<SkinsViewModel> done, RestFailure, bool) override {
    done(200, {{{.Name = "Pot", .Price = 0, .Gender = 1, .SkinIndex = 8},
                {.Name = "Sail", .Price = 30, .Gender = 1, .SkinIndex = 7},
                {.Name = "Sail", .Price = 99, .Gender = 1, .SkinIndex = 6},
                {.Name = "Ghost", .Price = 0, .Gender = 1, .SkinIndex = 77}}});
    return std::make_shared<Pending>();
  }
  RestRequest BuySkin(const SkinsBuyEditModel&, RestAnswer<CoinsViewModel> done, RestFailure) override {
    Buying = std::move(done);
    return std::make_shared<Pending>();
  }
  static inline RestAnswer<CoinsViewModel> Buying;
};
struct Connected : INetRoot {
  bool HasService() const override { return true; }
  bool HasInternetConnection() const override { return true; }
  const OnlineSettings& Settings() const override { return _settings; }
  const OnlineSettings _settings;
};

SkinsPanel& Open(TestGame& game) {
  UIManager::Instance().Show(PanelType::SkinsPanel);
  auto& screen = dynamic_cast<SkinsPanel&>(*UIManager::Instance().GetPanel(PanelType::SkinsPanel));
  game.RunUntil([&] { return !screen.GetSkinBanners().empty(); });
  return screen;
}

TEST(Skins, WithoutAServiceAllCanBeWorn) {
  TestGame game;
  SkinsPanel& screen = Open(game);
  EXPECT_EQ(screen.GetSkinBanners().size(), 16u);
  screen.Select("Falconer");
  EXPECT_EQ(game.Locator().GameSettings()->GetSavedSkinIdForCurGender(), 9);
  screen.GetGenderSlider()->SetOn(false);
  EXPECT_EQ(game.Locator().GameSettings()->Gender(), 1) << "one of the two is always chosen";
  screen.ClickRandomName();
  EXPECT_EQ(screen.GetNameInputField()->Text(), game.Locator().UserData()->NickName());
  EXPECT_FALSE(game.Locator().UserData()->NickName().empty());
}

TEST(Skins, WhatWasBoughtIsOwnedAlsoWhenTheScreenHasGone) {
  using All = IServiceLocator::Services;
  GameOptions options;
  options.Services.Replace("RestApiClient", Service<Shop>(&All::RestApiClient));
  options.Services.Replace("NetRoot", Service<Connected>(&All::NetRoot));
  TestGame game(options);
  SkinsPanel& screen = Open(game);
  EXPECT_EQ(screen.GetSkinBanners().size(), 8u) << "six of the game's own, and two with names of their own";
  const int worn = game.Locator().GameSettings()->GetSavedSkinIdForCurGender();
  screen.Select("Sail");
  EXPECT_EQ(screen.GetSkinBanners().at("Sail")->GetPrice(), "30");
  EXPECT_EQ(game.Locator().GameSettings()->GetSavedSkinIdForCurGender(), worn) << "it can only be looked at";
  screen.ClickBuy();
  UIManager::Instance().RaiseBackClicked();
  Shop::Buying(200, {.Coins = 12});
  EXPECT_EQ(game.Locator().CoinsController()->Coins(), 12);
  EXPECT_EQ(game.App().Settings().Get("Man7", -1), 0);
}

}  // namespace
}  // namespace Qel::Quarvo
