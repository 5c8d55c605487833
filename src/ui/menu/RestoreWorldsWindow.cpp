#include "ui/menu/RestoreWorldsWindow.h"

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/platform/Files.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

namespace fs = std::filesystem;
namespace Files = Engine::Files;

constexpr const char* UNFINISHED = "_restored";  // no list shows folders whose names begin like that

std::vector<std::string> FoldersIn(const fs::path& folder) {
  std::vector<std::string> names;
  if (folder.empty()) return names;
  for (std::string& name : Files::List(folder))
    if (!name.starts_with('_') && fs::is_directory(folder / name)) names.push_back(std::move(name));
  return names;
}

// The source goes when the whole copy stands in its place. Until then nobody takes it for a world.
bool Move(const fs::path& source, const fs::path& target) {
  const fs::path copy = target.parent_path() / UNFINISHED, used = source.parent_path() / UNFINISHED;
  Files::DeleteTree(copy);
  Files::DeleteTree(used);
  if (!Files::Copy(source, copy, true) || !Files::Move(copy, target)) return false;
  return Files::DeleteTree(Files::Move(source, used) ? used : source);
}

bool MoveAll(const fs::path& from, const fs::path& to, const std::string& ending) {
  for (const std::string& name : FoldersIn(from)) {
    std::string free = name;
    while (Files::Exists(to / free)) free += ending;
    if (Move(from / name, to / free)) continue;
    Core::DebugQel::LogError("The old world " + name + " cannot be restored");
    return false;
  }
  return true;
}

}  // namespace

void RestoreWorldsWindow::OnCreate() {
  BaseWindow::OnCreate();
  const std::pair<const char*, std::function<void()>> buttons[] = {
      {"Later", [this] { Hide(); }}, {"Restore", [this] { Restore(); }}, {"Never", [this] { Never(); }}};
  for (const auto& [name, run] : buttons) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(Engine::ObjectRef(&Object()), name, button);
    if (button) _clicks.push_back(button->Clicked.Subscribe(run));
  }
}

bool RestoreWorldsWindow::IsRestored() { return PrefsManager::I().RestoredWorlds.Get(); }
void RestoreWorldsWindow::SetIsRestored(bool value) { PrefsManager::I().RestoredWorlds.Set(value); }

void RestoreWorldsWindow::Show() {
  if (IsRestored() || LegacyFolder == PathHelper::WorldsSavePath() || FoldersIn(LegacyFolder).empty()) return;
  BaseWindow::Show();
}

void RestoreWorldsWindow::Never() {
  SetIsRestored(true);
  Hide();
}

void RestoreWorldsWindow::Restore() {
  if (std::exchange(_isRunning, true)) return;
  IServiceLocator& services = *IServiceLocator::Instance;
  const ILocalizationController& texts = *services.LocalizationController();
  services.LoadingScreen()->OpenBlocker(texts.GetDescription(UIElement::RestoreWorldLoading));
  auto move = [from = LegacyFolder, to = PathHelper::WorldsSavePath(),
               ending = texts.GetDescription(UIElement::RestoredWorldName)] {
    try {
      return MoveAll(from, to, ending);
    } catch (const std::exception& failure) {
      Core::DebugQel::LogException(failure);
      return false;
    }
  };
  auto end = [&services, self = Engine::Ref<RestoreWorldsWindow>(this)](bool isDone) {
    services.DataCache()->Invalidate();
    services.LoadingScreen()->Advance(LoadingScreenType::Blocker);
    SetIsRestored(isDone);
    if (!self) return;
    self->_isRunning = false;
    self->WorldsRestored.Raise(isDone);
    self->Hide();
  };
  Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(move), std::move(end));
}

}  // namespace Qel::Quarvo
