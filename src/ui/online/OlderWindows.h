// Windows of earlier menus, for templates that still hold them. Each stands on its own object. Main thread.
#pragma once

#include <string>
#include <vector>

#include "ui/online/Links.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

// Links to other players: a button for each, named like its type, and the labels "Title" and "Description".
class InfoPanelOld final : public BaseWindow {
 public:
  void Show() override;
  void OnButtonClick(InfoButtonType type) const;  // opens the service's address, else the known one

 protected:
  void OnCreate() override;

 private:
  SocialViewModel _socialViewModel;
  std::vector<Engine::Subscription> _clicks;
};

// A button with the time until the next gift: the label "Time".
class DailyRewardButtonView final : public BaseWindow {
 public:
  Engine::Event<> Clicked;
  void UpdateTime(const std::string& text);

 protected:
  void OnCreate() override;

 private:
  Engine::Subscription _click;
};

// A day of the row of gifts: "ColectedMark", "Chest", "AmountText" and "DayText". The first day has a back and a frame
// of its own: "FirstColectedBack", "FirstNotColectedBack" and "FirstFrame" beside "ColectedBack", "NotColectedBack" and
// "DefaultFrame".
class DailyRewardElementView final : public BaseWindow {
 public:
  using BaseWindow::Show;
  void Show(const std::string& dayName, int amount, bool isFirst, bool isCollected, bool isToday);
  std::string WindowName() const override { return {}; }  // a part, not a window of its own
};

}  // namespace Qel::Quarvo
