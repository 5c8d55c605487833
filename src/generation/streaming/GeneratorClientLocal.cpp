/*
 * Files a request for a missing column unless one is pending: read if it is saved, otherwise made
 * as new land.
 */
#include "generation/streaming/GeneratorClientLocal.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"

namespace Qel::Quarvo {

void GeneratorClientLocal::CreateChunkRequest(const Chunk2i& place) {
  if (IsRequested(place)) return;
  const ISaveManager* saves = Container.SaveManager();
  CreateChunkData(place, saves && saves->IsChunkSaved(place), false);
}

}  // namespace Qel::Quarvo
