#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class TileEntityManager;

// The managers of all kinds. In a tick they come in this order: first the hoppers.
void AddTileEntityManagers(TileEntityManager& hub, IServiceLocator& container);

}  // namespace Qel::Quarvo
