// The climate of a world, as a single tile. Only flat worlds fill it, and raise WorldPreGenerationFinished then. Main
// thread.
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
  std::shared_ptr<IServiceLocator*> _container;  // expires with this object, which cancels the scheduled event
};

}  // namespace Qel::Quarvo
