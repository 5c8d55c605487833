// Blocks on their way from cell to cell. Whoever starts a move owns its controller, and is told once when it is over;
// he may drop it inside that call. Without graphics a block moves just the same. Main thread.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IServiceLocator;

class IMovingBlockController {
 public:
  virtual ~IMovingBlockController() = default;

  // Starts the move. False: it cannot start, and no event follows.
  virtual bool Init(DimensionType dimension, Vector3i worldPos, BlockData block, IServiceLocator& container,
                    KitloCore::Direction direction) = 0;
  virtual void OnUpdated() = 0;        // every frame
  virtual void SetFallingBlock() = 0;  // it arrives at once: the world is saved, or its column leaves
};

// A block that a piston pushes one cell far. It takes along whoever stands in the way.
class IPushedBlockController : public IMovingBlockController {
 public:
  Engine::Event<Vector3i, Vector3i, BlockData, IPushedBlockController&>
      FallFinished;  // from, to; its owner sets it down
};

namespace PushedBlockControllerFactory {
using Creator = std::function<std::unique_ptr<IPushedBlockController>()>;
std::unique_ptr<IPushedBlockController> Get();
void Init(Creator creator);  // Get() makes another kind of controller from now on
}  // namespace PushedBlockControllerFactory

}  // namespace Qel::Quarvo
