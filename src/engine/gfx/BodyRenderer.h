// Draws a body where its object stands: one call for everything that shares a texture. An Animator beside it sets the
// pose; without one the body stands at rest. Main thread.
//
// Light, dyes and blinking belong to the pieces of one body: no material is copied, and no other body changes.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Delegate.h"
#include "engine/gfx/BodyShape.h"
#include "engine/gfx/DrawScene.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class BodyRenderer;
struct BodyValues;

// What the game calls a renderer of a model: a light handle to one piece. Dead with its body.
class PieceRef {
 public:
  PieceRef() = default;
  PieceRef(Ref<BodyRenderer> body, int index) : _body(body), _index(index) {}

  explicit operator bool() const { return _index >= 0 && bool(_body); }
  const std::string& Name() const;
  bool IsShown() const;
  void SetShown(bool shown) const;

  // The light that falls on the piece: multiplied with everything. Without its own, a piece has that of the first one.
  Engine::Color MainColor() const;
  void SetMainColor(Engine::Color color) const;
  // The property "_Color": dyes the piece or makes it blink.
  Engine::Color Color() const;
  void SetColor(Engine::Color color) const;

  // For the whole surface, that is for every piece which shares its texture.
  MaterialPtr Material() const;                  // as it is drawn
  void SetMaterial(MaterialPtr material) const;  // null: the model's own
  void SetTexture(TexturePtr texture) const;     // on that material; null: the material's own
  void SetEnchantment(bool on) const;            // the glint of enchanted things

  Ref<BodyRenderer> Body() const { return _body; }
  friend bool operator==(const PieceRef&, const PieceRef&) = default;

 private:
  Ref<BodyRenderer> _body;
  int _index = -1;
};

class BodyRenderer : public Component {
 public:
  BodyRenderer();
  ~BodyRenderer() override;

  void SetShape(BodyShapePtr shape);  // begins anew: every piece and colour as the model has it
  const BodyShapePtr& Shape() const { return _shape; }
  void Reset();  // begins anew with the same shape, for bodies from a pool

  int PieceCount() const { return int(_pieces.size()); }
  PieceRef Piece(int index = 0);          // the first one is the main one
  PieceRef Piece(std::string_view name);  // an empty handle when there is none
  std::vector<PieceRef> Pieces();

  void SetShown(bool shown);       // the whole body, whatever the pieces say
  void SetYoung(bool young);       // heads of the young are larger than their scale makes them
  void SetRenderQueue(int queue);  // 3100: the first-person hand; 0: that of its materials
  // Block light and sky light of the cell that the body stands in, 0 to 1: they give the hue, the main colour gives the
  // brightness.
  void SetCellLight(float block, float sky);
  void SetOpacity(float opacity);  // below 1 one sees through it
  float Opacity() const { return _block.Tint.A; }

  Bounds WorldBounds() const;
  bool Contains(Vec3 point) const;  // in its last pose
  bool IsSeen() const;              // some camera has drawn it in this frame or the last one

  // --- The pose

  using Poser = Delegate<std::span<BonePose>>;
  void SetPoser(Poser poser);       // called when a pose is wanted: once a frame, and not for bodies that nobody sees
  void PoseNow();                   // also off screen; moves the nodes that follow bones, too
  Mat4 BoneToBody(int bone) const;  // of the last pose, within the renderer's object

  static void FollowAll();  // updates draw entries from their objects' poses; every camera does so before it draws

  bool SetField(std::string_view name, std::string_view value) override;  // shape="Models/Pig"

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  friend class PieceRef;
  friend struct BodyAccess;

  struct PieceState {
    bool IsShown = true;
    std::optional<Engine::Color> Main, Second;
  };
  struct SurfaceState {
    DrawRef Entry;
    MaterialPtr Base;    // instead of the model's own
    TexturePtr Texture;  // instead of the material's own
    bool IsEnchanted = false;
    MaterialPtr Drawn;
  };
  struct NodeLink {
    int Bone;
    ObjectRef Node;
    uint32_t Version = 0;  // transform version of a node that code turns
  };

  void MakeEntries();
  void RemoveEntries();
  void LinkNodes();
  void ChooseMaterial(int surface);
  void RefreshPieces();
  void ApplyPose();  // bones from the pose that was evaluated last
  void Follow();
  const SurfaceState& SurfaceOf(int piece) const { return _surfaces[size_t(_shape->Pieces[size_t(piece)].Surface)]; }

  BodyShapePtr _shape;
  std::vector<PieceState> _pieces;
  std::vector<SurfaceState> _surfaces;
  std::vector<NodeLink> _nodes;
  std::vector<BonePose> _pose;
  std::unique_ptr<BodyValues> _values;
  PropertyBlock _block;
  Poser _poser;
  uint32_t _poseVersion = 0;
  int _queue = 0;
  uint8_t _layer = 0;
  bool _isShown = true, _isYoung = false, _isCreated = false;
};

}  // namespace Qel::Engine
