// Actions on worlds for the screens of the menu. A failure is told to the player, and leaves him in the menu. Main
// thread.
#pragma once

#include <functional>
#include <string>

#include "core/jobs/IThreadTask.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;
struct WorldData;

namespace MenuWorlds {

// Whether a saved world stands among the player's own. Those that he has downloaded do so only without an online
// service, because the catalogue then has no tab for them: he may have built in them.
bool IsOwn(const IServiceLocator& container, const WorldData& world);

void EnterSaved(IServiceLocator& container, const GameData& listed);  // as it stands on disk now
void EnterNew(IServiceLocator& container, WorldHelper::NewWorld wish, Analytics::CreateWorldSource source);

void AskToDelete(const GameData& world, std::function<void()> run, std::function<void()> stay = {});
// Deletes a world with everything in its folder. `done` runs when the list of worlds knows it too; not when the world
// could not be deleted.
void Delete(IServiceLocator& container, const GameData& world, std::function<void()> done);

// When a world was last played, as "2031-04-17 18:05" in every language. `localTicks` is the player's local time.
std::string WhenPlayed(int64_t localTicks);

// Loads the picture that was taken when that world was left: read on a worker, and made as wide as it is wanted. Null:
// there is none. Cancel the job with whatever shows it.
Core::JobRef LoadPicture(int worldId, int width, std::function<void(Engine::TexturePtr)> done);
// Loads the picture of any world, for those of the catalogue from there.
Core::JobRef LoadPicture(IServiceLocator& container, const GameData& world, KitloCore::SharedWorldSortType category,
                         int width, std::function<void(Engine::TexturePtr)> done);

}  // namespace MenuWorlds
}  // namespace Qel::Quarvo
