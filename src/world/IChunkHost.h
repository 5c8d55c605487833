// What a column needs from the world that it stands in. Only src/world includes this.
#pragma once

#include "engine/base/Event.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class IServiceLocator;
class IWorld;

class IChunkHost {
 public:
  virtual IWorld& HostWorld() = 0;
  virtual IServiceLocator& Services() = 0;

  virtual void OnCellWritten(Chunk& chunk, int index, BlockData old) = 0;
  virtual void OnMeshWanted(Chunk& chunk) = 0;  // one of its chunklets has a reason to be drawn anew
  virtual void OnChunkRendered(Chunk& chunk) = 0;

 protected:
  ~IChunkHost() = default;
};

// Raises an event about a column. A handler that fails must not leave the column half placed, half drawn or half gone.
void Tell(Engine::Event<Chunk&>& event, Chunk& chunk);

}  // namespace Qel::Quarvo
