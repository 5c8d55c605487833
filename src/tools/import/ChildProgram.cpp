/*
 * Starts a program with its standard output tied to a pipe, whose reading end the object owns. The
 * destructor closes that end, kills the program and waits for it, so no zombie is left.
 */
#include "tools/import/ChildProgram.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <stdexcept>

extern char** environ;

namespace Qel::Quarvo::Converter {

ChildProgram::ChildProgram(std::vector<std::string> words) {
  std::vector<char*> pointers;
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);
  int pipe[2];
  // Close-on-exec keeps both ends out of the child; the copy made by dup2 lacks that flag and
  // survives as its output.
  if (pipe2(pipe, O_CLOEXEC) < 0) throw std::runtime_error(std::strerror(errno));
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, pipe[1], STDOUT_FILENO);
  const int error = posix_spawnp(&_process, pointers[0], &actions, nullptr, pointers.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  // While our writing end stayed open, the reader would never see the end of the output.
  close(pipe[1]);
  _output = pipe[0];
  if (error == 0) return;
  close(_output);
  throw std::runtime_error("'" + words[0] + "' cannot be started: " + std::strerror(error));
}

ChildProgram::~ChildProgram() {
  close(_output);
  kill(_process, SIGKILL);
  while (waitpid(_process, nullptr, 0) < 0 && errno == EINTR) {
  }
}

}  // namespace Qel::Quarvo::Converter
