// A further program that a test has started. It ends with this object at the latest, and with the test's own process.
// Main thread.
#pragma once

#include <sys/types.h>

#include <filesystem>
#include <string>
#include <vector>

#include "kitlo/net/Socket.h"
#include "playtests/framework/PlaySession.h"

namespace Qel::Quarvo::PlayTests {

class OtherProgram : public FrameCompanion {
 public:
  // Starts a program. A name without a folder is looked for beside the test's own program. What it prints goes into the
  // file `log`; it finds `inherited` as handle INHERITED.
  static constexpr int INHERITED = 3;
  OtherProgram(const std::filesystem::path& program, const std::vector<std::string>& arguments,
               const std::filesystem::path& log, const KitloCore::Socket& inherited = {});
  ~OtherProgram() override;
  OtherProgram(const OtherProgram&) = delete;

  void Kill();  // kills it, as if its machine had died
  void Halt();  // stops it; its connections stay open
  void GoOn();
  bool IsHalted() const { return _isHalted; }
  bool IsRunning();
  std::string FirstLine(double seconds = 20) const;  // waits for its first printed line; s of the machine's clock
  std::string End() const;                           // tells how it ended: "ended with 1"; empty: it runs

 private:
  void Note(int status);

  const std::filesystem::path _log;
  pid_t _process = -1;
  bool _isHalted = false;
  std::string _end;
};

}  // namespace Qel::Quarvo::PlayTests
