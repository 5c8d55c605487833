// Made once for a player who enters a survival world. He begins with empty hands, so it gives him nothing.
#pragma once

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

class SurvivalBackpackFiller {
 public:
  SurvivalBackpackFiller(IPlayerController& /*player*/, IServiceLocator& /*container*/) {}
};

}  // namespace Qel::Quarvo
