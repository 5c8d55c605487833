// Another program, whose output is read as it comes. It ends with this object at the latest. Main thread.
#pragma once

#include <sys/types.h>

#include <span>
#include <string>
#include <vector>

namespace Qel::Quarvo::Converter {

class ChildProgram {
 public:
  explicit ChildProgram(std::vector<std::string> words);  // its name, then its arguments; std::runtime_error
  ~ChildProgram();
  ChildProgram(const ChildProgram&) = delete;

  int Output() const { return _output; }  // file descriptor of its standard output

 private:
  pid_t _process = -1;
  int _output = -1;
};

}  // namespace Qel::Quarvo::Converter
