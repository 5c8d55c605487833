/*
 * Packs the vertices and indices of many meshes into a few large GL buffers and draws ranges of
 * them. PlaceMesh finds a page with room for both, uploads the data and hands out a sealed page
 * number with offsets. FreeMesh only queues the place, and NextPageFrame gives the space back
 * later. To draw, a caller binds with BindPage, sets instance data where needed, then calls
 * DrawParts or DrawInstances. The shared state hangs on `pages`, which lives from StartPages to
 * StopPages; both need the GL context.
 */
#include "engine/gfx/gl/MeshPages.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "engine/gfx/gl/Device.h"
#include "engine/gfx/gl/Internal.h"

namespace Qel::Engine::Gl {
namespace {

constexpr uint32_t PAGE_VERTICES = 65535;  // so that 16 bits reach all of them
constexpr uint32_t PAGE_INDICES = 131072;
constexpr int FRAMES_IN_FLIGHT = 3;
constexpr size_t SPARE_PAGES = 1;  // kept although nothing lies in them

// First-fit allocator that counts elements, not bytes. Gaps stay sorted and never touch, because
// Return joins neighbours.
class Space {  // which parts of a buffer are free
 public:
  explicit Space(uint32_t size) : Size(size), _free{{0, size}} {}
  const size_t Size;

  // Cuts from the front of the first gap that is large enough; `at` is left alone on failure.
  bool Take(uint32_t size, uint32_t& at) {
    for (size_t i = 0; i < _free.size(); ++i) {
      if (_free[i].Size < size) continue;
      at = _free[i].At;
      _free[i].At += size;
      _free[i].Size -= size;
      if (_free[i].Size == 0) _free.erase(_free.begin() + i);
      return true;
    }
    return false;
  }
  void Return(uint32_t at, uint32_t size) {
    if (size == 0) return;
    auto next = std::lower_bound(_free.begin(), _free.end(), at, [](const Gap& g, uint32_t v) { return g.At < v; });
    // With gaps 0..10 and 30..35, returning 20 at 10 first stretches the left gap to 30, then
    // finds it touching the right one and leaves a single gap of 35 at 0.
    if (next != _free.begin() && std::prev(next)->At + std::prev(next)->Size == at) {
      auto before = std::prev(next);
      before->Size += size;
      if (next != _free.end() && before->At + before->Size == next->At) {
        before->Size += next->Size;
        _free.erase(next);
      }
    } else if (next != _free.end() && at + size == next->At) {
      next->At = at;
      next->Size += size;
    } else {
      _free.insert(next, {at, size});
    }
  }

 private:
  struct Gap {
    uint32_t At, Size;
  };
  std::vector<Gap> _free;  // by place
};

// One vertex array and its buffers. The array remembers the attribute layout and the index buffer,
// so binding it is enough to draw.
struct Page {
  Page(uint32_t vertices, uint32_t indices, bool isWide)
      : Vertices(vertices), Indices(indices), IndexBytes(isWide ? 4 : 2) {
    glGenVertexArrays(1, &Array);
    glGenBuffers(5, Buffers);
    BindVertexArray(Array);
    auto attribute = [&](Attribute index, int buffer, int count, GLenum type, uint32_t bytes) {
      glBindBuffer(GL_ARRAY_BUFFER, Buffers[buffer]);
      glBufferData(GL_ARRAY_BUFFER, size_t(vertices) * bytes, nullptr, GL_STATIC_DRAW);
      glEnableVertexAttribArray(index);
      // Records the buffer bound just above, so the order matters. Colour bytes are normalised,
      // 255 becoming 1.0.
      glVertexAttribPointer(index, count, type, type == GL_UNSIGNED_BYTE, bytes, nullptr);
    };
    attribute(POSITION, 0, 3, GL_FLOAT, sizeof(Vec3));
    attribute(COLOR, 1, 4, GL_UNSIGNED_BYTE, sizeof(Rgba8));
    attribute(UV, 2, 2, GL_FLOAT, sizeof(Vec2));
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, Buffers[3]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, size_t(indices) * IndexBytes, nullptr, GL_STATIC_DRAW);
    // This buffer gets no storage yet; SetPageInstances allocates it. The pointers may be set
    // already, as they refer to the buffer's name.
    glBindBuffer(GL_ARRAY_BUFFER, Buffers[4]);
    for (uint32_t i = 0; i < 5; ++i) {  // attributes that are enabled only for instanced draws
      glVertexAttribPointer(INSTANCE + i, 4, GL_FLOAT, GL_FALSE, sizeof(Instance),
                            reinterpret_cast<const void*>(i * sizeof(Vec4)));
      glVertexAttribDivisor(INSTANCE + i, 1);
    }
  }
  ~Page() {
    BindVertexArray(0);
    glDeleteVertexArrays(1, &Array);
    glDeleteBuffers(5, Buffers);
  }

  GLuint Array = 0, Buffers[5] = {};  // positions, colours, texture places, indices, instances
  Space Vertices, Indices;
  uint32_t IndexBytes;
  uint32_t Meshes = 0;
  // Leaves out the instance buffer, whose size follows the last upload.
  size_t Bytes() const {
    return Vertices.Size * (sizeof(Vec3) + sizeof(Rgba8) + sizeof(Vec2)) + Indices.Size * IndexBytes;
  }
  bool IsOwn = false;  // made for one large mesh
  bool HasInstances = false;
};

struct Retired {
  MeshPlace Place;
  int FramesLeft;
};

struct Pages {
  std::vector<std::unique_ptr<Page>> All;  // page n stands at n - 1; gaps are null
  // Entries start with the same count and are lowered together, so the front one is due first.
  std::deque<Retired> Waiting;
  // Only a hint: the page may be gone, or its number may now belong to a large mesh. TryTake
  // refuses both.
  uint32_t Last = 0;  // where the last mesh found room
  std::vector<uint16_t> Short;
  std::vector<uint32_t> Long;
  // White and Zero only grow and keep their filling, so their front part serves any smaller mesh.
  std::vector<Rgba8> White;
  std::vector<Vec2> Zero;
  const bool CanDrawMany = epoxy_has_gl_extension("GL_EXT_multi_draw_arrays");
  DrawFigures Now, Before;  // of this frame and the last
};
std::unique_ptr<Pages> pages;

// The name must pass Open, since 0 would index before the first page. The draw calls rely on
// BindPage having succeeded.
Page& Find(uint32_t sealed) { return *pages->All[Open(sealed) - 1]; }

// Fills the first null slot before growing the list, so numbers already given out keep their
// meaning. With slots {A, null, C} the new page becomes number 2.
uint32_t AddPage(std::unique_ptr<Page> page) {
  auto gap = std::find(pages->All.begin(), pages->All.end(), nullptr);
  if (gap == pages->All.end()) gap = pages->All.insert(gap, nullptr);
  *gap = std::move(page);
  return static_cast<uint32_t>(gap - pages->All.begin()) + 1;
}

bool TryTake(uint32_t number, MeshPlace& place) {
  Page* page = pages->All[number - 1].get();
  if (!page || page->IsOwn || !page->Vertices.Take(place.VertexCount, place.FirstVertex)) return false;
  if (!page->Indices.Take(place.IndexCount, place.FirstIndex)) {
    // A mesh needs both ranges in the same page, so the vertices go back when the indices do not
    // fit.
    page->Vertices.Return(place.FirstVertex, place.VertexCount);
    return false;
  }
  place.Page = Seal(number);
  return true;
}

void Take(MeshPlace& place) {
  if (place.VertexCount > PAGE_VERTICES || place.IndexCount > PAGE_INDICES) {
    // Only the vertex count decides the index width: 70000 vertices need 32 bits, while 30000
    // vertices with 200000 indices get their own page with 16. The offsets stay 0.
    bool isWide = place.VertexCount > PAGE_VERTICES;
    place.Page = Seal(AddPage(std::make_unique<Page>(place.VertexCount, place.IndexCount, isWide)));
    Find(place.Page).IsOwn = true;
    return;
  }
  if (pages->Last && TryTake(pages->Last, place)) return;
  for (uint32_t i = 1; i <= pages->All.size(); ++i)
    if (TryTake(i, place)) {
      pages->Last = i;
      return;
    }
  pages->Last = AddPage(std::make_unique<Page>(PAGE_VERTICES, PAGE_INDICES, false));
  // Cannot fail: the page is empty and larger meshes were handled above.
  TryTake(pages->Last, place);
}

void Return(const MeshPlace& place) {
  std::unique_ptr<Page>& page = pages->All[Open(place.Page) - 1];
  page->Vertices.Return(place.FirstVertex, place.VertexCount);
  page->Indices.Return(place.FirstIndex, place.IndexCount);
  if (--page->Meshes > 0) return;
  // Counts the page just emptied as well. The first empty shared page is therefore kept for the
  // next mesh, and a second one is deleted. Its slot stays as null.
  auto isSpare = [](const std::unique_ptr<Page>& other) { return other && other->Meshes == 0 && !other->IsOwn; };
  if (page->IsOwn || size_t(std::ranges::count_if(pages->All, isSpare)) > SPARE_PAGES) page.reset();
}

template <class T>
void Send(GLenum target, GLuint buffer, uint32_t first, std::span<const T> data) {
  // For the index buffer the page's vertex array must be bound, otherwise this bind would change
  // the array of another page.
  glBindBuffer(target, buffer);
  glBufferSubData(target, first * sizeof(T), data.size_bytes(), data.data());
}

template <class T>
void SendIndices(Page& page, const MeshPlace& place, std::span<const std::span<const uint32_t>> submeshes,
                 std::vector<T>& scratch) {
  scratch.resize(place.IndexCount);
  T* to = scratch.data();
  // Indices become relative to the page, so drawing needs no base vertex: index 2 of a mesh at
  // vertex 100 is stored as 102. Submeshes follow one another without gaps, in the order given.
  for (std::span<const uint32_t> list : submeshes)
    for (uint32_t index : list) *to++ = static_cast<T>(index + place.FirstVertex);
  Send<T>(GL_ELEMENT_ARRAY_BUFFER, page.Buffers[3], place.FirstIndex, scratch);
}

}  // namespace

void StartPages() { pages = std::make_unique<Pages>(); }

void StopPages() { pages.reset(); }

void NextPageFrame() {
  if (!pages) return;
  pages->Now.PageBytes = 0;
  // Counted before retired meshes are returned, so pages deleted below still belong to the
  // finished frame.
  for (const std::unique_ptr<Page>& page : pages->All) pages->Now.PageBytes += page ? page->Bytes() : 0;
  pages->Before = std::exchange(pages->Now, {});
  // A mesh freed now starts at 3 and is returned by the third call from here.
  for (Retired& retired : pages->Waiting) --retired.FramesLeft;
  while (!pages->Waiting.empty() && pages->Waiting.front().FramesLeft <= 0) {
    Return(pages->Waiting.front().Place);
    pages->Waiting.pop_front();
  }
}

// `colors` and `uvs` are either empty or as long as `positions`, because they are written whole
// and a longer one would run into the next mesh. Without pages, vertices or indices the result has
// page 0.
MeshPlace PlaceMesh(std::span<const Vec3> positions, std::span<const Rgba8> colors, std::span<const Vec2> uvs,
                    std::span<const std::span<const uint32_t>> submeshes) {
  MeshPlace place;
  if (!pages) return place;
  place.VertexCount = static_cast<uint32_t>(positions.size());
  for (auto list : submeshes) place.IndexCount += static_cast<uint32_t>(list.size());
  if (place.VertexCount == 0 || place.IndexCount == 0) return {};
  Take(place);
  Page& page = Find(place.Page);
  ++page.Meshes;
  pages->Now.UploadedBytes +=
      place.VertexCount * (sizeof(Vec3) + sizeof(Rgba8) + sizeof(Vec2)) + place.IndexCount * page.IndexBytes;
  // The shared buffer still holds data of earlier meshes here, so missing colours must be
  // overwritten with white.
  if (colors.empty()) {
    if (pages->White.size() < positions.size()) pages->White.resize(positions.size(), {255, 255, 255, 255});
    colors = std::span(pages->White).first(positions.size());
  }
  if (uvs.empty()) {
    if (pages->Zero.size() < positions.size()) pages->Zero.resize(positions.size(), Vec2(0));
    uvs = std::span(pages->Zero).first(positions.size());
  }
  BindVertexArray(page.Array);  // the index buffer belongs to it
  Send(GL_ARRAY_BUFFER, page.Buffers[0], place.FirstVertex, positions);
  Send(GL_ARRAY_BUFFER, page.Buffers[1], place.FirstVertex, colors);
  Send(GL_ARRAY_BUFFER, page.Buffers[2], place.FirstVertex, uvs);
  if (page.IndexBytes == 2)
    SendIndices(page, place, submeshes, pages->Short);
  else
    SendIndices(page, place, submeshes, pages->Long);
  return place;
}

void SetMeshColors(const MeshPlace& place, std::span<const Rgba8> colors) {
  // Places from an earlier context, and empty ones, are ignored. No vertex array is bound, as
  // GL_ARRAY_BUFFER is not part of its state.
  if (!Open(place.Page)) return;
  Send(GL_ARRAY_BUFFER, Find(place.Page).Buffers[1], place.FirstVertex, colors);
}

void FreeMesh(const MeshPlace& place) {
  if (Open(place.Page)) pages->Waiting.push_back({place, FRAMES_IN_FLIGHT});
}

bool BindPage(uint32_t page) {
  if (!Open(page)) return false;
  BindVertexArray(Find(page).Array);
  return true;
}

void SetPageInstances(uint32_t number, std::span<const Instance> instances) {
  Page& page = Find(number);
  BindVertexArray(page.Array);
  // The enable flags belong to the vertex array, so they are touched only when the page changes
  // between plain and instanced drawing.
  if (page.HasInstances != !instances.empty()) {
    page.HasInstances = !instances.empty();
    for (uint32_t i = 0; i < 5; ++i)
      page.HasInstances ? glEnableVertexAttribArray(INSTANCE + i) : glDisableVertexAttribArray(INSTANCE + i);
  }
  if (instances.empty()) return;
  glBindBuffer(GL_ARRAY_BUFFER, page.Buffers[4]);
  // Allocates new storage instead of overwriting, so draws already issued keep the data they were
  // given.
  glBufferData(GL_ARRAY_BUFFER, instances.size_bytes(), instances.data(), GL_STREAM_DRAW);
}

// Parts beyond MOST_PARTS are not drawn, so longer lists must be split by the caller.
void DrawParts(uint32_t number, std::span<const IndexRange> parts) {
  if (parts.empty()) return;
  const Page& page = Find(number);
  const GLenum type = page.IndexBytes == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
  std::array<GLsizei, MOST_PARTS> counts;
  std::array<const void*, MOST_PARTS> offsets;
  const size_t count = std::min(parts.size(), MOST_PARTS);
  for (size_t i = 0; i < count; ++i) {
    counts[i] = GLsizei(parts[i].Count);
    // GL wants bytes from the start of the page's buffer: First 300 with 16-bit indices gives 600.
    // First must already include the mesh's FirstIndex.
    offsets[i] = reinterpret_cast<const void*>(size_t(parts[i].First) * page.IndexBytes);
    pages->Now.Triangles += parts[i].Count / 3;
  }
  // Counts as one draw even when the loop below issues several calls.
  ++pages->Now.Draws;
  if (count > 1 && pages->CanDrawMany)
    return glMultiDrawElementsEXT(GL_TRIANGLES, counts.data(), type, offsets.data(), GLsizei(count));
  for (size_t i = 0; i < count; ++i) glDrawElements(GL_TRIANGLES, counts[i], type, offsets[i]);
}

void DrawInstances(uint32_t number, IndexRange part, uint32_t count) {
  const Page& page = Find(number);
  const GLenum type = page.IndexBytes == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
  ++pages->Now.Draws;
  // Widened before multiplying, so that many copies of a large mesh do not overflow 32 bits.
  pages->Now.Triangles += int64_t(part.Count / 3) * count;
  glDrawElementsInstanced(GL_TRIANGLES, GLsizei(part.Count), type,
                          reinterpret_cast<const void*>(size_t(part.First) * page.IndexBytes), GLsizei(count));
}

DrawFigures LastFrame() { return pages ? pages->Before : DrawFigures{}; }

}  // namespace Qel::Engine::Gl
