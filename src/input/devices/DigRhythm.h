// When a held press digs its next block, and which blocks it spares. A quarter of a second lies between two blocks.
// After the first one he may let go late, and means nothing that has stood behind it. Main thread.
#pragma once

#include <optional>

#include "engine/base/Geometry.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct AABBRaycastResult;
class IServiceLocator;

class DigRhythm final {
 public:
  static constexpr float PAUSE = 0.25f;  // s between two blocks

  explicit DigRhythm(IServiceLocator& container) : _container(container) {}

  // In every frame of a press that meets a block. A new press waits first, for so many seconds, since it may be a tap.
  bool IsNext(const AABBRaycastResult& hit, const Engine::Ray& ray, float firstWait);
  void SkipFirstWait();                       // buttons dig at once
  void Dig(Vector3i place, BlockData block);  // a block has broken
  bool HasDug() const { return _hasDug; }     // the held press
  void End();                                 // finger or button is lifted

 private:
  bool Spares(const AABBRaycastResult& hit, const Engine::Ray& ray) const;

  IServiceLocator& _container;
  double _last = 0;               // of the game's clock, s: when a block broke, or so that the next one comes in time
  std::optional<Vector3i> _hole;  // where the held press has dug a block, behind which it spares others
  double _sparesUntil = 0;        // of the game's clock, s
  bool _hasDug = false;
  bool _isWaiting = false;  // _last is when a hold began, not when a block broke
};

}  // namespace Qel::Quarvo
