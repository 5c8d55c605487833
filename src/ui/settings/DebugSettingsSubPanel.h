// A developer's page of the settings, only with Developer::IsOn: tuning values, switches of the engine and of saves,
// the server that the game talks to, reports and records. Main thread.
#pragma once

#include "content/transfer/WorldDownloader.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "shell/ports/IHostResolver.h"
#include "shell/settings/IGameSettings.h"
#include "ui/developer/TestBlocksController.h"
#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

class ActionRecorder;

class DebugSettingsSubPanel final : public SettingsSubPanel {
 public:
  explicit DebugSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::DebugSettingsSubPanel; }
  void Open(PanelParams options) override;

  void OnEndEdit(SettingsType settings, const std::string& text);  // what is no number changes nothing
  // Changes the address of the service. False: it is no numeric address, and with `validate` nothing has changed.
  bool TrySetNewHostIP(const std::string& newIp, bool validate);
  static bool CheckIPValid(const std::string& strIP);

 protected:
  void OnCreate() override;

 private:
  using FieldRef = Engine::Ref<Engine::InputField>;

  void AddFields();
  void AddSwitches();
  // Adds a field for a value. `set` gets the typed text; afterwards the field shows what `get` gives.
  void AddField(const char* row, std::function<std::string()> get, std::function<void(const std::string&)> set);
  void AddNumber(const char* row, std::function<int()> get, std::function<void(int)> set);  // ignores other texts
  void AddTuning(const char* row, SettingsType settings, std::function<int()> get);
  void OnServerChosen(int entry);
  void ShowServer();
  void ChangeServer();
  void AddWorldDownloader();

  // --- Tools, in DebugSettingsTools.cpp
  void AddTools();
  void ShowTools();
  void AddMemoryReports();
  void AddRecorder();
  void AddShowcase();
  void AddReferences();
  void AddCPUAnalyzerPanel();
  ActionRecorder& Recorder() const;

  std::vector<std::function<void()>> _showFields;
  Engine::Ref<Engine::DropDown> _serversDropdown;
  FieldRef _serverIP;
  WorldDownloader _worldDownloader;
  ServerType _serverType = ServerType::Release;
  TestBlocksController _blocks;
  Engine::Ref<Engine::DropDown> _treeSide;
  int _sortingTestArraySize = 0, _sortingTestCyclesCount = 0;
};

}  // namespace Qel::Quarvo
