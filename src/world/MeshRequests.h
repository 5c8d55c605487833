// Collects which chunklets want a new mesh and why, and asks for each once. Idle columns cost nothing. Main thread.
#pragma once

#include <vector>

namespace Qel::Quarvo {

class Chunk;
class IGenerator;
class IMeshBuilderUpdater;

class MeshRequests {
 public:
  void Add(Chunk& chunk);
  void Remove(Chunk& chunk);  // it leaves the world
  // Asks for what is ready. A column is drawn for the first time when it and all its wanted neighbours are lit; add it
  // again when one of them is. Without an updater everything waits.
  void Flush(IMeshBuilderUpdater* updater, const IGenerator* generator);
  bool IsEmpty() const { return _chunks.empty(); }

 private:
  std::vector<Chunk*> _chunks, _flushed;
};

}  // namespace Qel::Quarvo
