// Opens the running world to friends, and closes it again: the one place where the sort of a running game changes.
// Main thread.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;

// Before that, liquids and moving blocks come to rest in a save of the world, so that nobody gets half a stream or half
// a piston. Then GameRules changes, and EventManager::GameRulesChanged tells everybody. Afterwards what rested goes on.
void ShareGame(IServiceLocator& container, bool isShared);

}  // namespace Qel::Quarvo
