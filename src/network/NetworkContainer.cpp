#include "network/NetworkContainer.h"

#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"

namespace Qel::Quarvo {

void NetworkContainer::CreateWorld(GameData& gameData) {
  gameData.WorldData.SharedInfo.SharingType = SharedWorldSortType::None;
  if (_container.SaveManager()) _container.SaveManager()->SerializeWorld(gameData);
  _container.LoadGame();
}

}  // namespace Qel::Quarvo
