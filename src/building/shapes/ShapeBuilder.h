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

// The preview of one cell of a shape. Taken from the pool.
struct BlockPreview {
  Vector3i WorldPos;
  Engine::Mat4 Pose{1};  // of a unit cube, measured from the start of the shape
};

// Which blocks a shape replaces. Bedrock always stays.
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

  // The first call sets the start of the shape. Later ones show a preview up to this point, or build the shape. If that
  // is not allowed, a notice says why, and the start stays.
  void SetPoint(Vector3i position, bool preview);
  bool IsValidPosition(Vector3i position, UIElement& error) const;
  void Reset();
  void ResetPreview();  // until the next SetPoint; the start stays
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

  bool MayBuild(const Item* item, Vector3i position, UIElement& error) const;  // `error` None: no notice
  bool CanBuildFurniture(const std::vector<Vector3i>& positions, uint8_t id) const;
  void Draw(const std::vector<Vector3i>& positions, const Item& item);
  void Report(const Item& built) const;
  void DrawPreview(const std::vector<Vector3i>& positions);
  void ShowPreviews(const Cells& shape);

  IServiceLocator& _container;
  const BlockPreviewKeyGetter _keyOfPreview;
  KeyValueCollection<Core::Pooled<BlockPreview>, Vector3i> _blockPreviews{256, _keyOfPreview};
  Engine::DrawRef _view;                     // draws the sides of all previews
  std::vector<Engine::InstanceData> _sides;  // a member so that its memory is used again
  Vector3i _previewPosition;                 // (0, 0, 0): no preview, since there is only bedrock
  bool _isFirstPointSet = false;
};

class LineBuilder final : public BaseShapeBuilder {
 public:
  enum class LineMoveDirection { X, Y, Z };

  using BaseShapeBuilder::BaseShapeBuilder;
  static LineMoveDirection GetDirection(Vector3i from, Vector3i to);  // the axis of the longest distance
  std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const override;
};

class RectBuilder final : public BaseShapeBuilder {
 public:
  using BaseShapeBuilder::BaseShapeBuilder;
  std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const override;
};

}  // namespace Qel::Quarvo
