// The generator of a guest: every column comes from the host. It makes no land.
//
// The nearest are asked for first, because on a slow line the player stands long before his whole view has come. As
// many requests are open as columns came in the time of the fastest answer and half a second more, and each answer
// makes room for the next request. So their number grows on a broad line, however far the host is, and on a narrow one
// answers wait for each other for half a second.
#pragma once

#include <deque>
#include <functional>
#include <unordered_map>

#include "generation/streaming/GeneratorBase.h"

namespace Qel::Quarvo {

class GeneratorClientRemote final : public GeneratorBase {
 public:
  using Ask = std::function<void(const Chunk2i&)>;  // sends a request to the host

  GeneratorClientRemote(IServiceLocator& container, Core::IThreadProcessor& jobs, Limits limits, Ask ask)
      : GeneratorBase(container, jobs, limits), _ask(std::move(ask)) {
    Begin();
  }

  void BuildOval(IPlayerController& player, Vector3i chunkPos) override;
  void OnChunkResponse(const Chunk2i& place, std::shared_ptr<const ISavedColumn> column) override;
  bool IsAwaited(const Chunk2i& place) const override {
    return _asked.contains(place) || _left.contains(place) || IsRequested(place);
  }
  void AbortBuild() override;

 protected:
  void CreateChunkRequest(const Chunk2i& place) override { CheckChunk(place); }

 private:
  static constexpr double PATIENCE = 10, RECENT = 0.5;  // s
  static constexpr size_t FEWEST = 8, MOST = 64;        // open requests

  void CheckChunk(const Chunk2i& place);
  void AskForMore();
  void GiveUp();  // no longer waits for columns that are too far away by now
  size_t MostOpen(double now);

  const Ask _ask;
  std::unordered_map<Chunk2i, double> _asked;  // s, when
  // Requests that no longer matter, because the player has gone on. Their answers may come when he is back and has
  // asked again, so what friends change there is noted all the time.
  std::unordered_map<Chunk2i, double> _left;
  std::deque<double> _arrivals;  // s, when answers came lately
  double _fastest = 0;           // s until the fastest answer came
  bool _isFastestOld = true;     // nothing was open meanwhile: the next answer shows how long the line is now
  std::vector<Vector2i> _order;  // steps from the middle of the view, nearest first
  int _orderSize = -1;
};

}  // namespace Qel::Quarvo
