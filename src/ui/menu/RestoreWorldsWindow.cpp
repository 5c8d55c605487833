/*
 * Offers to move worlds from an old folder into the present one, and does it on a worker. Each
 * world is copied under a marked name, then its source is renamed to the marked name, and only
 * then does the copy get its final name and the source get deleted. The names on disk thus tell
 * how far a move has come, and an interrupted one can go on at the next try. The result is stored
 * in the preferences, so a finished restore is not offered again.
 */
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

constexpr std::string_view UNFINISHED = "_restored";  // no list shows folders whose names begin like that

std::vector<std::string> FoldersIn(const fs::path& folder) {
  std::vector<std::string> names;
  // No old folder is known, which counts as no worlds.
  if (folder.empty()) return names;
  for (std::string& name : Files::List(folder))
    if (fs::is_directory(folder / name)) names.push_back(std::move(name));
  return names;
}

std::string Unfinished(const std::string& name) { return std::string(UNFINISHED) + name; }

// Finishes the move of a world. Its source has been renamed, so the copy is whole and may take its place. If the
// program ends before that is done, the next try goes on here.
bool Finish(const fs::path& from, const fs::path& to, const std::string& name, const std::string& ending) {
  const fs::path copy = to / Unfinished(name);
  // The ending is added until the name is free: if "Cave" is taken, "Cave" plus the ending is
  // tried, then "Cave" with the ending twice. An existing world is not overwritten.
  std::string free = name;
  while (Files::Exists(to / free)) free += ending;
  // The copy may be missing because an earlier try had already moved it and stopped before the
  // next line. Then just the source is left to delete.
  if (Files::Exists(copy) && !Files::Move(copy, to / free)) return false;
  return Files::DeleteTree(from / Unfinished(name));
}

bool Move(const fs::path& from, const fs::path& to, const std::string& name, const std::string& ending) {
  // A marked source has a whole copy, so it must not be copied again. "_restoredCave" loses its 9
  // leading characters and goes on as "Cave".
  if (name.starts_with(UNFINISHED)) return Finish(from, to, name.substr(UNFINISHED.size()), ending);
  const fs::path copy = to / Unfinished(name);
  // Clears what an interrupted copy left behind. The source still has its own name here, so it is
  // the one that counts.
  Files::DeleteTree(copy);
  // The order matters: renaming the source before the copy is whole would make the next try take a
  // partial copy for a finished one.
  if (Files::Copy(from / name, copy, true) && Files::Move(from / name, from / Unfinished(name)))
    return Finish(from, to, name, ending);
  Files::DeleteTree(copy);
  return false;
}

bool MoveAll(const fs::path& from, const fs::path& to, const std::string& ending) {
  // Stops at the first world that fails. Those already moved stay moved, and the rest wait in the
  // old folder for another try.
  for (const std::string& name : FoldersIn(from)) {
    if (Move(from, to, name, ending)) continue;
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
  // If both folders are the same there is nothing to move, and trying would copy worlds next to
  // themselves.
  if (IsRestored() || LegacyFolder == PathHelper::WorldsSavePath() || FoldersIn(LegacyFolder).empty()) return;
  BaseWindow::Show();
}

void RestoreWorldsWindow::Never() {
  // Uses the same flag as a finished restore, so the window does not come back. "Later" leaves the
  // flag alone.
  SetIsRestored(true);
  Hide();
}

void RestoreWorldsWindow::Restore() {
  // A second press while the worker is busy does nothing; two moves at once would work on the same
  // folders.
  if (std::exchange(_isRunning, true)) return;
  IServiceLocator& services = *IServiceLocator::Instance;
  const ILocalizationController& texts = *services.LocalizationController();
  services.LoadingScreen()->OpenBlocker(texts.GetDescription(UIElement::RestoreWorldLoading));
  // Paths and text are fetched here and captured by value, so the worker does not touch the window
  // or the services for them.
  auto move = [from = LegacyFolder, to = PathHelper::WorldsSavePath(),
               ending = texts.GetDescription(UIElement::RestoredWorldName)] {
    try {
      return MoveAll(from, to, ending);
    } catch (const std::exception& failure) {
      Core::DebugQel::LogException(failure);
      return false;
    }
  };
  // The window may be gone by now. The cache, blocker and preference are therefore dealt with
  // first, without it; `self` is tested before the window is told.
  auto end = [&services, self = Engine::Ref<RestoreWorldsWindow>(this)](bool isDone) {
    services.DataCache()->Invalidate();
    services.LoadingScreen()->Advance(LoadingScreenType::Blocker);
    // A failure stores false, so the window can offer the remaining worlds again.
    SetIsRestored(isDone);
    if (!self) return;
    self->_isRunning = false;
    self->WorldsRestored.Raise(isDone);
    self->Hide();
  };
  Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(move), std::move(end));
}

}  // namespace Qel::Quarvo
