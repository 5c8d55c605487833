/*
 * Hands out entities one at a time and keeps its position between calls. FindChunk stops at the
 * next stable column that has entities, and MoveNext goes through that column's list before it
 * asks for another. With a single entity set, the columns are not touched.
 */
#include "entities/EntityEnumerator.h"

#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void EntityEnumerator::Reset() {
  _isFirstCall = true;
  _inited = false;
  _entity = nullptr;
  _skips = {};
  _chunk = nullptr;
  _place = 0;
  _index = 0;
}

void EntityEnumerator::Set(Vector3i pos) {
  // Both overloads share this flag, so after a place has been set an entity is ignored, and the
  // other way round.
  if (std::exchange(_inited, true)) return;
  _center = pos;
}

void EntityEnumerator::Set(Quarvo::Entity* entity) {
  if (std::exchange(_inited, true)) return;
  _entity = entity;
}

bool EntityEnumerator::FindChunk() {
  IWorld* world = _container.World();
  IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (!world || !player) return false;
  for (; _place < 9; ++_place) {
    // Steps of one column, 16 blocks: _place 0 gives (-16, -16) in x and z, 4 the middle column, 5
    // gives (0, +16).
    const Vector3i at = _center + Vector3i((_place / 3 - 1) * 16, 0, (_place % 3 - 1) * 16);
    _chunk = world->GetChunk(player->PlayerData().DimensionType, at);
    if (IsStable(_chunk) && !_chunk->Entities.empty()) return true;
  }
  _chunk = nullptr;
  return false;
}

bool EntityEnumerator::MoveNext() {
  _current = nullptr;
  if (!_inited) return false;
  if (_entity) {
    // Handed out once, without the tests for a view, for forbidden kinds or for _skips.
    if (std::exchange(_isFirstCall, false)) _current = _entity;
    return _current;
  }
  while (_chunk || FindChunk()) {
    for (const auto& entities = _chunk->Entities; _index < entities.size();) {
      // The index moves on before the tests, so the next call resumes behind this entity whether
      // it was skipped or returned.
      Quarvo::Entity* entity = entities[_index++];
      if (!entity || !entity->View() || IsForbidden(*entity) || (_skips && _skips(*entity))) continue;
      _current = entity;
      return true;
    }
    _chunk = nullptr;
    _index = 0;
    ++_place;
  }
  return false;
}

bool EntityEnumerator::IsForbidden(const Quarvo::Entity& entity) const {
  if (entity.Id() == EntityId::Player || entity.IsFallen()) return true;
  const bool isSpectator = entity.Id() == EntityId::SpectatorBoy || entity.Id() == EntityId::SpectatorGirl;
  return isSpectator && !RulesOf(_container).PlayersHarmEachOther;
}

}  // namespace Qel::Quarvo
