#include "render/chunklets/ChunkletGO.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <utility>

#include "core/collections/HistoryContainer.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/Scenes.h"
#include "render/chunklets/ChunkletObjects.h"
#include "render/mesh/MeshViews.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using Engine::Vec3;
namespace DrawScene = Engine::DrawScene;

namespace {

constexpr bool HistoryEnabled = false;  // on: what becomes of each section is kept, and can be read in a debugger
Core::HistoryContainer history(1000, HistoryEnabled);
void Note([[maybe_unused]] const ChunkletGO& object, [[maybe_unused]] const char* what) {
  if constexpr (HistoryEnabled) history.Add(object.WorldPos().ToString() + ": " + what);
}

uint8_t Ground() { return uint8_t(std::max(Engine::Layers::Find("Ground"), 0)); }

}  // namespace

ChunkletGO::ChunkletGO(ChunkletObjects& owner)
    : _owner(owner),
      _mesh(Engine::Mesh::Create()),
      _entry(DrawScene::Add({.Shape = _mesh, .Layer = Ground(), .Visible = false, .EndsInFog = true})) {}

ChunkletGO::~ChunkletGO() { DrawScene::Remove(_entry); }

void ChunkletGO::Attach() {
  assert(!_isAttached);
  Note(*this, "Attach() ");
  _isAttached = true;
}

void ChunkletGO::Init(Vector3i worldPos, Chunklet& chunklet) {
  _worldPos = worldPos;
  _chunklet = &chunklet;
  Note(*this, "Init()");
  _rendererEnabled = chunklet.CanChangeRenderState;  // false: the minimap keeps the chunklet hidden
  _hasFaded = false;
  // Blocks are centred on whole coordinates, meshes begin at their corner.
  DrawScene::SetWorld(_entry, Engine::Pose(Vec3(worldPos.x, worldPos.y, worldPos.z) - 0.5f, Engine::NO_ROTATION));
}

void ChunkletGO::Detach() {
  if (!_isAttached) return;
  Note(*this, "Detach() ");
  _isAttached = false;
  _chunklet = nullptr;
  _mesh->Clear();
  _kinds = 0;
  _digest = 0;
  _culled = false;
  _rendererEnabled = true;
  _cullState = CullStateType::None;
  Show();
  SetFog({});
  _owner.Return(*this);
}

void ChunkletGO::Forget() {
  if (_chunklet) _chunklet->DetachGo();
}

void ChunkletGO::RenderMesh(const Native::MeshBuffers& mesh, bool empty) {
  const uint64_t shown = std::exchange(_digest, empty ? 0 : mesh.Digest);
  if (_digest && _digest == shown) return;  // the new mesh looks the same: only its surroundings have changed
  _kinds = 0;
  if (empty) {
    _mesh->Clear();
    return Show();
  }
  for (size_t i = 0; i < mesh.Indices.size(); ++i)
    if (!mesh.Indices[i].empty()) _kinds |= 1u << i;
  _mesh->Upload(ViewOf(mesh));
  RefreshMaterials();
  Show();
  // Land comes out of the fog; what is built into the empty air of known land is there at once.
  if (!std::exchange(_hasFaded, true) && !_chunklet->Chunk().IsRendered()) _owner.StartFade(*this);
}

void ChunkletGO::RefreshMaterials() {
  _isClose = IsCloseToPlayer();
  const WorldObjects* objects = IServiceLocator::Instance->WorldObjects();
  size_t count = 0;
  for (uint32_t left = _kinds; left; left &= left - 1)
    _materials[count++] = objects->ChunkletMaterial(std::countr_zero(left), _isClose);
  DrawScene::SetMaterials(_entry, std::span(_materials).first(count));
}

bool ChunkletGO::IsCloseToPlayer() const { return _owner.IsNear(_worldPos); }

void ChunkletGO::Show() { DrawScene::SetVisible(_entry, _kinds != 0 && _rendererEnabled); }

void ChunkletGO::SetRendererEnabled(bool value) {
  if (_rendererEnabled == value || !_chunklet || !_chunklet->CanChangeRenderState) return;
  Note(*this, value ? "RendererEnabled_set() True" : "RendererEnabled_set() False");
  _rendererEnabled = value;
  Show();
}

// --- Culling

void ChunkletGO::Judge(bool isVisible, int64_t tick) {
  if (isVisible) {
    _cullState = CullStateType::None;
    if (_culled) ShowAnyway();  // at once: a view that has just opened must have no hole
  } else if (!_culled && _cullState == CullStateType::None) {
    _cullState = CullStateType::TurningOn;
    _cullTimer = tick;
    _owner.AddSwitching(*this);
  }
}

bool ChunkletGO::Cull(int64_t tick) {
  if (_cullState == CullStateType::None) return false;
  if (tick - _cullTimer < HIDE_DELAY) return true;
  _cullState = CullStateType::None;
  Note(*this, "Culled_set() True");
  _culled = true;
  SetRendererEnabled(false);
  return false;
}

void ChunkletGO::ShowAnyway() {
  _culled = false;
  SetRendererEnabled(true);
}

}  // namespace Qel::Quarvo
