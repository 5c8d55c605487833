/*
 * Carries chunklets from a request to a mesh on the screen. Requests gather by column until the
 * late update, which takes a snapshot for each build and hands it to the workers. Finished builds
 * come back through Finish: those of the player are shown right there, the others wait in a queue
 * that is emptied within a number of bytes for each frame. A build stays listed in _running until
 * it is shown, which is how a column that leaves finds the builds that still point to it.
 */
#include "render/mesh/MeshBuilderUpdateController.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>

#include "blocks/looks/GameMeshTables.h"
#include "core/DebugQel.h"
#include "core/jobs/IThreadProcessor.h"
#include "engine/frame/Time.h"
#include "native/Mesher.h"
#include "render/chunklets/ChunkletGO.h"
#include "render/chunklets/WorldCuller.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "world/Chunk.h"
#include "world/ColumnsAround.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::WorkClass;

static constexpr size_t BYTES_A_FRAME = 2 << 20;  // more would be felt while flying

static Vector3i CornerOf(const Chunk& chunk) { return {chunk.WorldPos().Pos.x, 0, chunk.WorldPos().Pos.z}; }

// Each worker takes room for a dense forest with his first mesh, instead of more and more as the land gets denser.
static Native::MeshBuffers WithRoom() {
  // Four corners to a face make 32768 vertices, half of what Run lets a worker keep.
  constexpr size_t FACES = 8192;
  Native::MeshBuffers mesh;
  mesh.Positions.assign(4 * FACES, {});
  mesh.Colors.assign(4 * FACES, {});
  mesh.Uvs.assign(4 * FACES, {});
  for (auto& list : mesh.Indices) list.reserve(12 * FACES);  // most of them stay empty, and then cost nothing
  return mesh;
}

// What a worker needs for some chunklets of one column, and what it makes of them.
struct MeshBuilderUpdateController::Build {
  Chunk* Column = nullptr;   // for the main thread only; null when it has left
  Core::Pooled<Build> Next;  // build of another column that the same job runs next
  uint8_t Chunklets = 0;
  // Only the entries whose bit is set in Chunklets count; the others may be left from an earlier
  // use of this pooled build.
  std::array<uint32_t, Chunk::CHUNKLET_COUNT> Numbers{};

  ColumnsAround Around;
  std::shared_ptr<const Native::CustomMeshes> Furniture;
  std::shared_ptr<Native::MeshMemory> Memory;
  bool SmoothLight = true, HasSky = true;
  // Start sets it on the first build of a chain, and it is read only there; the others may carry
  // an old value.
  bool IsEdit = false;  // of the player

  std::array<std::optional<Native::MeshBuffers>, Chunk::CHUNKLET_COUNT> Meshes;
  bool HasFailed = false;

  // Column, Chunklets and Numbers are left as they are, because Prepare writes them anew. Dropping
  // Next lets go of the rest of the chain.
  void OnPutToPool() {
    Around.Clear();  // releases the shared cells, so that the next change of the columns copies nothing
    Furniture.reset();
    for (auto& mesh : Meshes) mesh.reset();
    HasFailed = false;
    Next.reset();
  }

  size_t DrawnBytes() const {
    size_t bytes = 0;
    for (const auto& mesh : Meshes) bytes += mesh ? mesh->DrawnBytes() : 0;
    return bytes;
  }

  // Builds the meshes, on a worker.
  void Run(const Native::MeshTables& tables) {
    // Vertices. A street of furniture has many times more: each worker would keep the room for that.
    constexpr size_t MOST_KEPT = 65536;
    // An exception ends here as a flag. Show then passes null for all chunklets of this build,
    // even for those whose mesh was done before the failure.
    try {
      // Made at the first build that runs on a thread and used again by later ones. It stands
      // inside the try, so that running out of memory here is caught as well.
      static thread_local Native::MeshBuffers mesh = WithRoom();
      const Native::ColumnNeighbourhood columns = Around.View();
      // Each step clears the lowest set bit: 0b1010 gives chunklet 1, then chunklet 3.
      for (uint32_t left = Chunklets; left; left &= left - 1) {
        const int i = std::countr_zero(left);
        Native::MeshSection({.Columns = columns, .Section = i, .SmoothLight = SmoothLight, .HasSky = HasSky}, tables,
                            Furniture.get(), mesh);
        mesh.Seal();
        // Up to the limit the buffers stay with the worker for his next mesh. A larger mesh takes
        // them along, and the worker needs new room before he goes on.
        if (mesh.Positions.size() <= MOST_KEPT) {
          Meshes[size_t(i)].emplace(mesh, *Memory);
        } else {
          Meshes[size_t(i)].emplace(std::move(mesh));
          mesh = WithRoom();
        }
      }
    } catch (...) {
      Core::DebugQel::LogCaught("The mesh of a column");
      HasFailed = true;
    }
    // Done after a failure too. The build may wait long in the queue, and must not hold the shared
    // cells of its neighbours meanwhile.
    Around.Clear();
  }
};

MeshBuilderUpdateController::MeshBuilderUpdateController(IServiceLocator& container, Core::IThreadProcessor& jobs)
    : _container(container), _jobs(jobs), _objects(container) {
  GameMeshTables();  // before workers ask for them
  _subscriptions.Add<&MeshBuilderUpdateController::OnLateUpdate>(_container.VantorEvents()->OnLateUpdate, this);
  _subscriptions.Add<&MeshBuilderUpdateController::OnChunkDisposed>(_container.World()->ChunkDisposed, this);
}

MeshBuilderUpdateController::~MeshBuilderUpdateController() { StopRunning(); }

void MeshBuilderUpdateController::StopRunning() {
  // The destructor comes here again after an earlier call, and then nothing is left to do.
  if (std::exchange(_isStopped, true)) return;
  _subscriptions.Clear();
  _requests.clear();
  for (Running& running : _running) running.Job.Cancel();
  _running.clear();
  _finished.clear();
}

IChunkletGo* MeshBuilderUpdateController::GetChunkletGo() { return _objects.Take(); }

// The last argument is not used: a request for light alone builds the whole mesh. The index must
// be below 8, as the masks have one byte.
void MeshBuilderUpdateController::AddChunkletToRender(Chunk& chunk, int index, bool isHighPriority, bool) {
  if (_isStopped) return;
  const auto bit = uint8_t(1 << index);
  // Requests for one column come one after the other.
  auto at = std::find_if(_requests.rbegin(), _requests.rend(), [&](const Request& r) { return r.Column == &chunk; });
  // Asking twice for a chunklet sets the same bit, so it is built once. Urgent bits are also set
  // in Wanted, on which the split in OnLateUpdate relies.
  Request& request = at != _requests.rend() ? *at : _requests.emplace_back(&chunk, uint8_t(0), uint8_t(0));
  request.Wanted |= bit;
  if (isHighPriority) request.Urgent |= bit;
}

void MeshBuilderUpdateController::OnLateUpdate() {
  if (!_requests.empty()) {
    // Requests that arrive while the loop runs go to the other list and wait for the next frame,
    // so the list being walked does not change.
    std::swap(_requests, _dispatched);
    const bool isRenderOff = _container.Network() && _container.Network()->IsRenderOff();
    const bool isEdit = std::ranges::any_of(_dispatched, [](const Request& request) { return request.Urgent != 0; });
    Core::Pooled<Build> edited;
    for (const Request& request : _dispatched) {
      Chunk& chunk = *request.Column;
      // The request is dropped here, not kept for a later frame.
      if (!chunk.State().IsStable()) continue;
      if (isRenderOff) {
        CompleteUnseen(chunk, request.Wanted);
        continue;
      }
      // What the player changes is shown in one go, with the light around it: no hole opens between two columns.
      const bool isAround = isEdit && chunk.IsRendered() && _objects.IsNear(CornerOf(chunk));
      // With Wanted 0b0110 and Urgent 0b0010, a rendered column nearby gets both chunklets at once
      // during an edit. Otherwise chunklet 1 goes with the edit and chunklet 2 into a job of its
      // own.
      const uint8_t atOnce = isAround ? request.Wanted : request.Urgent, others = request.Wanted & uint8_t(~atOnce);
      if (atOnce) {
        Core::Pooled<Build> build = Prepare(chunk, atOnce);
        // The chain so far is hung behind the new build, which becomes its head. One job then runs
        // them all, and they are shown together.
        build->Next = std::move(edited);
        edited = std::move(build);
      }
      if (others) Start(Prepare(chunk, others), _objects.IsNear(CornerOf(chunk)) ? WorkClass::Near : WorkClass::Mesh);
    }
    if (edited) Start(std::move(edited), WorkClass::Edited);
    _dispatched.clear();
  }
  ShowFinished();
  _objects.OnFrame();
}

// Gives each chunklet an empty mesh under a fresh build number, without any job, so that it counts
// as built although nothing is drawn.
void MeshBuilderUpdateController::CompleteUnseen(Chunk& chunk, uint8_t chunklets) {
  static const Native::MeshBuffers NOTHING;
  for (uint32_t left = chunklets; left; left &= left - 1) {
    Chunklet& chunklet = chunk.Chunklets()[size_t(std::countr_zero(left))];
    chunklet.RenderChunklet(&NOTHING, chunklet.StartBuild(), false);
  }
}

Core::Pooled<MeshBuilderUpdateController::Build> MeshBuilderUpdateController::Prepare(Chunk& chunk, uint8_t chunklets) {
  Core::Pooled<Build> build = _builds.Get();
  Build& b = *build;
  b.Column = &chunk;
  b.Chunklets = chunklets;
  for (uint32_t left = chunklets; left; left &= left - 1) {
    const auto i = size_t(std::countr_zero(left));
    // Show hands this number back with the mesh, which tells RenderChunklet which build the mesh
    // belongs to.
    b.Numbers[i] = chunk.Chunklets()[i].StartBuild();
    chunk.Chunklets()[i].MeshUpdatedTime = Engine::Time::Now();
  }
  b.Around.TakeLit(chunk);
  // Models added after this point reach only later builds.
  b.Furniture = MeshBuilder::AllFurniture();
  b.Memory = _memory;
  b.HasSky = chunk.WorldPos().Dimension != DimensionType::Nether;
  b.SmoothLight = _objects.HasSmoothLight();
  return build;
}

void MeshBuilderUpdateController::Start(Core::Pooled<Build> first, WorkClass work) {
  // The pointer is taken before the chain moves into the closing callback. That callback owns the
  // chain, so the worker and _running can do with a plain pointer.
  Build* build = first.get();
  build->IsEdit = work == WorkClass::Edited;
  const Vector3i corner = CornerOf(*build->Column);
  const Native::MeshTables& tables = GameMeshTables();
  // The place in the key is that of the first column, also when the chain holds several.
  Core::JobRef job = _jobs.Compute(
      Core::WorkKey(work, corner.x + 8, corner.z + 8),
      [build, &tables] {
        for (Build* b = build; b; b = b->Next.get()) b->Run(tables);
      },
      [this, first = std::move(first)]() mutable { Finish(std::move(first)); });
  _running.push_back({build, std::move(job)});
}

void MeshBuilderUpdateController::Finish(Core::Pooled<Build> first) {
  if (!first->IsEdit) return _finished.push_back(std::move(first));
  // The bytes of an edit count against the next ShowFinished, so queued meshes give way to it.
  for (const Build* build = first.get(); build; build = build->Next.get()) _editedBytes += build->DrawnBytes();
  Show(*first);
}

void MeshBuilderUpdateController::ShowFinished() {
  const bool isLoading = !_container.World()->IsWorldBuilded();  // nobody sees how long a frame takes
  for (size_t sent = std::exchange(_editedBytes, 0); !_finished.empty(); _finished.pop_front()) {
    const size_t next = _finished.front()->DrawnBytes();
    // The first build passes whatever its size, or one above 2 MiB would block the queue for good.
    // After 1.5 MiB, one of 1 MiB waits for the next frame.
    if (!isLoading && sent > 0 && sent + next > BYTES_A_FRAME) return;
    Show(*_finished.front());
    sent += next;
  }
}

void MeshBuilderUpdateController::Show(Build& first) {
  // The entry is missing when all columns of the chain have left; their pointers are null then,
  // and the loop below shows nothing. The order of the list has no meaning, so the last entry may
  // fill the gap.
  auto running = std::ranges::find(_running, &first, &Running::First);
  if (running != _running.end()) {
    std::swap(*running, _running.back());
    _running.pop_back();
  }
  bool hasViewChanged = false;
  for (Build* build = &first; build; build = build->Next.get()) {
    for (uint32_t left = build->Column ? build->Chunklets : 0; left; left &= left - 1) {
      const auto i = size_t(std::countr_zero(left));
      Chunklet& chunklet = build->Column->Chunklets()[i];
      const auto before = std::pair(chunklet.VisibilityMask, chunklet.ChunkletGo());
      // Run has filled the mesh for each set bit unless HasFailed is set, so the optional holds a
      // value here.
      chunklet.RenderChunklet(build->HasFailed ? nullptr : &*build->Meshes[i], build->Numbers[i], true);
      hasViewChanged |= before != std::pair(chunklet.VisibilityMask, chunklet.ChunkletGo());
    }
  }
  if (!hasViewChanged) return;
  // Raised once for the whole chain, however many chunklets changed.
  ++MeshBuilder::VisibilityMaskVersion;
  if (first.IsEdit && _container.WorldCuller()) _container.WorldCuller()->LookAgain();
}

// What is under way for a column that leaves is no longer wanted.
void MeshBuilderUpdateController::OnChunkDisposed(Chunk& chunk) {
  std::erase_if(_requests, [&](const Request& request) { return request.Column == &chunk; });
  std::erase_if(_running, [&](Running& running) {
    bool isWanted = false;
    for (Build* build = running.First; build; build = build->Next.get()) {
      // Builds that wait in _finished are still in _running, so their pointers are cleared here
      // too. The job of a chain goes on as long as one of its columns is left.
      if (build->Column == &chunk) build->Column = nullptr;
      isWanted |= build->Column != nullptr;
    }
    if (!isWanted) running.Job.Cancel();
    return !isWanted;
  });
}

}  // namespace Qel::Quarvo
