// The way from the menu into a world, the same for every screen and for the command line. Main thread.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "persistence/worlds/WorldHelper.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

namespace WorldEntry {

std::shared_ptr<GameData> MakeNew(IServiceLocator& container, WorldHelper::NewWorld wish);  // nothing is saved yet
// The record of a saved world as it stands on disk now; `listed` is one of DataCache's. Throws what is wrong with it.
std::shared_ptr<GameData> ReadSaved(IServiceLocator& container, const GameData& listed);
// The saved world of that name that was played last, or with an empty name the last one of all. Null: there is none.
std::shared_ptr<GameData> FindSaved(IServiceLocator& container, std::string_view name);

void Enter(IServiceLocator& container, std::shared_ptr<GameData> world);  // new ones are written first

}  // namespace WorldEntry
}  // namespace Qel::Quarvo
