#include "render/mesh/MeshBuilderUpdateController.h"

#include <algorithm>
#include <bit>

#include "core/DebugQel.h"
#include "core/jobs/IThreadProcessor.h"
#include "engine/frame/Time.h"
#include "native/Mesher.h"
#include "network/INetworkContainer.h"
#include "render/chunklets/ChunkletGO.h"
#include "render/mesh/MeshBuilder.h"
#include "render/tables/GameMeshTables.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "world/Chunk.h"
#include "world/ColumnsAround.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Delegate;

// What a worker needs for some chunklets of one column, and what it makes of them.
struct MeshBuilderUpdateController::Build {
  Chunk* Column = nullptr;  // for the main thread only
  uint8_t Chunklets = 0;
  std::array<uint32_t, Chunk::CHUNKLET_COUNT> Numbers{};

  ColumnsAround Around;
  std::shared_ptr<const Native::CustomMeshes> Furniture;
  std::shared_ptr<Buffers> Free;
  bool SmoothLight = true, HasSky = true;

  std::array<Core::Pooled<Native::MeshBuffers>, Chunk::CHUNKLET_COUNT> Meshes;
  bool HasFailed = false;

  void OnPutToPool() {
    Around.Clear();  // whoever writes to these columns next need not copy them
    Furniture.reset();
    for (auto& mesh : Meshes) mesh.reset();
    HasFailed = false;
  }

  // On a worker.
  void Run(const Native::MeshTables& tables) {
    try {
      const Native::ColumnNeighbourhood columns = Around.View();
      for (uint32_t left = Chunklets; left; left &= left - 1) {
        const int i = std::countr_zero(left);
        Meshes[size_t(i)] = Free->Get();
        Native::MeshSection({.Columns = columns, .Section = i, .SmoothLight = SmoothLight, .HasSky = HasSky}, tables,
                            Furniture.get(), *Meshes[size_t(i)]);
      }
    } catch (...) {
      Core::DebugQel::LogCaught("The mesh of a column");
      HasFailed = true;
    }
    Around.Clear();
  }
};

MeshBuilderUpdateController::MeshBuilderUpdateController(IServiceLocator& container, Core::IThreadProcessor& jobs)
    : _container(container), _jobs(jobs), _objects(container) {
  GameMeshTables();  // before workers ask for them
  _container.VantorEvents()->OnLateUpdate.Add(Delegate<>::Bind<&MeshBuilderUpdateController::OnLateUpdate>(this));
  _container.World()->ChunkDisposed.Add(Delegate<Chunk&>::Bind<&MeshBuilderUpdateController::OnChunkDisposed>(this));
}

MeshBuilderUpdateController::~MeshBuilderUpdateController() {
  StopRunning();
  if (IWorld* world = _container.World())
    world->ChunkDisposed.Remove(Delegate<Chunk&>::Bind<&MeshBuilderUpdateController::OnChunkDisposed>(this));
}

void MeshBuilderUpdateController::StopRunning() {
  if (std::exchange(_isStopped, true)) return;
  if (IVantorEvents* clock = _container.VantorEvents())
    clock->OnLateUpdate.Remove(Delegate<>::Bind<&MeshBuilderUpdateController::OnLateUpdate>(this));
  _requests.clear();
  for (Running& running : _running) running.Job.Cancel();
  _running.clear();
}

IChunkletGo* MeshBuilderUpdateController::GetChunkletGo() { return _objects.Take(); }

void MeshBuilderUpdateController::AddChunkletToRender(Chunk& chunk, int index, bool isHighPriority, bool) {
  if (_isStopped) return;
  const auto bit = uint8_t(1 << index);
  // Requests for one column come one after the other.
  auto at = std::find_if(_requests.rbegin(), _requests.rend(), [&](const Request& r) { return r.Column == &chunk; });
  Request& request = at != _requests.rend() ? *at : _requests.emplace_back(&chunk, uint8_t(0), uint8_t(0));
  request.Wanted |= bit;
  if (isHighPriority) request.Urgent |= bit;
}

void MeshBuilderUpdateController::OnLateUpdate() {
  if (!_requests.empty()) {
    std::swap(_requests, _dispatched);
    const bool isRenderOff = _container.Network() && _container.Network()->IsRenderOff();
    for (const Request& request : _dispatched) {
      if (!request.Column->State().IsStable()) continue;
      if (isRenderOff) {
        CompleteUnseen(*request.Column, request.Wanted);
        continue;
      }
      if (request.Urgent) Start(*request.Column, request.Urgent, true);
      if (uint8_t others = request.Wanted & uint8_t(~request.Urgent)) Start(*request.Column, others, false);
    }
    _dispatched.clear();
  }
  _objects.OnFrame();
}

void MeshBuilderUpdateController::CompleteUnseen(Chunk& chunk, uint8_t chunklets) {
  static const Native::MeshBuffers NOTHING;
  for (uint32_t left = chunklets; left; left &= left - 1) {
    Chunklet& chunklet = chunk.Chunklets()[size_t(std::countr_zero(left))];
    chunklet.RenderChunklet(&NOTHING, chunklet.StartBuild(), false);
  }
}

void MeshBuilderUpdateController::Start(Chunk& chunk, uint8_t chunklets, bool isUrgent) {
  Core::Pooled<Build> build = _builds.Get();
  Build& b = *build;
  b.Column = &chunk;
  b.Chunklets = chunklets;
  for (uint32_t left = chunklets; left; left &= left - 1) {
    const auto i = size_t(std::countr_zero(left));
    b.Numbers[i] = chunk.Chunklets()[i].StartBuild();
    chunk.Chunklets()[i].MeshUpdatedTime = Engine::Time::Now();
  }
  b.Around.Take(chunk, true);
  b.Furniture = MeshBuilder::AllFurniture();
  b.Free = _buffers;
  b.HasSky = chunk.WorldPos().Dimension != DimensionType::Nether;
  b.SmoothLight = _objects.HasSmoothLight();

  const Vector2i place = chunk.WorldPos().Pos;
  const Core::WorkClass work = isUrgent                                 ? Core::WorkClass::Edited
                               : _objects.IsNear({place.x, 0, place.z}) ? Core::WorkClass::Near
                                                                        : Core::WorkClass::Mesh;
  const Native::MeshTables& tables = GameMeshTables();
  Core::JobRef job = _jobs.Compute(
      Core::WorkKey(work, place.x + 8, place.z + 8), [&b, &tables] { b.Run(tables); },
      [this, build = std::move(build)] { Finish(*build); });
  _running.push_back({&chunk, &b, std::move(job)});
}

void MeshBuilderUpdateController::Finish(Build& build) {
  auto running = std::find_if(_running.begin(), _running.end(), [&](const Running& r) { return r.What == &build; });
  if (running != _running.end()) {
    std::swap(*running, _running.back());
    _running.pop_back();
  }
  for (uint32_t left = build.Chunklets; left; left &= left - 1) {
    const auto i = size_t(std::countr_zero(left));
    build.Column->Chunklets()[i].RenderChunklet(build.HasFailed ? nullptr : build.Meshes[i].get(), build.Numbers[i],
                                                true);
  }
  ++MeshBuilder::VisibilityMaskVersion;
}

// What is under way for a column that leaves is no longer wanted.
void MeshBuilderUpdateController::OnChunkDisposed(Chunk& chunk) {
  std::erase_if(_requests, [&](const Request& request) { return request.Column == &chunk; });
  std::erase_if(_running, [&](Running& running) {
    if (running.Column != &chunk) return false;
    running.Job.Cancel();
    return true;
  });
}

}  // namespace Qel::Quarvo
