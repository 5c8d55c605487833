// The pack of a world: its files, its furniture, its picture.
#pragma once

#include "content/packs/PackController.h"
#include "shell/GameData.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PackControllerWorld final : public PackController<GameData> {
 public:
  explicit PackControllerWorld(IServiceLocator& container) : _container(container) {}

  // `forEditor`: the saved world is marked as one that came with the game, too.
  InfoData Pack(const GameData& data, bool forEditor, bool caching) override;

 protected:
  Path GetDataDirectoryPath(const GameData& data, bool caching) const override;

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
