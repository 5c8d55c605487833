// An online service, adverts, the system's service for scores and a browser for the game, all of them made of paper.
// While this lives, every game that starts finds them. Main thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "shell/settings/Developer.h"
#include "tools/standin/StandIn.h"

namespace Qel::Quarvo::PlayTests {

class OnlineWorld {
 public:
  explicit OnlineWorld(bool keepsFiles = false);  // of what players share, for as long as the test
  ~OnlineWorld();
  OnlineWorld(const OnlineWorld&) = delete;

  Tools::StandIn Service;
  const std::vector<std::string>& OpenedAddresses() const;  // in the browser, since this was made

 private:
  class Browser;
  std::shared_ptr<Browser> _browser;
};

// What only those see who make the game, from its next start on.
struct DeveloperTools {
  DeveloperTools() { Developer::IsOn = true; }
  ~DeveloperTools() { Developer::IsOn = false; }
};

}  // namespace Qel::Quarvo::PlayTests
