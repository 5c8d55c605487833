/*
 * Runs a child process by fork and exec and follows it with signals and waitpid until its end is
 * known. The constructor prepares all it needs before the fork and enters the object in the
 * current session; the destructor takes it out again, then kills the child. Whichever call
 * collects the exit status hands it to Note, which fills `_end`. From then on the process counts
 * as gone, and its id gets no further signals.
 */
#include "playtests/framework/OtherProgram.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstring>
#include <fstream>
#include <thread>

#include "playtests/framework/Assert.h"

namespace Qel::Quarvo::PlayTests {

using std::string;
namespace fs = std::filesystem;

OtherProgram::OtherProgram(const fs::path& program, const std::vector<string>& arguments, const fs::path& log,
                           const KitloCore::Socket& inherited)
    : _log(log) {
  const fs::path path =
      program.has_parent_path() ? program : fs::read_symlink("/proc/self/exe").parent_path() / program;
  // Built before the fork, because the child must not allocate memory. The pointers lead into
  // these strings, so the list must not change after them.
  std::vector<string> words = {path.string()};
  words.insert(words.end(), arguments.begin(), arguments.end());
  std::vector<char*> pointers;
  for (string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);

  const KitloCore::Socket output(open(log.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0666));
  _process = fork();
  if (_process < 0) KitloCore::ThrowSocketError("fork");
  if (_process > 0) {
    PlaySession::Current().Add(*this);
    return;
  }
  // Only plain system calls from here on, because other threads may have held locks.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  dup2(output.Handle(), STDOUT_FILENO);
  dup2(output.Handle(), STDERR_FILENO);
  // A dup2 onto the same handle does nothing and would leave close-on-exec set, so the flag is
  // cleared by hand.
  if (inherited.Handle() == INHERITED)
    fcntl(INHERITED, F_SETFD, 0);
  else if (inherited)
    dup2(inherited.Handle(), INHERITED);
  // Closes from 4 up when a socket is passed on, otherwise from 3 up.
  close_range(inherited ? INHERITED + 1 : INHERITED, ~0U, 0);
  execv(path.c_str(), pointers.data());
  _exit(127);
}

OtherProgram::~OtherProgram() {
  PlaySession::Current().Remove(*this);
  Kill();
}

void OtherProgram::Kill() {
  if (!IsRunning()) return;
  kill(_process, SIGKILL);
  int status = 0;
  while (waitpid(_process, &status, 0) < 0 && errno == EINTR) {
  }
  Note(status);
}

void OtherProgram::Halt() {
  if (!IsRunning() || _isHalted) return;
  kill(_process, SIGSTOP);
  int status = 0;
  // Waits until the stop has taken effect. The process may have died instead, and then its status
  // is noted here.
  while (waitpid(_process, &status, WUNTRACED) < 0 && errno == EINTR) {
  }
  WIFSTOPPED(status) ? void(_isHalted = true) : Note(status);
}

void OtherProgram::GoOn() {
  if (std::exchange(_isHalted, false)) kill(_process, SIGCONT);
}

bool OtherProgram::IsRunning() {
  int status = 0;
  if (_end.empty() && waitpid(_process, &status, WNOHANG) == _process) Note(status);
  return _end.empty();
}

string OtherProgram::End() const { return _end; }

string OtherProgram::FirstLine(double seconds) const {
  const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
  // A line counts only with its line break: a half-written one reaches the end of the file and is
  // read again 5 ms later.
  for (string line; std::chrono::steady_clock::now() < end; std::this_thread::sleep_for(std::chrono::milliseconds(5)))
    if (std::ifstream file(_log); std::getline(file, line) && !file.eof()) return line;
  throw AssertionFailed("Nothing is in " + _log.string());
}

void OtherProgram::Note(int status) {
  _isHalted = false;
  _end = WIFSIGNALED(status) ? "was ended by " + string(strsignal(WTERMSIG(status)))
                             : "ended with " + std::to_string(WEXITSTATUS(status));
}

}  // namespace Qel::Quarvo::PlayTests
