// The one implementation of IMeshBuilderUpdater; see there. Late in each frame what was asked for goes to the workers:
// one job for each column, with a snapshot of what it and its neighbours are then, and one for all that the player has
// just changed. What they bring back is shown at once if the player changed it, else a little in each frame.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "core/pools/ObjectPool.h"
#include "core/signals/Subscriptions.h"
#include "native/MeshMemory.h"
#include "render/chunklets/ChunkletObjects.h"
#include "shell/ports/IMeshBuilderUpdater.h"

namespace Qel::Core {
class IThreadProcessor;
}

namespace Qel::Quarvo {

class IServiceLocator;

class MeshBuilderUpdateController final : public IMeshBuilderUpdater {
 public:
  MeshBuilderUpdateController(IServiceLocator& container, Core::IThreadProcessor& jobs);
  ~MeshBuilderUpdateController() override;

  void AddChunkletToRender(Chunk& chunk, int chunkletIndex, bool isHighPriority, bool onlyLight) override;
  void StopRunning() override;
  IChunkletGo* GetChunkletGo() override;
  bool IsSettled() const override { return _requests.empty() && _running.empty() && !_objects.IsFading(); }

  ChunkletObjects& Objects() { return _objects; }

 private:
  struct Request {
    Chunk* Column;
    uint8_t Wanted, Urgent;  // a bit for each chunklet
  };
  struct Build;
  struct Running {
    Build* First;
    Core::JobRef Job;
  };

  void OnLateUpdate();
  void OnChunkDisposed(Chunk& chunk);
  Core::Pooled<Build> Prepare(Chunk& chunk, uint8_t chunklets);
  void Start(Core::Pooled<Build> first, Core::WorkClass work);
  void Finish(Core::Pooled<Build> first);
  void ShowFinished();
  void Show(Build& first);
  void CompleteUnseen(Chunk& chunk, uint8_t chunklets);

  IServiceLocator& _container;
  Core::IThreadProcessor& _jobs;
  ChunkletObjects _objects;
  std::vector<Request> _requests, _dispatched;
  std::vector<Running> _running;  // builds whose meshes are not shown yet
  std::deque<Core::Pooled<Build>> _finished;
  size_t _editedBytes = 0;  // of meshes shown since the last frame because the player changed a block
  Core::ObjectPool<Build> _builds;
  // Shared with builds that are still running when this dies.
  std::shared_ptr<Native::MeshMemory> _memory = std::make_shared<Native::MeshMemory>();
  bool _isStopped = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
