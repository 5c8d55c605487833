/*
 * Draws bodies made of bones and pieces, with one draw entry for each surface of the shape. The
 * entries of a body share one BodyValues, which holds the rows of its bones and the colours of its
 * pieces. Setters change the state kept here and then carry it over with RefreshPieces,
 * ChooseMaterial or ApplyPose; a change without that step would not be seen. Follow takes over the
 * place and layer of the object. BodyAccess::Prepare marks a body as seen and has it posed at most
 * once a frame.
 */
#include "engine/gfx/BodyRenderer.h"

#include <algorithm>
#include <array>
#include <glm/ext/matrix_float3x3.hpp>
#include <glm/gtc/quaternion.hpp>
#include <map>
#include <tuple>

#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/BodyValues.h"
#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
namespace {

// Plain pointers: OnEnable adds a body and OnDisable takes it out.
std::vector<BodyRenderer*> bodies;  // active ones

const KeywordId ENCHANTMENT = Keyword("ENCHANTMENT");

// Materials that differ from an asset in texture, glint or queue are shared by all bodies that ask for the same.
MaterialPtr VariantOf(const MaterialPtr& base, const TexturePtr& texture, bool isEnchanted, int queue) {
  // Nothing differs from the asset, so the asset itself is used and no copy is made.
  if (!base || (!texture && !isEnchanted && queue == 0)) return base;
  struct Made {
    MaterialPtr Base;  // kept alive, so that no new material gets the address in the key
    // Kept alive for the same reason, as its address is in the key too.
    TexturePtr Texture;
    std::weak_ptr<Material> Result;
  };
  using Key = std::tuple<const Material*, const Texture*, bool, int>;
  static std::map<Key, Made>& all = *new std::map<Key, Made>;  // never destroyed; its results are weak
  const Key key(base.get(), texture.get(), isEnchanted, queue);
  if (auto known = all.find(key); known != all.end())
    if (MaterialPtr material = known->second.Result.lock()) return material;
  // Done only when a new material is needed. It also lets go of the base materials and textures
  // that the dead entries kept alive.
  std::erase_if(all, [](const auto& entry) { return entry.second.Result.expired(); });
  MaterialPtr material = base->Copy();
  if (texture) material->SetMainTexture(texture);
  if (isEnchanted) material->SetKeyword(ENCHANTMENT, true);
  if (queue != 0) material->SetRenderQueue(queue);
  all[key] = {base, texture, material};
  return material;
}

Vec4 AsVector(Color c) { return {c.R, c.G, c.B, c.A}; }

}  // namespace

// --- Pieces

const std::string& PieceRef::Name() const { return _body->_shape->Pieces[size_t(_index)].Name; }
bool PieceRef::IsShown() const { return _body->_pieces[size_t(_index)].IsShown; }

void PieceRef::SetShown(bool shown) const {
  if (IsShown() == shown) return;
  _body->_pieces[size_t(_index)].IsShown = shown;
  _body->RefreshPieces();
}

// A piece without a colour of its own takes that of piece 0, and white if that has none. Colouring
// piece 0 thus colours all pieces that were not set themselves.
Color PieceRef::MainColor() const {
  const auto& pieces = _body->_pieces;
  return pieces[size_t(_index)].Main.value_or(pieces[0].Main.value_or(WHITE));
}
Color PieceRef::Color() const {
  const auto& pieces = _body->_pieces;
  return pieces[size_t(_index)].Second.value_or(pieces[0].Second.value_or(WHITE));
}
void PieceRef::SetMainColor(Engine::Color color) const {
  _body->_pieces[size_t(_index)].Main = color;
  _body->RefreshPieces();
}
void PieceRef::SetColor(Engine::Color color) const {
  _body->_pieces[size_t(_index)].Second = color;
  _body->RefreshPieces();
}

MaterialPtr PieceRef::Material() const { return _body->SurfaceOf(_index).Drawn; }

// The material belongs to the surface, so other pieces on the same surface change with this one.
// The same goes for texture and enchantment.
void PieceRef::SetMaterial(MaterialPtr material) const {
  const int surface = _body->_shape->Pieces[size_t(_index)].Surface;
  _body->_surfaces[size_t(surface)].Base = std::move(material);
  _body->ChooseMaterial(surface);
}
void PieceRef::SetTexture(TexturePtr texture) const {
  const int surface = _body->_shape->Pieces[size_t(_index)].Surface;
  _body->_surfaces[size_t(surface)].Texture = std::move(texture);
  _body->ChooseMaterial(surface);
}
void PieceRef::SetEnchantment(bool on) const {
  const int surface = _body->_shape->Pieces[size_t(_index)].Surface;
  _body->_surfaces[size_t(surface)].IsEnchanted = on;
  _body->ChooseMaterial(surface);
}

// --- The body

BodyRenderer::BodyRenderer() : _values(std::make_unique<BodyValues>()) { _values->Owner = this; }
BodyRenderer::~BodyRenderer() = default;

void BodyRenderer::SetShape(BodyShapePtr shape) {
  // The entries show meshes of the old shape, so they go first; Reset makes new ones when it finds
  // no surfaces.
  RemoveEntries();
  _shape = std::move(shape);
  Reset();
}

// Brings the body back to the look its shape gives it, dropping colours, materials and hidden
// pieces that were set since. Existing entries are kept.
void BodyRenderer::Reset() {
  _pieces.clear();
  _pose.clear();
  if (_shape) {
    for (const BodyPiece& piece : _shape->Pieces) _pieces.push_back({.IsShown = piece.IsShown});
    _pose.resize(_shape->Bones.size());
    // Three rows for each bone and two colours for each piece, the layout that ApplyPose and
    // RefreshPieces write.
    _values->Bones.resize(_shape->Bones.size() * 3);
    _values->Pieces.resize(_shape->Pieces.size() * 2);
  }
  for (SurfaceState& surface : _surfaces) surface = {.Entry = surface.Entry};
  _block = {};
  _queue = 0;
  _isYoung = false;
  _isShown = true;
  // Before OnCreate there are no entries; OnCreate calls this again if a shape has been set by
  // then.
  if (!_isCreated || !_shape) return;
  if (_surfaces.empty()) MakeEntries();
  for (int i = 0; i < int(_surfaces.size()); ++i) ChooseMaterial(i);
  LinkNodes();
  ApplyPose();
  RefreshPieces();
  // Zero stands for "not posed yet", so the next Prepare asks for a pose whatever the frame.
  _values->PosedFrame = 0;
}

void BodyRenderer::OnCreate() {
  _isCreated = true;
  if (_shape) Reset();
}

void BodyRenderer::OnEnable() {
  bodies.push_back(this);
  _values->PosedFrame = 0;
  RefreshPieces();
}

void BodyRenderer::OnDisable() {
  std::erase(bodies, this);
  for (SurfaceState& surface : _surfaces) DrawScene::SetVisible(surface.Entry, false);
}

void BodyRenderer::OnDestroy() { RemoveEntries(); }

void BodyRenderer::MakeEntries() {
  // Makes the next Follow write the object's place into the new entries.
  _poseVersion = 0;
  for (int i = 0; i < int(_shape->Surfaces.size()); ++i) {
    SurfaceState& surface = _surfaces.emplace_back();
    // Hidden at first; RefreshPieces decides whether it is seen.
    surface.Entry = DrawScene::Add({.Shape = _shape->Mesh(i), .Layer = _layer, .Visible = false});
    // The entry keeps a plain pointer, so the values must live until RemoveEntries.
    drawQueue.Find(surface.Entry)->Body = _values.get();
  }
}

void BodyRenderer::RemoveEntries() {
  for (SurfaceState& surface : _surfaces) DrawScene::Remove(surface.Entry);
  _surfaces.clear();
}

void BodyRenderer::LinkNodes() {
  _nodes.clear();
  // Only bones that name a node, and whose node is found under this object, are linked; the others
  // move without one.
  for (size_t i = 0; i < _shape->Bones.size(); ++i)
    if (const BodyBone& bone = _shape->Bones[i]; !bone.Node.empty())
      if (ObjectRef node = Object().Child(bone.Node)) _nodes.push_back({int(i), node});
}

void BodyRenderer::ChooseMaterial(int index) {
  SurfaceState& surface = _surfaces[size_t(index)];
  const MaterialPtr base =
      surface.Base ? surface.Base : Resources::Load<Engine::Material>(_shape->Surfaces[size_t(index)].Material);
  surface.Drawn = VariantOf(base, surface.Texture, surface.IsEnchanted, _queue);
  DrawScene::SetMaterials(surface.Entry, std::span(&surface.Drawn, 1));
}

PieceRef BodyRenderer::Piece(int index) {
  // An index outside the range gives an empty PieceRef, which is also what a name gives while
  // there is no shape.
  return index >= 0 && index < PieceCount() ? PieceRef(this, index) : PieceRef();
}
PieceRef BodyRenderer::Piece(std::string_view name) { return Piece(_shape ? _shape->FindPiece(name) : -1); }
std::vector<PieceRef> BodyRenderer::Pieces() {
  std::vector<PieceRef> all;
  for (int i = 0; i < PieceCount(); ++i) all.emplace_back(this, i);
  return all;
}

void BodyRenderer::RefreshPieces() {
  if (_surfaces.empty()) return;
  for (int i = 0; i < PieceCount(); ++i) {
    const PieceRef piece(this, i);
    Vec4 main = AsVector(piece.MainColor());
    // The fourth number says whether the piece is shown, so the alpha of the main colour is lost
    // here.
    main.w = piece.IsShown() ? 1 : 0;
    _values->Pieces[size_t(i) * 2] = main;
    _values->Pieces[size_t(i) * 2 + 1] = AsVector(piece.Color());
  }
  for (int i = 0; i < int(_surfaces.size()); ++i) {
    bool isAnyShown = false;
    for (int piece = 0; piece < PieceCount(); ++piece)
      isAnyShown |= _shape->Pieces[size_t(piece)].Surface == i && _pieces[size_t(piece)].IsShown;
    DrawScene::SetVisible(_surfaces[size_t(i)].Entry, isAnyShown && _isShown && IsActive());
  }
}

void BodyRenderer::SetShown(bool shown) {
  if (_isShown == shown) return;
  _isShown = shown;
  RefreshPieces();
}

void BodyRenderer::SetYoung(bool young) {
  if (_isYoung == young) return;
  _isYoung = young;
  ApplyPose();
}

void BodyRenderer::SetRenderQueue(int queue) {
  if (_queue == queue) return;
  _queue = queue;
  for (int i = 0; i < int(_surfaces.size()); ++i) ChooseMaterial(i);
}

void BodyRenderer::SetCellLight(float block, float sky) {
  const Vec4 light(block, sky, 0, 0);
  if (_block.Custom == light) return;
  _block.Custom = light;
  for (SurfaceState& surface : _surfaces) DrawScene::SetProperties(surface.Entry, _block);
}

void BodyRenderer::SetOpacity(float opacity) {
  if (_block.Tint.A == opacity) return;
  _block.Tint.A = opacity;
  for (SurfaceState& surface : _surfaces) DrawScene::SetProperties(surface.Entry, _block);
}

Bounds BodyRenderer::WorldBounds() const {
  // The object may have moved since the last FollowAll, and the bounds would still be those of the
  // old place.
  const_cast<BodyRenderer*>(this)->Follow();
  return _surfaces.empty() ? Bounds{Pose().Position(), Pose().Position()} : DrawScene::WorldBounds(_surfaces[0].Entry);
}

// A line upwards from a point inside leaves the surface once more often than it enters it.
bool BodyRenderer::Contains(Vec3 point) const {
  // The bounds rule out most points before any triangle is looked at.
  if (!_shape || !WorldBounds().Contains(point)) return false;
  constexpr Vec3 ASIDE{0.0011f, 0, 0.0017f};  // the line would meet edges in the middle of a box
  const Vec3 inBody = Pose().InverseTransformPoint(point) + ASIDE;
  std::array<Mat4, MAX_BONES> bones;
  for (size_t i = 0; i < _shape->Bones.size(); ++i) bones[i] = BoneToBody(int(i));
  int left = 0;
  for (const BodyShape::Surface& surface : _shape->Surfaces)
    for (size_t i = 0; i + 2 < surface.Indices.size(); i += 3) {
      Vec3 corners[3];
      for (size_t k = 0; k < 3; ++k) {
        const BodyVertex& vertex = surface.Vertices[surface.Indices[i + k]];
        // Seen from the point, the line upwards is x = 0, z = 0, which keeps the sums below short.
        corners[k] = TransformPoint(bones[vertex.Bone], vertex.Position) - inBody;
      }
      const auto side = [](Vec3 a, Vec3 b) { return a.x * b.z - a.z * b.x; };  // seen from above
      // Twice the areas between the line and each edge, with a sign. If all have the sign of their
      // sum, the line passes through the triangle. Corners at x, z of (-1, -1), (1, -1) and (0, 1)
      // give 2, 1 and 1, so it does.
      const float sides[] = {side(corners[0], corners[1]), side(corners[1], corners[2]), side(corners[2], corners[0])};
      const float area = sides[0] + sides[1] + sides[2];
      // An area of 0 is a triangle seen edge-on; it cannot be crossed, and would divide by zero
      // below.
      if (area == 0 || sides[0] * area < 0 || sides[1] * area < 0 || sides[2] * area < 0) continue;
      // Each corner's height is weighted with the area opposite to it. With heights 1, 1 and 3 in
      // the example above this is (3 * 2 + 1 + 1) / 4 = 2.
      const float height = (corners[2].y * sides[0] + corners[0].y * sides[1] + corners[1].y * sides[2]) / area;
      // Only crossings above the point count. The sign of the area tells which way the triangle
      // faces, so entering and leaving cancel out.
      if (height > 0) left += area > 0 ? 1 : -1;
    }
  return left != 0;
}

// One frame of grace, for callers that ask before this frame is drawn: a body seen in frame 10
// still counts in frame 11, but not in 12.
bool BodyRenderer::IsSeen() const { return _values->SeenFrame != 0 && _values->SeenFrame + 1 >= Time::Frame(); }

void BodyRenderer::SetPoser(Poser poser) {
  _poser = poser;
  // The new poser is asked at the next Prepare, even if the body was already posed in this frame.
  _values->PosedFrame = 0;
}

// --- The pose

void BodyRenderer::PoseNow() {
  if (!_shape || _pose.empty()) return;
  _values->PosedFrame = Time::Frame();
  _poser(_pose);
  ApplyPose();
}

void BodyRenderer::ApplyPose() {
  if (!_shape || _pose.empty()) return;
  BonePose poses[MAX_BONES];
  BonePlace places[MAX_BONES];
  // Works on a copy: the turns of nodes are multiplied in below, and in _pose they would add up
  // with each call.
  std::ranges::copy(_pose, poses);
  for (NodeLink& link : _nodes)
    if (const SceneObject* node = link.Node.Get(); node && _shape->Bones[size_t(link.Bone)].IsTurnedByCode) {
      poses[link.Bone].Turn = poses[link.Bone].Turn * node->Pose.LocalRotation();
      // Remembered so that Follow notices when code turns the node again.
      link.Version = node->Pose.Version();
    }
  _shape->Place(std::span(poses).first(_pose.size()), _isYoung, places);
  for (size_t i = 0; i < _pose.size(); ++i)
    for (int row = 0; row < 3; ++row) {
      const glm::mat3& basis = places[i].Basis;
      // glm keeps columns, so one number is taken from each to make a row; the origin is the
      // fourth.
      _values->Bones[i * 3 + size_t(row)] = {basis[0][row], basis[1][row], basis[2][row], places[i].Origin[row]};
    }
  for (const NodeLink& link : _nodes) {
    SceneObject* node = link.Node.Get();
    // Nodes turned by code are input to the pose. Writing the result back would feed their turn
    // into the next one.
    if (!node || _shape->Bones[size_t(link.Bone)].IsTurnedByCode) continue;
    glm::mat3 turn = places[link.Bone].Basis;
    // quat_cast needs a pure rotation, so the scale is divided out. The lower limit avoids
    // dividing by zero for a bone shrunk to nothing.
    for (int i = 0; i < 3; ++i) turn[i] /= std::max(glm::length(turn[i]), 1e-5f);
    // Objects between the node and the renderer's object are bare and stay where they are.
    node->Pose.SetLocal(places[link.Bone].Origin, glm::quat_cast(turn), node->Pose.LocalScale());
  }
}

Mat4 BodyRenderer::BoneToBody(int bone) const {
  // Puts the three stored rows back into a matrix; the fourth row stays 0 0 0 1 from the identity.
  Mat4 pose(1);
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 4; ++column)
      pose[column][row] = _values->Bones[size_t(bone) * 3 + size_t(row)][column];
  return pose;
}

void BodyRenderer::Follow() {
  const Transform& pose = Pose();
  if (_layer != Object().Layer) {
    _layer = Object().Layer;
    for (SurfaceState& surface : _surfaces) DrawScene::SetLayer(surface.Entry, _layer);
  }
  // Entries are touched only when the object has moved, so a body at rest costs little more than
  // this comparison.
  if (_poseVersion != pose.Version()) {
    _poseVersion = pose.Version();
    for (SurfaceState& surface : _surfaces)
      if (DrawEntry* entry = drawQueue.Find(surface.Entry)) {
        entry->Basis = pose.WorldBasis();
        entry->Origin = pose.WorldOrigin();
        drawQueue.RefreshPlace(surface.Entry);
      }
  }
  for (const NodeLink& link : _nodes)  // code may have turned a head since the animation
    if (_shape->Bones[size_t(link.Bone)].IsTurnedByCode && link.Node && link.Node->Pose.Version() != link.Version) {
      ApplyPose();
      // One ApplyPose covers all nodes and notes their versions, so the rest need no look.
      return;
    }
}

void BodyRenderer::FollowAll() {
  for (BodyRenderer* body : bodies) body->Follow();
}

void BodyAccess::Prepare(BodyValues& body) {
  const uint64_t frame = Time::Frame();
  body.SeenFrame = frame;
  // Bodies that are not prepared are not posed, which saves the work for those out of sight.
  // Without a poser this happens just once after a reset, while PosedFrame is 0.
  if (body.PosedFrame != frame && (body.Owner->_poser || body.PosedFrame == 0)) body.Owner->PoseNow();
}

bool BodyRenderer::SetField(std::string_view name, std::string_view value) {
  if (name != "shape") return Component::SetField(name, value);
  SetShape(Resources::Load<BodyShape>(value));
  return true;
}

}  // namespace Qel::Engine
