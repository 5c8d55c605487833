// Builds the held block between two points at once, as a line or a solid box, and shows before what will come. For
// creative worlds. Main thread.
#pragma once

#include <vector>

#include "engine/gfx/Pointers.h"
#include "engine/scene/Ref.h"
#include "kitlo/math/Vector3iD.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class Item;
enum class UIElement : int32_t;

class BaseShapeBuilder {
 public:
  static constexpr int MaxTaxicabDistance = 30;  // blocks, along the three axes together

  BaseShapeBuilder(IClientPlayerController& player, IServiceLocator& container)
      : _player(player), _container(container) {}
  BaseShapeBuilder(const BaseShapeBuilder&) = delete;
  virtual ~BaseShapeBuilder();

  virtual std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const = 0;

  // The first point begins the shape. Each later one shows it, or builds it; a refusal is told, and it goes on.
  void SetPoint(Vector3i position, bool preview);
  bool IsValidPosition(Vector3i position, UIElement& error) const;
  void Reset();
  bool IsFirstPointSet() const { return _isFirstPointSet; }
  Vector3i StartPoint() const { return _start.Pos; }

 private:
  UIElement WhyNot(const Item* item, Vector3i position) const;
  void Draw(const std::vector<Vector3i>& positions, const Item& item);
  void Report(const Item& built) const;
  void DrawPreview(const std::vector<Vector3i>& positions);
  void ResetPreview();

  IClientPlayerController& _player;
  IServiceLocator& _container;
  Engine::ObjectRef _preview;  // all of it is one mesh
  KitloCore::Vector3iD _start;
  Vector3i _previewPosition = Vector3i::Undefined;
  bool _isFirstPointSet = false;
};

class LineBuilder final : public BaseShapeBuilder {
 public:
  using BaseShapeBuilder::BaseShapeBuilder;
  std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const override;
};

class RectBuilder final : public BaseShapeBuilder {
 public:
  using BaseShapeBuilder::BaseShapeBuilder;
  std::vector<Vector3i> GetPositions(Vector3i from, Vector3i to) const override;
};

}  // namespace Qel::Quarvo
