/*
 * Follows light changes along two routes. Small edits are queued by dimension and flooded straight
 * into the live columns, while new or unsettled columns go to _waiting and are computed as jobs on
 * a snapshot of nine columns. Run handles edits first, because they may put columns into _waiting,
 * and then starts the columns that are ready. Finish compares the snapshot with the world as it is
 * now and either applies the result or queues the column again. The flags and counters in each
 * chunk's _light tie these steps together.
 */
#include "world/light/WorldLight.h"

#include <algorithm>
#include <chrono>

#include "blocks/BlockTraitsTable.h"
#include "engine/frame/Time.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/IMultiplayerMode.h"
#include "world/ColumnsAround.h"
#include "world/MeshRequests.h"

namespace Qel::Quarvo {

using Native::BlockTraits;
using Native::LightChange;

namespace {

constexpr auto BUDGET = std::chrono::milliseconds(1);  // for edits, in one frame
constexpr size_t SLICE = 64;                           // edits between two looks at the clock
constexpr int MAX_DROPS = 3;  // so often a column may lose its result to edits before the main thread lights it

// A write that changes none of these four values cannot change any light, so OnCellWritten ignores
// it.
bool AreAlikeForLight(const BlockTraits& a, const BlockTraits& b) {
  return a.LightLevel == b.LightLevel && a.Has(BlockTraits::PassesLight) == b.Has(BlockTraits::PassesLight) &&
         a.SkyLightReduction == b.SkyLightReduction && a.BlockLightReduction == b.BlockLightReduction;
}

}  // namespace

// Holds copies of the cells, so that Run needs no live chunk while the main thread goes on
// editing. Jobs are used again through _idleJobs.
struct WorldLight::Job {
  std::array<Near, 9> Seen;
  ColumnsAround Columns;
  std::array<Native::SectionLight, Native::SECTIONS> Light;
  Native::LightRules Rules;

  void Take(Chunk& centre) {
    const std::array<Chunk*, 9> nine = ColumnsAround::Chunks(centre);
    for (size_t i = 0; i < 9; ++i) {
      const bool isThere = nine[i] && nine[i]->State().IsBiomeInited();
      // Use and Edits are noted at the moment of the copy; Finish compares them to learn whether a
      // column was reused or edited meanwhile. Index 4 is the centre.
      Seen[i] = isThere ? Near{nine[i], nine[i]->_use, nine[i]->_light._edits} : Near{};
    }
    Columns.TakeCells(centre);
  }
  void Run() {
    Native::FirstLight(Columns.View(), Traits(), Rules, Light);
    Columns.Clear();
  }
};

WorldLight::WorldLight(const ChunkMap& chunks, MeshRequests& meshes, Core::IThreadProcessor& jobs)
    : _chunks(chunks), _meshes(meshes), _jobs(jobs) {}

WorldLight::~WorldLight() = default;

Native::LightRules WorldLight::RulesOf(DimensionType dimension) const {
  Native::LightRules rules = _rules;
  rules.HasSky = dimension == DimensionType::Upper;
  return rules;
}

// --- Edits

void WorldLight::OnCellWritten(Chunk& chunk, int index, BlockData old) {
  // The chunk already holds the new block here, which is why the old one has to be passed in.
  if (AreAlikeForLight(Traits()[old], Traits()[chunk.GetBlockUnsafe(index)])) return;
  ++chunk._light._edits;
  // _edits only grows and serves to tell snapshots apart, while _pendingEdits falls again as
  // entries leave the queue.
  ++chunk._light._pendingEdits;
  // The index packs y above x above z, with four bits each for x and z: 0x5A3 is y 5, x 10, z 3.
  _edits[size_t(chunk.WorldPos().Dimension)].push_back({.X = chunk.WorldPos().Pos.x + (index >> 4 & 15),
                                                        .Y = index >> 8,
                                                        .Z = chunk.WorldPos().Pos.z + (index & 15),
                                                        .Old = old});
}

void WorldLight::RunEdits(DimensionType dimension) {
  std::vector<LightChange>& edits = _edits[size_t(dimension)];
  if (edits.empty()) return;
  // Edits go column by column, and cells above one another together: these must not be parted. The order of several
  // edits of one cell stays.
  std::ranges::stable_sort(edits, [](const LightChange& a, const LightChange& b) {
    // The shift rounds down for negative numbers too, so X -1 belongs to column -1, just as X &
    // ~15 gives its corner -16.
    auto key = [](const LightChange& c) { return std::array{c.X >> 4, c.Z >> 4, c.X, c.Z}; };
    return key(a) < key(b);
  });
  auto chunkOf = [&](const LightChange& edit) { return _chunks.Find({edit.X & ~15, edit.Z & ~15, dimension}); };

  // First the edits that a flood cannot follow, because it would meet a column whose light is not settled.
  std::vector<Chunk*> anew;
  // After the sort all edits of a column lie side by side, so its neighbourhood need not be
  // examined for each edit; `known` and `isAnew` carry the answer along.
  std::erase_if(edits, [&, known = static_cast<Chunk*>(nullptr), isAnew = false](const LightChange& edit) mutable {
    Chunk* chunk = chunkOf(edit);
    if (!chunk) return true;
    if (chunk != known) {
      known = chunk;
      isAnew = std::ranges::any_of(ColumnsAround::Chunks(*chunk), [](const Chunk* near) {
        return near && near->State().IsBiomeInited() &&
               (!near->_light._isLit || near->_light._isWanted || near->_light._isRunning);
      });
      if (isAnew) anew.push_back(chunk);
    }
    // These edits leave the queue without a flood. Their blocks are already written, so the
    // snapshot for the new light will contain them.
    if (isAnew) --chunk->_light._pendingEdits;
    return isAnew;
  });
  for (Chunk* chunk : anew)
    for (Chunk* near : ColumnsAround::Chunks(*chunk))
      if (near && near->State().IsBiomeInited()) {
        Want(*near);
        // Lets a column that is already lit start without waiting for IsReady; one without light
        // still has to wait for its neighbours.
        near->_light._isUrgent = true;
      }

  // The flood calls back into Find and Changed with column numbers alone, so the dimension must be
  // set before it runs.
  _floodDimension = dimension;
  const auto end = std::chrono::steady_clock::now() + BUDGET;
  size_t done = 0;
  while (done < edits.size()) {
    // The slice is stretched until x or z changes: if edits 63, 64 and 65 lie above one another,
    // the first slice ends after 65.
    size_t to = std::min(done + SLICE, edits.size());
    while (to < edits.size() && edits[to].X == edits[to - 1].X && edits[to].Z == edits[to - 1].Z) ++to;
    _flood.Run(std::span(edits).subspan(done, to - done), *this, Traits(), RulesOf(dimension));
    for (; done < to; ++done) --chunkOf(edits[done])->_light._pendingEdits;
    // The clock is read after a slice, so at least one slice is done in each call. Under virtual
    // time the budget does not apply and the queue is emptied.
    if (!Engine::Time::IsVirtual() && std::chrono::steady_clock::now() > end) break;
  }
  // What is left stays in front of later edits, and the stable sort then keeps the older edit of a
  // cell first.
  edits.erase(edits.begin(), edits.begin() + ptrdiff_t(done));
}

Native::ColumnSections* WorldLight::Find(int columnX, int columnZ) {
  Chunk* chunk = _chunks.Find({columnX * 16, columnZ * 16, _floodDimension});
  // A column that is not lit yet is withheld from the flood; its light comes from a job.
  return chunk && chunk->_light._isLit ? &chunk->_sections : nullptr;
}

void WorldLight::Changed(int columnX, int columnZ, int section) {
  _chunks.Find({columnX * 16, columnZ * 16, _floodDimension})->Chunklets()[size_t(section)].SetChunkletDirty();
}

// --- Whole columns

void WorldLight::Want(Chunk& chunk) {
  // The flag keeps a column from standing in _waiting twice.
  if (chunk._light._isWanted) return;
  chunk._light._isWanted = true;
  _waiting.push_back(&chunk);
  _isAnyReady = true;
}

void WorldLight::OnColumnFilled(Chunk& chunk) {
  Want(chunk);
  // Lit neighbours were computed without this column, so they need new light.
  for (Chunk* near : chunk.GetNeighbors())
    if (near && near->_light._isLit) Want(*near);
  // Neighbours that were already waiting may have lacked just this column, and Want does not raise
  // the flag for a column that is queued.
  _isAnyReady = true;
}

// Removes what would still refer to the column: its pointer in _waiting and its queued edits. A
// job under way is left alone, since Finish recognises a changed _use.
void WorldLight::OnColumnLeaving(Chunk& chunk) {
  if (chunk._light._isWanted) std::erase(_waiting, &chunk);
  if (chunk._light._pendingEdits)
    std::erase_if(_edits[size_t(chunk.WorldPos().Dimension)], [&](const LightChange& edit) {
      return Vector2i(edit.X & ~15, edit.Z & ~15) == chunk.WorldPos().Pos;
    });
  _isAnyReady = true;
}

// A linked neighbour must have its blocks. A missing one holds the column back only if the
// generator wants it and partial worlds are not shown; without a generator, missing neighbours
// never do.
bool WorldLight::IsReady(const Chunk& chunk, const IGenerator* generator, const IMultiplayerMode* mode) const {
  if (mode && mode->IsAwaitingChanges(chunk.WorldPos())) return false;
  for (int i = 0; i < 8; ++i) {
    const Chunk* link = chunk.GetNeighbors()[size_t(i)];
    const bool isMissing = !link && generator && generator->IsWanted(chunk.NeighborPos(i));
    if (link ? !link->State().IsBiomeInited() : isMissing && !Chunk::ShowPartiallyGeneratedChunks) return false;
  }
  return true;
}

void WorldLight::Run(const IGenerator* generator, const IMultiplayerMode* mode) {
  RunEdits(DimensionType::Upper);
  RunEdits(DimensionType::Nether);
  // Waiting columns are looked through only after something has changed. The flag is cleared
  // first, so that a change during the pass leads to another one.
  if (!std::exchange(_isAnyReady, false)) return;
  std::erase_if(_waiting, [&](Chunk* chunk) {
    LightProcessor5& light = chunk->_light;
    // A running column stays queued, because one chunk has at most one job; Finish raises
    // _isAnyReady for it.
    if (light._isRunning || !((light._isLit && light._isUrgent) || IsReady(*chunk, generator, mode))) return false;
    // Cleared before the start, so that a change during the job can queue the column again.
    light._isWanted = light._isUrgent = false;
    if (!light._isLit) chunk->State().OnChunkReadyToLight();
    Start(*chunk);
    return true;
  });
}

void WorldLight::Start(Chunk& chunk) {
  std::unique_ptr<Job> job;
  if (_idleJobs.empty()) {
    job = std::make_unique<Job>();
  } else {
    job = std::move(_idleJobs.back());
    _idleJobs.pop_back();
  }
  job->Rules = RulesOf(chunk.WorldPos().Dimension);
  job->Take(chunk);
  chunk._light._isRunning = true;
  ++_running;
  const auto workClass = chunk._light._isLit ? Core::WorkClass::Edited : Core::WorkClass::Mesh;
  // The key gets the middle of the column, its corner plus 8. The second callback holds only a
  // weak pointer, so a result that arrives after this object is gone is dropped.
  _jobs.Compute(
      Core::WorkKey(workClass, chunk.WorldPos().Pos.x + 8, chunk.WorldPos().Pos.z + 8),
      [job = std::move(job)]() mutable {
        job->Run();
        return std::move(job);
      },
      [self = std::weak_ptr(_self)](std::unique_ptr<Job> done) {
        if (auto light = self.lock()) (*light)->Finish(std::move(done));
      });
}

void WorldLight::Finish(std::unique_ptr<Job> job) {
  --_running;
  _isAnyReady = true;  // this column may have been queued again while its job ran
  const Near& centre = job->Seen[4];
  Chunk& chunk = *centre.Column;
  // The chunk object must outlive its job, since _use is read even if the column has left. On a
  // mismatch the flags belong to another use and stay untouched.
  if (chunk._use == centre.Use) {
    chunk._light._isRunning = false;
    const std::array<Chunk*, 9> now = ColumnsAround::Chunks(chunk);
    bool isOld = false;
    for (size_t i = 0; i < 9; ++i) {
      const Near& then = job->Seen[i];
      const Chunk* near = now[i] && now[i]->State().IsBiomeInited() ? now[i] : nullptr;
      // A neighbour that has left since does not make the result old: light made with it is better than without.
      isOld |= near && (near != then.Column || near->_use != then.Use || near->_light._edits != then.Edits);
    }
    // The first two outdated results are thrown away and asked for again. The third time the light
    // is computed right here, where no edit can come between snapshot and result, so constant
    // building cannot keep a column dark.
    if (isOld && ++chunk._light._drops < MAX_DROPS) {
      Want(chunk);
    } else {
      if (isOld) {
        job->Take(chunk);
        job->Run();
      }
      chunk._light._drops = 0;
      Apply(chunk, job->Light);
    }
  }
  // The job is used again and must not carry this column's light into the next one.
  job->Light = {};
  _idleJobs.push_back(std::move(job));
}

void WorldLight::Apply(Chunk& chunk, std::array<Native::SectionLight, Native::SECTIONS>& light) {
  if (!chunk._light._isLit) {
    chunk._sections.Light = light;
    OnLit(chunk);
    return;
  }
  _floodDimension = chunk.WorldPos().Dimension;
  const std::array<Chunk*, 9> nine = ColumnsAround::Chunks(chunk);
  for (int section = 0; section < Native::SECTIONS; ++section) {
    Native::SectionLight& live = chunk._sections.Light[size_t(section)];
    // Must be asked before `live` is overwritten. Each of 27 bits stands for a section in the
    // 3x3x3 block around this one: side 13 is the section itself (13 / 9 - 1 = 0, 13 % 9 = 4),
    // side 22 the one above it.
    const uint32_t around = Native::ChangedAround(live, light[size_t(section)]);
    if (around) live = light[size_t(section)];
    for (int side = 0; side < 27; ++side) {
      const int y = section + side / 9 - 1;
      Chunk* near = nine[size_t(side % 9)];
      if (around >> side & 1 && near && y >= 0 && y < Native::SECTIONS) {
        near->_joinedMeshes |= uint8_t(1 << y);
        _meshes.Add(*near);
      }
    }
  }
}

void WorldLight::OnLit(Chunk& chunk) {
  chunk._light._isLit = true;
  chunk.State().OnLightCalculated();
  _meshes.Add(chunk);
  // The neighbours may have waited for this light, or were drawn as if nothing stood here.
  for (Chunk* near : chunk.GetNeighbors()) {
    if (!near) continue;
    // A neighbour that has been drawn needs all its sections again, hence every bit.
    if (near->_isFirstMeshDone) near->_joinedMeshes = 0xFF;
    _meshes.Add(*near);
  }
}

}  // namespace Qel::Quarvo
