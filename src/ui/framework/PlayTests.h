// What scripted play presses in the screens, whatever classes they are. Each press does what a touch would.
#pragma once

#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

struct IPlayTestPanel {
  virtual ~IPlayTestPanel() = default;
};

struct IPlayTestPlayerHUDQuestJournalButton {
  virtual ~IPlayTestPlayerHUDQuestJournalButton() = default;
  virtual void Click() = 0;
};

struct IPlayTestQuestJournalPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::QuestJournalPanel;
  virtual bool ClickQuest(int index) = 0;  // false: there are not so many
};

struct IPlayTestQuestCompletedPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::QuestCompletedPanel;
  virtual void ClickCollect() = 0;
};

struct IPlayTestPositionMarkerPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::PositionMarkerManagerPanel;
  virtual void ClickAddButton() = 0;
  virtual bool ClickRemove(int index) = 0;  // chooses that place first; false: there are not so many
};

}  // namespace Qel::Quarvo
