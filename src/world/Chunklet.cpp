/*
 * Handles one chunklet's share of its column: its flags are single bits in the Chunk, picked by
 * _index, and finished meshes arrive in RenderChunklet(). Build numbers decide there whether a
 * mesh still belongs to this column and is newer than the one shown.
 */
#include "world/Chunklet.h"

#include "native/Mesher.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IChunkletGo.h"
#include "shell/ports/IMeshBuilderUpdater.h"
#include "shell/ports/INetworkContainer.h"
#include "world/Chunk.h"
#include "world/IChunkHost.h"

namespace Qel::Quarvo {

Vector3i Chunklet::WorldPos() const { return Vector3i(0, _index * SIZE_Y, 0) + _chunk->WorldPos().Pos; }

bool Chunklet::CanEvolve() const { return _chunk->_maps.CanEvolve >> _index & 1; }
bool Chunklet::HasFlowingLava() const { return _chunk->_hasFlowingLava >> _index & 1; }
bool Chunklet::HasFire() const { return _chunk->_hasFire >> _index & 1; }
void Chunklet::SetHasFlowingLava() { _chunk->_hasFlowingLava |= uint8_t(1 << _index); }
void Chunklet::SetHasFire() { _chunk->_hasFire |= uint8_t(1 << _index); }

void Chunklet::SetChunkletDirty() {
  _chunk->_litMeshes |= uint8_t(1 << _index);
  _chunk->_host.OnMeshWanted(*_chunk);
}

void Chunklet::RenderChunklet(const Native::MeshBuffers* mesh, uint32_t build, bool dataValid) {
  _chunk->_meshesInProgress &= uint8_t(~(1 << _index));
  // The signed difference keeps the order when the counter wraps: build 2 against a first build of
  // 0xFFFFFFFE gives 4.
  if (!_chunk->State().IsStable() || int32_t(build - _firstBuild) < 0) return;  // the mesh was made for another column
  if (!mesh) return SetChunkletDirty();
  if (_chunk->_litMeshes >> _index & 1) _chunk->_host.OnMeshWanted(*_chunk);  // its light changed during this build

  IServiceLocator& container = _chunk->Container();
  const bool isDrawn = dataValid && !(container.Network() && container.Network()->IsRenderOff());
  if (isDrawn && int32_t(build - _shownBuild) > 0) {
    _shownBuild = build;
    VisibilityMask = mesh->VisibilityMask;
    if (!_go && !mesh->IsEmpty()) {
      _go = container.MeshUpdater() ? container.MeshUpdater()->GetChunkletGo() : nullptr;
      if (_go) {
        _go->Attach();
        _go->Init(WorldPos(), *this);
        WaveMask |= WAVE_SEEN;  // it is shown until the culler says otherwise
      }
    }
    if (_go) _go->RenderMesh(*mesh, mesh->IsEmpty());
  }
  // Also counts a chunklet for which nothing was drawn, as with rendering off; otherwise the
  // column would never be complete.
  _chunk->OnChunkletRendered();
}

void Chunklet::DetachGo() {
  if (!_go) return;
  _go->Detach();
  _go = nullptr;
}

void Chunklet::ResetChunklet() {
  DetachGo();
  // Shuts out the builds numbered so far: with _lastBuild at 7, build 7 gives -1 in
  // RenderChunklet() and is dropped, while build 8 is accepted and counts as newer than
  // _shownBuild.
  _firstBuild = _lastBuild + 1;
  _shownBuild = _lastBuild;
  VisibilityMask = 0;
  WaveMask = 0;
  CanChangeRenderState = true;
  MeshUpdatedTime = 0;
}

std::string Chunklet::ToString() const {
  return "[WorldPos: " + WorldPos().ToString() + ", Index: " + std::to_string(_index) +
         ", Chunk: " + _chunk->ToString() + "]";
}

}  // namespace Qel::Quarvo
