// Builds the held block between two points at once, as a line or a solid box, and shows before what will come. For
// creative worlds. Main thread.
#pragma once

#include <vector>

#include "building/shapes/KeyValueCollection.h"
#include "core/pools/Pooled.h"
#include "engine/gfx/DrawScene.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3iD.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class Item;
enum class UIElement : int32_t;

// Marks one cell of a shape that is about to be built. Taken from the pool.
struct BlockPreview {
  Vector3i WorldPos;
  Engine::Mat4 Pose{1};  // of a unit cube, seen from the start of the shape
};

// What a shape takes the place of. Bedrock stays in any case.
QEL_ENUM(ShapeBuilderReplaceMode, int32_t, Nothing = 0, NonCollider = 1, All = 2)

class BaseShapeBuilder {
 public:
  static constexpr ShapeBuilderReplaceMode Mode = ShapeBuilderReplaceMode::All;
  static constexpr int MaxTaxicabDistance = 30;  // blocks, along the three axes together

  BaseShapeBuilder(IClientPlayerController& player, IServiceLocator& container)
      : Player(player), _container(container) {}
  BaseShapeBuilder(const BaseShapeBuilder&) = delete;
  virtual ~BaseShapeBuilder();

  virtual std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const = 0;

  // The first point begins the shape. Each later one shows it, or builds it; a refusal is told, and it goes on.
  void SetPoint(Vector3i position, bool preview);
  bool IsValidPosition(Vector3i position, UIElement& error) const;
  void Reset();
  bool IsFirstPointSet() const { return _isFirstPointSet; }
  Vector3i StartPoint() const { return StartPointDim.Pos; }

 protected:
  IClientPlayerController& Player;
  KitloCore::Vector3iD StartPointDim;

 private:
  class Cells;
  struct BlockPreviewKeyGetter final : IHashKeyGetter<Core::Pooled<BlockPreview>, Vector3i> {
    Vector3i Get(const Core::Pooled<BlockPreview>& preview) const override { return preview->WorldPos; }
  };

  bool MayBuild(const Item* item, Vector3i position, UIElement& error) const;  // None: he is told nothing
  bool CanBuildFurniture(const std::vector<Vector3i>& positions, uint8_t id) const;
  void Draw(const std::vector<Vector3i>& positions, const Item& item);
  void Report(const Item& built) const;
  void DrawPreview(const std::vector<Vector3i>& positions);
  void ShowPreviews(const Cells& shape);
  void ResetPreview();

  IServiceLocator& _container;
  const BlockPreviewKeyGetter _keyOfPreview;
  KeyValueCollection<Core::Pooled<BlockPreview>, Vector3i> _blockPreviews{256, _keyOfPreview};
  Engine::DrawRef _view;                     // draws all of them at once
  std::vector<Engine::InstanceData> _sides;  // kept for its memory
  Vector3i _previewPosition;                 // (0, 0, 0) without one: bedrock, where nothing is built
  bool _isFirstPointSet = false;
};

class LineBuilder final : public BaseShapeBuilder {
 public:
  enum class LineMoveDirection { X, Y, Z };

  using BaseShapeBuilder::BaseShapeBuilder;
  static LineMoveDirection GetDirection(Vector3i from, Vector3i to);  // in which it is longest
  std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const override;
};

class RectBuilder final : public BaseShapeBuilder {
 public:
  using BaseShapeBuilder::BaseShapeBuilder;
  std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const override;
};

}  // namespace Qel::Quarvo
