/*
 * Turns a body into bytes and back, places its bones for a pose, and builds the mesh of a surface
 * when it is first wanted. Write and Read go through the same fields in the same order, and
 * nothing in the bytes tells one field from the next, so a change to one needs the same change in
 * the other. Read throws at the first count or index that doesn't fit, and Place relies on the
 * order of bones that Read enforces. Meshes keep their corners in bone space, so one mesh serves
 * every pose.
 */
#include "engine/gfx/BodyShape.h"

#include <algorithm>
#include <cstring>
#include <glm/gtc/quaternion.hpp>
#include <stdexcept>

#include "engine/gfx/Mesh.h"

namespace Qel::Engine {
namespace {

constexpr uint32_t BODY_MARK = 0x31594442;  // "BDY1"

class BodyWriter {
 public:
  std::vector<std::byte> Bytes;

  // Copies the value as it lies in memory, so its type decides how many bytes are written: callers
  // cast sizes, flags and indices to types of fixed width. A string isn't trivially copyable and
  // goes to the overload below.
  template <class T>
  requires std::is_trivially_copyable_v<T>
  void Put(const T& value) {
    const auto* from = reinterpret_cast<const std::byte*>(&value);
    Bytes.insert(Bytes.end(), from, from + sizeof value);
  }
  void Put(const std::string& text) {
    Put(uint32_t(text.size()));
    const auto* from = reinterpret_cast<const std::byte*>(text.data());
    Bytes.insert(Bytes.end(), from, from + text.size());
  }
};

class BodyReader {
 public:
  explicit BodyReader(std::span<const std::byte> content) : _rest(content) {}

  template <class T>
  T Get() {
    T value;
    // Copied rather than read through a cast pointer: names of any length come before it, so the
    // value may start at an unaligned byte.
    std::memcpy(&value, Take(sizeof value).data(), sizeof value);
    return value;
  }
  std::string Text() {
    const std::span<const std::byte> text = Take(Get<uint32_t>());
    return {reinterpret_cast<const char*>(text.data()), text.size()};
  }
  // Refuses a count that the remaining bytes can't hold, before the caller makes room for the
  // list. leastBytes is a lower bound for one entry: a piece with an empty name takes 4 + 1 + 4 =
  // 9, so a count of 10 with 80 bytes left throws.
  size_t Count(size_t most, size_t leastBytes) {
    const size_t count = Get<uint32_t>();
    if (count > most || count * leastBytes > _rest.size()) throw std::runtime_error("The body is damaged");
    return count;
  }

 private:
  std::span<const std::byte> Take(size_t size) {
    if (size > _rest.size()) throw std::runtime_error("The body ends too early");
    const std::span<const std::byte> taken = _rest.first(size);
    _rest = _rest.subspan(size);
    return taken;
  }
  std::span<const std::byte> _rest;
};

template <class List>
int IndexOf(const List& list, std::string_view name) {
  // If two entries share a name, the first one wins.
  for (size_t i = 0; i < list.size(); ++i)
    if (list[i].Name == name) return int(i);
  return -1;
}

}  // namespace

int BodyShape::FindBone(std::string_view name) const { return IndexOf(Bones, name); }
int BodyShape::FindPiece(std::string_view name) const { return IndexOf(Pieces, name); }

void BodyShape::Place(std::span<const BonePose> poses, bool isYoung, std::span<BonePlace> places) const {
  // One pass is enough: a parent comes before its children, so its place is already within the
  // body when they build on it.
  for (size_t i = 0; i < Bones.size(); ++i) {
    const BodyBone& bone = Bones[i];
    const BonePose pose = i < poses.size() ? poses[i] : BonePose();
    const Vec3 scale = isYoung ? pose.Scale * bone.YoungScale : pose.Scale;
    // The pose's turn acts first, in the bone's own resting axes, and the rest rotation after it.
    const glm::mat3 turned = glm::mat3_cast(bone.Rotation * pose.Turn);
    const Vec3 origin = bone.Position + pose.Shift;
    BonePlace& place = places[i];
    // Scaling the columns stretches the bone along its own axes, before it is turned.
    place.Basis = glm::mat3(turned[0] * scale.x, turned[1] * scale.y, turned[2] * scale.z);
    place.Origin = origin;
    if (bone.Parent < 0) continue;
    const BonePlace& parent = places[size_t(bone.Parent)];
    // The parent's scale moves and sizes its children too: below a parent at height 1 with scale
    // 2, a child at 0.5 ends up at 1 + 2 * 0.5 = 2.
    place.Origin = parent * origin;
    place.Basis = parent.Basis * place.Basis;
  }
}

std::vector<std::byte> BodyShape::Write() const {
  BodyWriter out;
  out.Put(BODY_MARK);
  out.Put(Box.Min);
  out.Put(Box.Max);
  out.Put(uint32_t(Bones.size()));
  for (const BodyBone& bone : Bones) {
    out.Put(bone.Name);
    out.Put(bone.Node);
    out.Put(uint8_t(bone.IsTurnedByCode));
    out.Put(int32_t(bone.Parent));
    out.Put(bone.Position);
    for (float part : {bone.Rotation.w, bone.Rotation.x, bone.Rotation.y, bone.Rotation.z}) out.Put(part);
    out.Put(bone.YoungScale);
  }
  out.Put(uint32_t(Pieces.size()));
  for (const BodyPiece& piece : Pieces) {
    out.Put(piece.Name);
    out.Put(uint8_t(piece.IsShown));
    out.Put(int32_t(piece.Surface));
  }
  out.Put(uint32_t(Surfaces.size()));
  for (const Surface& surface : Surfaces) {
    out.Put(surface.Material);
    out.Put(uint32_t(surface.Vertices.size()));
    for (const BodyVertex& vertex : surface.Vertices) {
      out.Put(vertex.Position);
      out.Put(vertex.Uv);
      out.Put(vertex.Bone);
      out.Put(vertex.Piece);
      out.Put(vertex.Glow);
    }
    out.Put(uint32_t(surface.Indices.size()));
    // Two bytes do, since Read takes at most 65535 corners for a surface: the highest index is
    // 65534.
    for (uint32_t index : surface.Indices) out.Put(uint16_t(index));
  }
  // A member of a local isn't moved by itself on return; without std::move all bytes would be
  // copied.
  return std::move(out.Bytes);
}

BodyShapePtr BodyShape::Read(std::span<const std::byte> content) {
  BodyReader in(content);
  if (in.Get<uint32_t>() != BODY_MARK) throw std::runtime_error("This is no body");
  auto shape = std::make_shared<BodyShape>();
  shape->Box.Min = in.Get<Vec3>();
  shape->Box.Max = in.Get<Vec3>();
  const size_t bones = in.Count(MAX_BONES, 40);
  for (size_t i = 0; i < bones; ++i) {
    BodyBone& bone = shape->Bones.emplace_back();
    bone.Name = in.Text();
    bone.Node = in.Text();
    bone.IsTurnedByCode = in.Get<uint8_t>();
    bone.Parent = in.Get<int32_t>();
    bone.Position = in.Get<Vec3>();
    // Separate declarations fix the order of reading; as arguments of one call, the four reads
    // could run in any order.
    const float w = in.Get<float>(), x = in.Get<float>(), y = in.Get<float>(), z = in.Get<float>();
    bone.Rotation = Quat(w, x, y, z);
    bone.YoungScale = in.Get<float>();
    // Only -1 or an earlier bone will do, which also rules out loops. The first bone therefore has
    // no parent.
    if (bone.Parent < -1 || bone.Parent >= int(i)) throw std::runtime_error("A bone hangs on nothing");
  }
  const size_t pieces = in.Count(MAX_PIECES, 9);
  for (size_t i = 0; i < pieces; ++i) {
    BodyPiece& piece = shape->Pieces.emplace_back();
    piece.Name = in.Text();
    piece.IsShown = in.Get<uint8_t>();
    piece.Surface = in.Get<int32_t>();
  }
  const size_t surfaces = in.Count(MAX_PIECES, 12);
  for (size_t i = 0; i < surfaces; ++i) {
    Surface& surface = shape->Surfaces.emplace_back();
    surface.Material = in.Text();
    surface.Vertices.resize(in.Count(UINT16_MAX, 23));
    for (BodyVertex& vertex : surface.Vertices) {
      vertex.Position = in.Get<Vec3>();
      vertex.Uv = in.Get<Vec2>();
      vertex.Bone = in.Get<uint8_t>();
      vertex.Piece = in.Get<uint8_t>();
      vertex.Glow = in.Get<uint8_t>();
      if (vertex.Bone >= bones || vertex.Piece >= pieces) throw std::runtime_error("A corner hangs on nothing");
    }
    surface.Indices.resize(in.Count(UINT32_MAX, 2));
    for (uint32_t& index : surface.Indices) {
      index = in.Get<uint16_t>();
      if (index >= surface.Vertices.size()) throw std::runtime_error("A triangle has no corner");
    }
  }
  // Checked last because pieces come before the surfaces, whose number isn't known until then.
  for (const BodyPiece& piece : shape->Pieces)
    if (piece.Surface < 0 || piece.Surface >= int(surfaces)) throw std::runtime_error("A piece has no surface");
  return shape;
}

const MeshPtr& BodyShape::Mesh(int surface) const {
  // Changes the size on the first call only, as long as Surfaces keeps its length; references
  // returned earlier stay valid for that long.
  _meshes.resize(Surfaces.size());
  MeshPtr& mesh = _meshes[size_t(surface)];
  if (mesh) return mesh;
  const Surface& from = Surfaces[size_t(surface)];
  std::vector<Vec3> positions;
  std::vector<Rgba8> colors;
  std::vector<Vec2> uvs;
  for (const BodyVertex& vertex : from.Vertices) {
    positions.push_back(vertex.Position);
    uvs.push_back(vertex.Uv);
    // The colour channels carry numbers, not a colour: glow in red, bone in green, piece in blue.
    colors.push_back({vertex.Glow, vertex.Bone, vertex.Piece, 255});
  }
  MeshView view{.Positions = positions, .Colors = colors, .Uvs = uvs, .Box = Box};
  view.Submeshes[0] = from.Indices;
  return mesh = Engine::Mesh::Create(view);
}

}  // namespace Qel::Engine
