// Outfits: all can be worn without a service; with one some are bought, also when the screen has gone meanwhile.
#include <gtest/gtest.h>

#include "attic/screens/SkinView.h"
#include "audio/skins/SkinsManager.h"
#include "engine/frame/Application.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Window.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/NoRestApiClient.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/SkinsPanel.h"

namespace Qel::Quarvo {
namespace {

// The handle has nothing to wait for or to cancel, as Shop answers through the callbacks.
struct Pending : IRESTApiRequest {
  void Cancel() override {}
  bool IsDone() const override { return true; }
};

struct Shop : NoRestApiClient {
  // The answer comes before the function returns. Its four entries add two banners: Pot and the
  // first Sail, at 30. The second Sail has a name already in use, and Ghost, with index 77, does
  // not appear either.
  RestRequest RequestSkins(RestAnswer<SkinsViewModel> done, RestFailure, bool) override {
    done(200, {{{.Name = "Pot", .Price = 0, .Gender = 1, .SkinIndex = 8},
                {.Name = "Sail", .Price = 30, .Gender = 1, .SkinIndex = 7},
                {.Name = "Sail", .Price = 99, .Gender = 1, .SkinIndex = 6},
                {.Name = "Ghost", .Price = 0, .Gender = 1, .SkinIndex = 77}}});
    return std::make_shared<Pending>();
  }
  // The answer is held back here, so that the test can close the screen before it arrives.
  RestRequest BuySkin(const SkinsBuyEditModel&, RestAnswer<CoinsViewModel> done, RestFailure) override {
    Buying = std::move(done);
    return std::make_shared<Pending>();
  }
  // The test has no hold on the Shop that the game creates from its services, so the callback is
  // reached through the class.
  static inline RestAnswer<CoinsViewModel> Buying;
};
// With a service and a connection reported, the panel offers outfits for sale; the first test runs
// without this and can wear all sixteen.
struct Connected : INetRoot {
  bool HasService() const override { return true; }
  bool HasInternetConnection() const override { return true; }
  const OnlineSettings& Settings() const override { return _settings; }
  const OnlineSettings _settings;
};

SkinsPanel& Open(TestGame& game) {
  UIManager::Instance().Show(PanelType::SkinsPanel);
  auto& screen = dynamic_cast<SkinsPanel&>(*UIManager::Instance().GetPanel(PanelType::SkinsPanel));
  // The banners need not be there right after Show(), and the tests look them up at once.
  game.RunUntil([&] { return !screen.GetSkinBanners().empty(); });
  return screen;
}

TEST(Skins, WithoutAServiceAllCanBeWorn) {
  TestGame game;
  SkinsPanel& screen = Open(game);
  EXPECT_EQ(screen.GetSkinBanners().size(), 16u);
  // Falconer is outfit 9. Without a service nothing has to be bought, so selecting it also stores
  // it as worn.
  screen.Select("Falconer");
  EXPECT_EQ(game.Locator().GameSettings()->GetSavedSkinIdForCurGender(), 9);
  screen.GetGenderSlider()->SetOn(false);
  EXPECT_EQ(game.Locator().GameSettings()->Gender(), 1) << "one of the two is always chosen";
  // The random name has to reach both the field and the stored nickname.
  screen.ClickRandomName();
  EXPECT_EQ(screen.GetNameInputField()->Text(), game.Locator().UserData()->NickName());
  EXPECT_FALSE(game.Locator().UserData()->NickName().empty());
}

TEST(Skins, ANameFromTheServiceIsShownButReplacesNoneThatIsTyped) {
  TestGame game;
  IUserData& user = *game.Locator().UserData();
  // Set before the panel opens, so that the field begins with a name which the next one can
  // replace.
  user.SetNickName("Rower");
  Engine::InputField& field = *Open(game).GetNameInputField();
  user.SetNickName("Miller");
  EXPECT_EQ(field.Text(), "Miller");
  // Ending an edit in which nothing was typed must not write Rower back over Miller.
  field.Focus();
  field.EndEdit();
  EXPECT_EQ(user.NickName(), "Miller") << "the former name must not come back";
  // The field now differs from the nickname, as with a name still being typed, and a new nickname
  // must leave it alone.
  field.SetSilently("Bak");
  user.SetNickName("Smith");
  EXPECT_EQ(field.Text(), "Bak");
}

TEST(Skins, WhatWasBoughtIsOwnedAlsoWhenTheScreenHasGone) {
  using All = IServiceLocator::Services;
  GameOptions options;
  // The services are replaced before the game is built, because it takes them from the options in
  // its constructor.
  options.Services.Replace("RestApiClient", Service<Shop>(&All::RestApiClient));
  options.Services.Replace("NetRoot", Service<Connected>(&All::NetRoot));
  TestGame game(options);
  SkinsPanel& screen = Open(game);
  EXPECT_EQ(screen.GetSkinBanners().size(), 8u) << "six of the game's own, and two with names of their own";
  // Remembered to show that selecting an outfit not yet bought leaves the worn one as it was.
  const int worn = game.Locator().GameSettings()->GetSavedSkinIdForCurGender();
  screen.Select("Sail");
  EXPECT_EQ(screen.GetSkinBanners().at("Sail")->GetPrice(), "30");
  EXPECT_EQ(game.Locator().GameSettings()->GetSavedSkinIdForCurGender(), worn) << "it can only be looked at";
  screen.ClickBuy();
  // The order matters: the purchase is sent, the screen is closed, and only then does the answer
  // arrive. Coins and ownership must be recorded without the panel.
  UIManager::Instance().RaiseBackClicked();
  Shop::Buying(200, {.Coins = 12});
  EXPECT_EQ(game.Locator().CoinsController()->Coins(), 12);
  // The entry is named after the gender and the index of Sail, which is 7. The fallback of -1
  // would show that nothing was written, so 0 proves there is an entry.
  EXPECT_EQ(game.App().Settings().Get("Man7", -1), 0);
}

TEST(Skins, NoOutfitIsCutOffInAnyShapeOfTheWindow) {
  TestGame game({}, 0.05f, false, TestGame::Output::Offscreen);
  const Engine::ObjectRef list = Engine::FindPart(Open(game).Root(), "Skins");
  // The height is read once and kept, so only the width follows the shape: with a height of 900,
  // the shape 3/2 gives 1350 and 1/2 gives 450.
  const Engine::PixelSize opened = game.App().Window()->Size();
  for (const float shape : {16 / 9.0f, 3 / 2.0f, 4 / 3.0f, 5 / 4.0f, 1 / 2.0f}) {
    game.App().Window()->SetSize({int(float(opened.Height) * shape), opened.Height});
    game.Run(2);
    // Measured again for each shape after two steps of layout. Each outfit's right edge may pass
    // the list's by one pixel, which leaves room for rounding.
    const float end = Engine::RectNode::Of(*list).PixelRect().Max().x;
    for (int i = 0; i < list->ChildCount(); ++i)
      EXPECT_LE(Engine::RectNode::Of(*list->ChildAt(i)).PixelRect().Max().x, end + 1) << shape << ", outfit " << i;
  }
}

TEST(Skins, ACellFadesInWhenItIsScrolledIntoView) {
  TestGame game;
  const Engine::ObjectRef area = Engine::SceneObject::Create("Area", Open(game).Root());
  const Engine::ObjectRef list = Engine::SceneObject::Create("List", area);
  const Engine::ObjectRef cell = Engine::SceneObject::Create("Cell", list);
  // Area, list and cell have the same size, so the list's position alone decides whether the cell
  // lies within the area.
  for (const Engine::ObjectRef& part : {area, list, cell}) Engine::RectNode::Of(*part).SetSize({100, 100});
  Engine::SceneObject::Create("Picture", cell)->Add<Engine::Image>();
  Engine::SceneObject::Create("Price", cell)->Add<Engine::Label>();
  Engine::SceneObject::Create("Lock", cell);
  const auto buy = Engine::SceneObject::Create("Buy", cell)->Add<Engine::Button>();
  const auto toggle = cell->Add<Engine::Toggle>();
  const auto canvas = cell->Add<Engine::Canvas>();
  // Added last, when the cell already has its parts and components.
  const auto view = cell->Add<SkinView>();
  EXPECT_TRUE(view->SkinId().IsEmpty());

  // Both handlers write to one string, so the comparison at the end also checks the order of the
  // events and that each came once.
  std::string heard;
  const Engine::Subscription chosen = view->OnSkinChosen.Subscribe([&](SkinView& skin) {
    heard += "chosen " + std::to_string(skin.SkinId().Id());
  });
  const Engine::Subscription bought = view->OnBuySkinViewButtonClick.Subscribe([&](int id, bool isGirl) {
    heard += ", bought " + std::to_string(id) + (isGirl ? " of a girl" : " of a boy");
  });
  view->Init(*game.Locator().SkinsManager()->SkinDatas(1).Find(7), 30);
  // A shift of 500 takes the cell, 100 high, right out of the area; the later shift of 50 leaves
  // half of it inside, which is enough to be shown. Twenty steps give the fade time to finish.
  Engine::RectNode::Of(*list).SetAnchoredPosition({0, 500});
  game.Run(20);
  EXPECT_EQ(canvas->Alpha, 0);
  Engine::RectNode::Of(*list).SetAnchoredPosition({0, 50});
  game.Run(20);
  EXPECT_EQ(canvas->Alpha, 1);
  // Switching the toggle on reports the choice, and the button reports the purchase with the id
  // and the gender given to Init().
  toggle->SetOn(true);
  buy->Press();
  EXPECT_EQ(heard, "chosen 7, bought 7 of a boy");
  view->Clear();
  EXPECT_FALSE(cell->IsActive() || view->CanBePreviewed());
}

}  // namespace
}  // namespace Qel::Quarvo
