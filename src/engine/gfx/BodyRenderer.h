// Draws a body where its object stands: one call for everything that shares a texture. An Animator beside it sets the
// pose; without one the body stands at rest. Main thread.
//
// Light, dyes and blinking belong to the pieces of one body: no material is copied, and no other body changes.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Delegate.h"
#include "engine/gfx/BodyShape.h"
#include "engine/gfx/DrawScene.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class BodyRenderer;

// What the game calls a renderer of a model: a light handle to one piece. Dead with its body.
class PieceRef {
 public:
  PieceRef() = default;
  PieceRef(Ref<BodyRenderer> body, int index) : _body(body), _index(index) {}

  explicit operator bool() const { return _index >= 0 && bool(_body); }
  const std::string& Name() const;
  bool IsShown() const;
  void SetShown(bool shown) const;

  // The light that falls on it: multiplied with everything. Until a piece gets its own, it has the first one's.
  Engine::Color MainColor() const;
  void SetMainColor(Engine::Color color) const;
  // "_Color": what dyes it or makes it blink.
  Engine::Color Color() const;
  void SetColor(Engine::Color color) const;

  // For the whole surface, that is for every piece which shares its texture.
  const MaterialPtr& Material() const;
  void SetMaterial(MaterialPtr material) const;  // null: the model's own
  void SetTexture(TexturePtr texture) const;     // on the material it has; null: the model's own
  void SetEnchantment(bool on) const;            // glints

  Ref<BodyRenderer> Body() const { return _body; }
  friend bool operator==(const PieceRef&, const PieceRef&) = default;

 private:
  Ref<BodyRenderer> _body;
  int _index = -1;
};

class BodyRenderer : public Component {
 public:
  struct BonePose {  // over the pose at rest
    Vec3 Shift{0};
    Quat Turn = NO_ROTATION;
    Vec3 Scale{1};
  };

  void SetShape(BodyShapePtr shape);  // as new: every piece and colour as the model has it
  const BodyShapePtr& Shape() const { return _shape; }
  void Reset();  // the same shape as new: what comes from a pool keeps nothing of its last life

  int PieceCount() const;
  PieceRef Piece(int index = 0);          // the first one is the main one
  PieceRef Piece(std::string_view name);  // an empty handle when there is none
  std::vector<PieceRef> Pieces();

  void SetShown(bool shown);       // all of it, whatever the pieces say
  void SetYoung(bool young);       // heads of the young are larger than their scale makes them
  void SetRenderQueue(int queue);  // 3100: the first-person hand; 0: that of its materials
  // Block light and sky light of its cell, 0 to 1: they give the hue, the main colour the brightness.
  void SetCellLight(float block, float sky);
  void SetProperties(const PropertyBlock& block);

  Bounds WorldBounds() const;
  // Whether some camera has drawn it in this frame or the last one.
  bool IsSeen() const;

  // --- The pose

  // Called when the pose is wanted, at most once a frame, and not for bodies that nobody sees.
  void SetPoser(Delegate<std::span<BonePose>> poser) { _poser = poser; }
  void Pose();                      // now, whether seen or not, with the nodes that follow
  Mat4 BoneToBody(int bone) const;  // of the last pose, within the renderer's object

  static void PoseAll();  // those that were seen; the step Animation does so after its animators

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  friend class PieceRef;
  friend struct BodyAccess;

  BodyShapePtr _shape;
  Delegate<std::span<BonePose>> _poser;
};

}  // namespace Qel::Engine
