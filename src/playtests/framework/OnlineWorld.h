// An online service, a shop page and adverts for the game, all of them made of paper. While this lives, every game that
// starts finds them. Main thread.
#pragma once

#include "tools/standin/StandIn.h"

namespace Qel::Quarvo::PlayTests {

class OnlineWorld {
 public:
  OnlineWorld();
  ~OnlineWorld();
  OnlineWorld(const OnlineWorld&) = delete;

  Tools::StandIn Service;
};

}  // namespace Qel::Quarvo::PlayTests
