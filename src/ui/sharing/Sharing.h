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

// What both screens for worlds do alike. Main thread.
namespace WorldSharing {

void RefuseRareLetters(Engine::InputField& name);  // those that no world may have in its name

// With the world's id behind it, as names are kept. It is written soon.
void Rename(IServiceLocator& container, GameData& world, const std::string& name);

// Uploads it, and tells the player how that ended; `done` comes before that. `isPlayed`: saved first.
void Upload(IServiceLocator& container, std::shared_ptr<GameData> world, bool isPlayed,
            std::function<void(bool success)> done = {});

}  // namespace WorldSharing
}  // namespace Qel::Quarvo
