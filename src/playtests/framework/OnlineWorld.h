// An online service, adverts, the system's service for scores and a browser for the game, all of them made of paper.
// While this lives, every game that starts finds them. Main thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "shell/settings/Developer.h"
#include "tools/standin/OnlineService.h"

namespace Qel::Quarvo::PlayTests {

class OnlineWorld {
 public:
  explicit OnlineWorld(bool keepsFiles = false);  // keeps what players share, until the test ends
  ~OnlineWorld();
  OnlineWorld(const OnlineWorld&) = delete;

  Tools::OnlineService Service;
  const std::vector<std::string>& OpenedAddresses() const;  // addresses that the browser was asked for

 private:
  class Browser;
  std::shared_ptr<Browser> _browser;
};

// Shows the tools of the game's developers, from its next start on.
struct DeveloperTools {
  DeveloperTools() { Developer::IsOn = true; }
  ~DeveloperTools() { Developer::IsOn = false; }
};

}  // namespace Qel::Quarvo::PlayTests
