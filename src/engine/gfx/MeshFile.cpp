/*
 * Turns a mesh into bytes and back: a mark, positions, colours, texture places and then the index
 * lists, each stored as a 32-bit count followed by the raw elements. ReadMesh must take the lists
 * in the order in which WriteMesh puts them. Numbers lie in the file as they do in memory, so both
 * sides need the same byte order and element layout.
 */
#include "engine/gfx/MeshFile.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

namespace Qel::Engine {
namespace {

constexpr uint32_t MESH_MARK = 0x3148534D;  // "MSH1"

template <class T>
void PutList(std::vector<std::byte>& to, std::span<const T> list) {
  const uint32_t count = uint32_t(list.size());
  const auto* head = reinterpret_cast<const std::byte*>(&count);
  to.insert(to.end(), head, head + sizeof count);
  const std::span<const std::byte> bytes = std::as_bytes(list);
  to.insert(to.end(), bytes.begin(), bytes.end());
}

template <class T>
std::vector<T> TakeList(std::span<const std::byte>& from) {
  uint32_t count = 0;
  if (from.size() >= sizeof count) std::memcpy(&count, from.data(), sizeof count);
  // Dividing keeps a huge count from overflowing a product. With 8 bytes after the count, 8 / 4 =
  // 2 indices fit, so a count of 3 throws.
  if (from.size() < sizeof count || (from.size() - sizeof count) / sizeof(T) < count)
    throw std::runtime_error("The mesh ends too early");
  std::vector<T> list(count);
  if (count > 0) std::memcpy(list.data(), from.data() + sizeof count, count * sizeof(T));
  from = from.subspan(sizeof count + count * sizeof(T));
  return list;
}

}  // namespace

std::vector<std::byte> WriteMesh(const MeshView& view) {
  std::vector<std::byte> file;
  PutList(file, std::span(&MESH_MARK, 1));
  PutList(file, view.Positions);
  PutList(file, view.Colors);
  PutList(file, view.Uvs);
  for (std::span<const uint32_t> list : view.Submeshes)
    if (!list.empty()) PutList(file, list);
  return file;
}

MeshPtr ReadMesh(std::span<const std::byte> content) {
  if (TakeList<uint32_t>(content) != std::vector{MESH_MARK}) throw std::runtime_error("This is no mesh");
  const std::vector<Vec3> positions = TakeList<Vec3>(content);
  const std::vector<Rgba8> colors = TakeList<Rgba8>(content);
  const std::vector<Vec2> uvs = TakeList<Vec2>(content);
  std::vector<std::vector<uint32_t>> lists;
  while (!content.empty() && lists.size() < MAX_SUBMESHES) lists.push_back(TakeList<uint32_t>(content));
  MeshView view{.Positions = positions, .Colors = colors, .Uvs = uvs};
  for (size_t i = 0; i < lists.size(); ++i) view.Submeshes[i] = lists[i];
  // No Box is given, so Upload checks the indices.
  return Mesh::Create(view, true);
}

}  // namespace Qel::Engine
