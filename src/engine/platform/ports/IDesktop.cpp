/*
 * Opens web addresses through SDL and lets the player pick a file by running zenity or kdialog as
 * a child process. PickFile takes the command from DialogCommand, RunDialog starts it and reads
 * its output through a pipe, and the first printed line goes to the callback as a path, all inside
 * the call.
 */
#include "engine/platform/ports/IDesktop.h"

#include <SDL_events.h>
#include <SDL_misc.h>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Qel::Engine {

bool SystemDesktop::OpenAddress(const std::string& address) {
  bool isWeb = address.starts_with("https://") || address.starts_with("http://");
  return isWeb && SDL_OpenURL(address.c_str()) == 0;
}

namespace {

// The command that opens a file dialog on one of the two usual desktops; empty when there is none.
std::vector<std::string> DialogCommand(const std::vector<std::string>& filters) {
  std::string patterns;
  for (const std::string& ending : filters) patterns += (patterns.empty() ? "*." : " *.") + ending;
  for (const char* folder : {"/usr/bin/", "/usr/local/bin/"}) {
    if (access((std::string(folder) + "zenity").c_str(), X_OK) == 0)
      return {std::string(folder) + "zenity", "--file-selection", "--title=Open File", "--file-filter=" + patterns};
    if (access((std::string(folder) + "kdialog").c_str(), X_OK) == 0)
      return {std::string(folder) + "kdialog", "--getopenfilename", ".", patterns};
  }
  return {};
}

// Runs a dialog and returns what it prints. The window goes on taking events, so that it does not seem to hang.
std::string RunDialog(std::vector<std::string> command) {
  int ends[2];
  // The child keeps neither end of this pipe, only the copy that adddup2 makes as its standard
  // output.
  if (pipe2(ends, O_CLOEXEC) != 0) return {};
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t dialog = 0;
  const bool isRunning = posix_spawn(&dialog, arguments[0], &actions, nullptr, arguments.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  // With our writing end still open, read would never report the end of the output, and the loop
  // below would not finish.
  close(ends[1]);
  std::string printed;
  for (bool isOpen = isRunning; isOpen;) {
    pollfd waiting{ends[0], POLLIN, 0};
    SDL_PumpEvents();
    // Waits 50 ms at most, so a silent dialog still leaves events pumped about 20 times a second.
    if (poll(&waiting, 1, 50) <= 0) continue;
    char text[4096];
    const ssize_t count = read(ends[0], text, sizeof text);
    isOpen = count > 0;
    if (isOpen) printed.append(text, size_t(count));
  }
  close(ends[0]);
  // Collects the ended child, which would otherwise stay as a zombie.
  if (isRunning) waitpid(dialog, nullptr, 0);
  return printed.substr(0, printed.find('\n'));
}

}  // namespace

bool SystemDesktop::CanPickFile() const { return !DialogCommand({}).empty(); }

void SystemDesktop::PickFile(const std::vector<std::string>& filters,
                             std::function<void(const std::filesystem::path&)> done) {
  const std::vector<std::string> command = DialogCommand(filters);
  const std::string chosen = command.empty() ? "" : RunDialog(command);
  if (done) done(chosen);
}

}  // namespace Qel::Engine
