// The climate of a world in tiles: a single one, which only flat worlds fill. When it is there, the world may be made,
// and is told so. Main thread.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

class SphericalGenerator {
 public:
  struct nTile {
    float HeightValue = 0, HeatValue = 0, MoistureValue = 0;
  };

  explicit SphericalGenerator(IServiceLocator& container);

  const nTile& Tile() const { return _tile; }

 private:
  nTile _tile;
  std::shared_ptr<IServiceLocator*> _container;  // what is still to be told ends with it
};

}  // namespace Qel::Quarvo
