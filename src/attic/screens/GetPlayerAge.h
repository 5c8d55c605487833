// Asks for the player's age in a message with a list of ages. No screen of the game uses it. On an object as
// DialogWindow wants it, with a ScrollView "Ages" and the label "Age" in it. Main thread.
#pragma once

#include <optional>

#include "engine/anim/Tween.h"
#include "engine/ui/ScrollView.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

class GetPlayerAge : public DialogWindow {
 public:
  static constexpr int AgeAmount = 120;

  using DialogWindow::Init;
  void Init(const std::string& message, const std::string& leftText, Action leftAction, const std::string& middleText,
            Action middleAction, const std::string& rightText, Action rightAction) override;
  void Hide() override;
  const Engine::Ref<Engine::Button>& MiddleButton() const { return ButtonAt(MIDDLE); }
  void SetMiddleButton(const Engine::Ref<Engine::Button>& button) { SetButton(MIDDLE, button); }
  int GetAge() const;  // 1 at the top of the list
  void OnScroll();     // glides to a whole year as soon as the list is nearly still

 protected:
  void OnCreate() override;

 private:
  static constexpr int MIDDLE = 1;

  void OnBeginDrag();
  void OnEndDrag();

  Engine::Ref<Engine::ScrollView> _scrollRect;
  bool _dragging = false;
  std::optional<Engine::Tween> _centering;  // until the next drag
  std::vector<Engine::Subscription> _moves;
};

}  // namespace Qel::Quarvo
