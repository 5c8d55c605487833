// Screens through which players share what they have built.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace Qel::Engine {
class InputField;
}

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;
class UIManager;

void RegisterSharing(UIManager& screens, IServiceLocator& container);

// What both screens for sharing worlds have in common. Main thread.
namespace WorldSharing {

void RefuseRareLetters(Engine::InputField& name);  // letters that no world may have in its name

// Renames a world. The name is kept with the world's id behind it, and written soon.
void RenameWorld(IServiceLocator& container, GameData& world, const std::string& name);

// Uploads a world, and tells the player how that ended; `done` comes before that. `isPlayed`: saves it first.
void Upload(IServiceLocator& container, std::shared_ptr<GameData> world, bool isPlayed,
            std::function<void(bool success)> done = {});

}  // namespace WorldSharing
}  // namespace Qel::Quarvo
