// A message with a list of all ages, of which one is turned to. No screen asks with it. On an object as DialogWindow
// wants it, with a ScrollView "Ages" and the label "Age" in it. Main thread.
#pragma once

#include "engine/ui/ScrollView.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

class GetPlayerAge : public DialogWindow {
 public:
  static constexpr int AgeAmount = 120;

  using DialogWindow::Init;
  void Init(const std::string& message, const std::string& leftText, Action leftAction, const std::string& middleText,
            Action middleAction, const std::string& rightText, Action rightAction) override;
  int GetAge() const;  // 1 at the top of the list
  void OnScroll();     // rests on a whole year as soon as the list is nearly still

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Engine::ScrollView> _scrollRect;
};

}  // namespace Qel::Quarvo
