// What scripted play presses in the screens, whatever classes they are. Each press does what a touch would.
#pragma once

#include <string>
#include <string_view>

#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

enum class MoveButton;

struct IPlayTestPanel {
  virtual ~IPlayTestPanel() = default;
};

// --- The HUD and its parts

struct IPlayTestPlayerHUDPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::PlayerHUDPanel;
  virtual void ClickMove(MoveButton direction, bool state) = 0;
  virtual void UseJoystick(bool state) = 0;
  virtual void ClickJump() = 0;
  virtual void ToggleSneaking() = 0;
  virtual void ToggleRightPanel(bool state) = 0;
  virtual void ToggleCompass(bool state) = 0;
  virtual void Click(std::string_view button) const = 0;  // "Menu", "Map" and so on
};

struct IPlayTestHotbarPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::HotbarPanel;
  virtual bool IsSlotActive(int index) const = 0;
  virtual void SelectSlot(int index) = 0;
  virtual void ClickInventory() = 0;
};

struct IPlayTestPlayerStatsPanel {
  virtual ~IPlayTestPlayerStatsPanel() = default;
  virtual std::string ExperienceString() const = 0;
  virtual float ExperienceFillAmount() const = 0;  // 0 to 1, as all of them
  virtual float HealthFillAmount() const = 0;
  virtual float HungerFillAmount() const = 0;
  virtual float ArmorFillAmount() const = 0;
  virtual float OxygenFillAmount() const = 0;
};

struct IPlayTestQuadCopterPreviewPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::QuadCopterPreviewPanel;
  virtual void ClickSwitch() const = 0;
  virtual void ClickAutoPilot() const = 0;
  virtual void ClickPrev() const = 0;
  virtual void ClickNext() const = 0;
  virtual void ClickExitCopter() const = 0;
};

struct IPlayTestPlayerHUDQuestJournalButton {
  virtual ~IPlayTestPlayerHUDQuestJournalButton() = default;
  virtual void Click() = 0;
};

// --- Screens

struct IPlayTestGameMenuPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::GameMenuPanel;
  virtual void ClickInformation() = 0;
  virtual void ClickOptions() = 0;
  virtual void ClickShareWorld() = 0;
  virtual void ClickMainMenu() = 0;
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
