/*
 * Puts a small widget on a tree of nodes built from XML, works the engine's own button or
 * drop-down in it, and checks what the widget tells its listeners or how its state has changed.
 * The listening lambdas write into locals of their own test, so no test depends on another. The
 * last case needs no tree, as it raises its event directly.
 */
#include "ui/widgets/SmallControls.h"

#include "attic/screens/EventProtector9K.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Label.h"
#include "tests/support/Offscreen.h"
#include "ui/widgets/Tabs.h"

namespace Qel::Quarvo {
namespace {

class SmallControlsTest : public Testing::Offscreen {
 protected:
  static Engine::ObjectRef Make(const char* xml) {
    return Engine::Instantiate(*Engine::Template::FromXml("Control", xml));
  }
};

TEST_F(SmallControlsTest, OnlyAChoiceOfThePlayerIsTold) {
  const Engine::ObjectRef control = Make(R"(<Node><Label name="Title"/><DropDown name="Choice"/></Node>)");
  const auto panel = control->Add<DropDownPanel>();
  std::string told;
  const Engine::Subscription token = panel->ActiveChanged.Subscribe(
      [&](int index, const std::string& text) { told += std::to_string(index) + text + " "; });
  // Setup chooses index 1 without raising ActiveChanged. Only SetSelected(0) further down is told,
  // as "0red ".
  panel->Setup("Colour", {"red", "blue"}, 1);
  EXPECT_EQ(told, "");
  EXPECT_EQ(control->Child("Title")->Find<Engine::Label>()->Text(), "Colour");
  control->Child("Choice")->Find<Engine::DropDown>()->SetSelected(0);
  EXPECT_EQ(told, "0red ");
}

TEST_F(SmallControlsTest, AHintIsConfirmedOnce) {
  const Engine::ObjectRef hint = Make("<Node><Button/></Node>");
  const auto overlay = hint->Add<UiOverlay>();
  int confirmed = 0;
  const Engine::Subscription token = overlay->OnConfirmed.Subscribe([&] { ++confirmed; });
  EXPECT_TRUE(overlay->Hide(false));
  // The result says whether anything changed, so a second Hide or Show in the same state gives
  // false.
  EXPECT_FALSE(overlay->Hide(true));
  EXPECT_EQ(confirmed, 0) << "to put it away is no answer";
  EXPECT_TRUE(overlay->Show());
  EXPECT_FALSE(overlay->Show());
  hint->Find<Engine::Button>(true)->Press();
  EXPECT_FALSE(overlay->IsOpen());
  EXPECT_EQ(confirmed, 1);
}

// A hint that is seen only once, however it was put away.
class HintForOnce final : public UiOverlay {
 public:
  bool Show() override { return !_wasSeen && UiOverlay::Show(); }
  bool Hide(bool bySystemButton) override {
    // Asked before the base class closes the hint, since IsOpen would be false afterwards. The |=
    // keeps the flag when Hide comes again on a closed hint.
    _wasSeen |= IsOpen();
    return UiOverlay::Hide(bySystemButton);
  }

 private:
  bool _wasSeen = false;
};

TEST_F(SmallControlsTest, APressOnAHintCountsForItsKind) {
  const Engine::ObjectRef hint = Make("<Node><Button/></Node>");
  const auto overlay = hint->Add<HintForOnce>();
  // The press has to arrive at the overridden Hide, or _wasSeen stays false and Show opens the
  // hint again.
  hint->Find<Engine::Button>(true)->Press();
  EXPECT_FALSE(overlay->Show());
}

TEST_F(SmallControlsTest, APressSelectsATabOrIsOnlyTold) {
  for (const bool isManual : {false, true}) {
    const auto tab = Make("<Button/>")->Add<SimpleTab>();
    tab->ManualButtonHandling = isManual;
    int told = 0;
    const Engine::Subscription token = tab->ButtonClicked.Subscribe([&](SimpleTab&) { ++told; });
    tab->Object().Find<Engine::Button>()->Press();
    EXPECT_EQ(tab->IsSelected(), !isManual);
    EXPECT_EQ(told, int(isManual));
  }
}

TEST(EventProtector9K, KnowsEachSubscriberOnce) {
  EventProtector9K<int> event;
  int sum = 0, subscriber = 0;
  const auto add = [&](int value) { sum += value; };
  // Both callbacks belong to one subscriber, so 5 is added twice and gives 10. Had the refused
  // second Subscribe been kept, the sum would be 15.
  EXPECT_TRUE(event.Subscribe(&subscriber, add, add));
  EXPECT_FALSE(event.Subscribe(&subscriber, add));
  event.RaiseEvent(5);
  EXPECT_EQ(sum, 10);
  event.Unsubscribe(&subscriber);
  event.RaiseEvent(5);
  EXPECT_EQ(sum, 10);
}

}  // namespace
}  // namespace Qel::Quarvo
