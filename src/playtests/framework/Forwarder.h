// A line to a program of this machine, for TCP and UDP, which a test can cut, silence and slow down. It works within
// the frames of the test and by its clock. Main thread.
//
//   Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
//   line.Slow(0.3, 20'000);
#pragma once

#include <memory>
#include <string>

#include "playtests/framework/PlaySession.h"

namespace Qel::Quarvo::PlayTests {

class Forwarder final : public FrameCompanion {
 public:
  struct Line {
    int To = 0;                    // the port on 127.0.0.1 to which it leads
    std::string At = "127.0.0.1";  // where programs find it; on this machine
    int Port = 0;                  // 0: any free one
  };
  explicit Forwarder(const Line& line);  // throws std::runtime_error when that place is taken
  ~Forwarder() override;

  int Port() const;

  void Cut();                                       // breaks connections, and refuses new ones
  void Silence();                                   // lets nothing through, and tells nobody
  void Slow(double delay, int bytesPerSecond = 0);  // s each way; 0 bytes: no limit. Datagrams are only late
  void Mend();  // like new; silenced connections go on with what was sent meanwhile, datagrams are lost

  void BeforeFrame() override;
  void AfterFrame() override { BeforeFrame(); }

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Quarvo::PlayTests
