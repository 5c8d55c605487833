// Keeps the light of all loaded columns right. Main thread; the work on whole columns runs on the parallel lane.
//
// A column is lit for the first time when each neighbour has its blocks or is not wanted, from a snapshot of the nine
// columns. It is lit again, in the same way, when a neighbour comes later. Edits between settled columns are followed
// by a flood; where a column nearby is not settled, the nine around the edit are lit anew instead. A result that an
// edit has overtaken is dropped and asked for again.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/jobs/IThreadProcessor.h"
#include "native/Light.h"
#include "world/ChunkMap.h"

namespace Qel::Quarvo {

class IGenerator;
class IMultiplayerMode;
class MeshRequests;

class WorldLight : private Native::ILightColumns {
 public:
  WorldLight(const ChunkMap& chunks, MeshRequests& meshes, Core::IThreadProcessor& jobs);
  ~WorldLight() override;

  void SetRules(const Native::LightRules& rules) { _rules = rules; }

  void OnCellWritten(Chunk& chunk, int index, BlockData old);
  void OnColumnFilled(Chunk& chunk);   // it stands in the world and is linked
  void OnColumnLeaving(Chunk& chunk);  // still linked
  void OnWantedChanged() { _isAnyReady = true; }

  // Follows the edits, for at most about a millisecond, and starts what may start.
  void Run(const IGenerator* generator, const IMultiplayerMode* mode = nullptr);
  bool IsSettled() const { return _edits[0].empty() && _edits[1].empty() && _waiting.empty() && !_running; }

 private:
  struct Job;
  struct Near {  // a column as a job has seen it
    Chunk* Column = nullptr;
    uint32_t Use = 0, Edits = 0;
  };

  void Want(Chunk& chunk);
  void RunEdits(DimensionType dimension);
  bool IsReady(const Chunk& chunk, const IGenerator* generator, const IMultiplayerMode* mode) const;
  void Start(Chunk& chunk);
  void Finish(std::unique_ptr<Job> job);
  void Apply(Chunk& chunk, std::array<Native::SectionLight, Native::SECTIONS>& light);
  void OnLit(Chunk& chunk);
  Native::LightRules RulesOf(DimensionType dimension) const;

  Native::ColumnSections* Find(int columnX, int columnZ) override;
  void Changed(int columnX, int columnZ, int section) override;

  const ChunkMap& _chunks;
  MeshRequests& _meshes;
  Core::IThreadProcessor& _jobs;
  Native::LightRules _rules;
  Native::LightFlood _flood;
  DimensionType _floodDimension{};
  std::array<std::vector<Native::LightChange>, 2> _edits;  // by dimension
  std::vector<Chunk*> _waiting;                            // columns that want to be lit
  bool _isAnyReady = false;                                // a waiting column may have become ready for its light
  int _running = 0;
  std::vector<std::unique_ptr<Job>> _idleJobs;
  std::shared_ptr<WorldLight*> _self = std::make_shared<WorldLight*>(this);  // expires with this: drops late results
};

}  // namespace Qel::Quarvo
