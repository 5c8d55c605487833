/*
 * Keeps a limited number of column requests open to the host and turns the answers into build
 * jobs. When the player moves, requests now out of range go to `_left`, and the free places are
 * filled, nearest first; each answer to an open request frees a place and triggers the same
 * filling. An entry in `_left` swallows the next answer for its column.
 */
#include "generation/streaming/GeneratorClientRemote.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IPlayerController.h"
#include "shell/records/DiffController.h"
#include "world/IWorld.h"
#include "world/OvalHelper.h"

namespace Qel::Quarvo {

void GeneratorClientRemote::BuildOval(IPlayerController& player, Vector3i) {
  SetRange(player);
  GiveUp();
  AskForMore();
}

// Counts the answers of the last RECENT seconds plus the fastest answer time: with 0.1 s, those of
// the last 0.6 s. The clamp keeps 8 requests possible before any answer has come.
size_t GeneratorClientRemote::MostOpen(double now) {
  while (!_arrivals.empty() && _arrivals.front() < now - RECENT - _fastest) _arrivals.pop_front();
  return std::clamp(_arrivals.size(), FEWEST, MOST);
}

void GeneratorClientRemote::AskForMore() {
  if (!GenerationIsOn()) return;
  if (std::exchange(_orderSize, RangeSize()) != RangeSize()) {
    _order.clear();
    for (int x = -RangeSize(); x <= RangeSize(); ++x)
      for (int z = -RangeSize(); z <= RangeSize(); ++z) _order.push_back({x, z});
    std::ranges::stable_sort(_order, {}, [](Vector2i step) { return step.sqrMagnitude(); });
  }
  const double now = Engine::Time::Real();
  const size_t most = MostOpen(now);
  // An overdue request is sent again under its old entry, so it takes no second place among the
  // open ones.
  for (auto& [place, time] : _asked)
    if (now - time > PATIENCE) {
      time = now;
      _ask(place);
    }
  for (const Vector2i step : _order) {
    if (_asked.size() >= most) return;
    // Steps count columns and positions count blocks: step {2, -1} lies 32 and -16 blocks from the
    // middle.
    const Chunk2i place(Center().Pos + step * 16, Center().Dimension);
    if (OvalHelper::IsInCircle(RangeSize(), Center(), place) && !Container.World()->GetChunk(place) &&
        !IsHopeless(place))
      CheckChunk(place);
  }
}

void GeneratorClientRemote::CheckChunk(const Chunk2i& place) {
  if (_asked.contains(place) || IsRequested(place)) return;
  if (_asked.empty() && _left.empty()) _isFastestOld = true;
  // Changes to this column are noted from now on. Older ones are part of what the host will send, unless what comes is
  // still his answer to a request from before a journey.
  if (!_left.erase(place)) Container.GameData()->Diffs->ResetDiffs(place);
  _asked[place] = Engine::Time::Real();
  _ask(place);
}

void GeneratorClientRemote::GiveUp() {
  std::erase_if(_asked, [this](const auto& request) {
    const bool isTooFar = IsOutOfRange(request.first);
    // The time of asking moves along, so the patience below runs from the request and not from the
    // moment the player left.
    if (isTooFar) _left.insert(request);
    return isTooFar;
  });
  std::erase_if(_left, [this, now = Engine::Time::Real()](const auto& request) {
    const bool isRefused = now - request.second > PATIENCE;
    if (isRefused) Container.GameData()->Diffs->ResetDiffs(request.first);
    return isRefused;
  });
}

void GeneratorClientRemote::OnChunkResponse(const Chunk2i& place, std::shared_ptr<const ISavedColumn> column) {
  // This comes before the look at `_asked`: if the column was asked for again, the first answer
  // settles the old request and the new one stays open.
  if (_left.erase(place)) return Container.GameData()->Diffs->ResetDiffs(place);
  const auto request = _asked.find(place);
  if (request == _asked.end()) return;
  const double now = Engine::Time::Real(), took = now - request->second;
  _fastest = std::exchange(_isFastestOld, false) ? took : std::min(_fastest, took);
  _asked.erase(request);
  _arrivals.push_back(now);
  // Filed before AskForMore, because the place has just left `_asked` and could otherwise be asked
  // for again.
  CreateChunkData(place, true, false, std::move(column));
  StartBuilding();
  AskForMore();
}

void GeneratorClientRemote::AbortBuild() {
  // Answers still under way are thus swallowed when they come, instead of being built after the
  // abort.
  _left.merge(std::exchange(_asked, {}));
  GeneratorBase::AbortBuild();
}

}  // namespace Qel::Quarvo
