/*
 * Wraps the GL calls for textures, targets, fixed state and screen triangles, and remembers in
 * `gl` what is bound or switched on, so that a repeated setting costs no call. The record must
 * match GL: code that binds past it, such as CopyPicture, has to put the binding back, and
 * deleting a bound object has to clear its entry. Start begins a new epoch on a fresh context, and
 * Stop ends it. Textures and targets travel as sealed names and are opened just before GL gets
 * them. Functions that need another target for a moment bind the former one again.
 */
#include "engine/gfx/gl/Device.h"

#include <epoxy/gl.h>

#include <array>
#include <cstddef>

#include "engine/base/Log.h"
#include "engine/gfx/gl/Internal.h"

namespace Qel::Engine::Gl {
namespace {

// OpenGL ES 3.0 promises a fragment shader at least this many. BindTexture doesn't check its unit,
// which must be 0 to 15.
constexpr int UNITS = 16;

// What GL is set to, so that nothing is sent twice.
struct State {
  bool IsReady = false;
  // Sealed names, as Framebuffer is too; VertexArray and Program hold GL's own numbers.
  std::array<uint32_t, UNITS> Textures{};
  int ActiveUnit = 0;
  uint32_t Framebuffer = 0, VertexArray = 0, Program = 0;
  Surface Look;
  bool IsLookKnown = false, HasScissor = false;
  GLuint ScreenArray = 0, ScreenVertices = 0, ScreenIndices = 0;
};
State gl;
uint32_t epoch = 0;

void UseUnit(int unit) {
  if (gl.ActiveUnit == unit) return;
  glActiveTexture(GL_TEXTURE0 + unit);
  gl.ActiveUnit = unit;
}

GLenum Format(int channels) { return channels == 3 ? GL_RGB : GL_RGBA; }

void Switch(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }

}  // namespace

void Start() {
  // These zeros are the defaults of a new context, so Start has to come before anything is bound
  // in it.
  gl = {};
  gl.IsReady = true;
  // Runs from 1 to 255 and then starts at 1 again; 0 is kept for Epoch() without graphics.
  epoch = epoch % 255 + 1;
  glFrontFace(GL_CW);
  // Rows are packed tightly: 5 pixels of 3 bytes are 15, where GL's default of 4 would step 16
  // bytes to the next row.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

// Must be called while the context is still current, since it deletes GL objects.
void Stop() {
  if (!gl.IsReady) return;
  BindVertexArray(0);
  if (gl.ScreenArray) {
    glDeleteVertexArrays(1, &gl.ScreenArray);
    glDeleteBuffers(1, &gl.ScreenVertices);
    glDeleteBuffers(1, &gl.ScreenIndices);
  }
  gl = {};
}

bool IsReady() { return gl.IsReady; }
uint32_t Epoch() { return gl.IsReady ? epoch : 0; }

void ReportErrors(const char* during) {
  if (!gl.IsReady) return;
  GLenum error = glGetError();
  if (error == GL_NO_ERROR) return;
  const char* name = error == GL_INVALID_ENUM                    ? "invalid enum"
                     : error == GL_INVALID_VALUE                 ? "invalid value"
                     : error == GL_INVALID_OPERATION             ? "invalid operation"
                     : error == GL_INVALID_FRAMEBUFFER_OPERATION ? "incomplete framebuffer"
                     : error == GL_OUT_OF_MEMORY                 ? "out of memory"
                                                                 : "unknown error";
  Log::Error(std::string("Graphics: ") + name + " while " + during);
}

std::string Describe() {
  if (!gl.IsReady) return "none";
  auto text = [](GLenum what) {
    auto* found = reinterpret_cast<const char*>(glGetString(what));
    return std::string(found ? found : "?");
  };
  return text(GL_RENDERER) + ", " + text(GL_VERSION);
}

void BindVertexArray(uint32_t array) {
  if (gl.VertexArray == array) return;
  glBindVertexArray(array);
  gl.VertexArray = array;
}

void UseProgram(uint32_t program) {
  if (gl.Program == program) return;
  glUseProgram(program);
  gl.Program = program;
}

// Belongs with the deletion of a program: GL may give its number to a new one, and UseProgram
// would then take that for the one in use.
void ForgetProgram(uint32_t program) {
  if (gl.Program == program) UseProgram(0);
}

uint32_t CreateTexture() {
  GLuint name = 0;
  if (gl.IsReady) glGenTextures(1, &name);
  return Seal(name);
}

void DeleteTexture(uint32_t texture) {
  GLuint name = Open(texture);
  if (!name) return;
  // GL itself unbinds a deleted texture in the current context; the record has to follow, or a new
  // texture with the same name would pass as bound.
  for (uint32_t& bound : gl.Textures)
    if (bound == texture) bound = 0;
  glDeleteTextures(1, &name);
}

void BindTexture(int unit, uint32_t texture) {
  if (!gl.IsReady || gl.Textures[unit] == texture) return;
  UseUnit(unit);
  glBindTexture(GL_TEXTURE_2D, Open(texture));
  gl.Textures[unit] = texture;
}

void SetTextureLevel(uint32_t texture, int level, int width, int height, int channels, const void* pixels) {
  if (!Open(texture)) return;
  BindTexture(0, texture);
  // Needed although BindTexture came before: that returns early when unit 0 already holds this
  // texture, and then unit 3, say, may still be the active one and its texture would get the
  // pixels.
  UseUnit(0);
  glTexImage2D(GL_TEXTURE_2D, level, channels == 3 ? GL_RGB8 : GL_RGBA8, width, height, 0, Format(channels),
               GL_UNSIGNED_BYTE, pixels);
}

void SetTexturePart(uint32_t texture, int x, int y, int width, int height, int channels, const void* pixels) {
  if (!Open(texture)) return;
  BindTexture(0, texture);
  UseUnit(0);
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, Format(channels), GL_UNSIGNED_BYTE, pixels);
}

void SetTextureSampling(uint32_t texture, bool isLinear, bool repeats, int lastLevel) {
  if (!Open(texture)) return;
  BindTexture(0, texture);
  UseUnit(0);
  GLint wrap = repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  // Smaller copies are mixed even for crisp pictures: distant ground would flicker otherwise.
  GLint minify = lastLevel > 0 ? (isLinear ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR)
                 : isLinear    ? GL_LINEAR
                               : GL_NEAREST;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, isLinear ? GL_LINEAR : GL_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, minify);
  // Without this limit GL expects levels down to 1 x 1, and treats a texture that lacks them as
  // incomplete when the minify filter uses mipmaps.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, lastLevel);
}

void MakeMips(uint32_t texture) {
  if (!Open(texture)) return;
  BindTexture(0, texture);
  UseUnit(0);
  glGenerateMipmap(GL_TEXTURE_2D);
}

void MakeDepthTexture(uint32_t texture, int width, int height) {
  if (!Open(texture)) return;
  // Depth textures of this format can't be filtered linearly in OpenGL ES 3.0. The call also
  // leaves the texture bound on the active unit 0, which the next line needs.
  SetTextureSampling(texture, false, false, 0);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT24, width, height, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, nullptr);
}

uint32_t CreateTarget(uint32_t texture, uint32_t depth) {
  GLuint framebuffer = 0;
  if (!gl.IsReady) return 0;
  glGenFramebuffers(1, &framebuffer);
  const uint32_t target = Seal(framebuffer);
  uint32_t before = gl.Framebuffer;
  BindTarget(target);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, Open(texture), 0);
  SetTargetDepth(target, depth);
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
    Log::Error("Graphics: a picture can't be drawn into");
  // glClear obeys the scissor, which would leave the rest of the picture undefined. HasScissor
  // stays true meanwhile, so that the test is switched on again after the clearing.
  if (gl.HasScissor) glDisable(GL_SCISSOR_TEST);
  Clear(true, false, {0, 0, 0, 0});  // the pixels of a new texture are undefined
  if (gl.HasScissor) glEnable(GL_SCISSOR_TEST);
  BindTarget(before);
  return target;
}

void DeleteTarget(uint32_t target) {
  GLuint framebuffer = Open(target);
  if (!framebuffer) return;
  if (gl.Framebuffer == target) BindTarget(0);
  glDeleteFramebuffers(1, &framebuffer);
}

void SetTargetDepth(uint32_t framebuffer, uint32_t depth) {
  if (!gl.IsReady) return;
  uint32_t before = gl.Framebuffer;
  BindTarget(framebuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, Open(depth), 0);
  BindTarget(before);
}

void BindTarget(uint32_t framebuffer) {
  if (!gl.IsReady || gl.Framebuffer == framebuffer) return;
  glBindFramebuffer(GL_FRAMEBUFFER, Open(framebuffer));
  gl.Framebuffer = framebuffer;
}

void CopyPicture(uint32_t from, int fromWidth, int fromHeight, uint32_t to, int toWidth, int toHeight) {
  if (!gl.IsReady) return;
  // Binds past the record, which holds one name for both reading and drawing; the last line sets
  // both back to it. A scissor that is switched on cuts the copy too.
  glBindFramebuffer(GL_READ_FRAMEBUFFER, Open(from));
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, Open(to));
  glBlitFramebuffer(0, 0, fromWidth, fromHeight, 0, 0, toWidth, toHeight, GL_COLOR_BUFFER_BIT, GL_LINEAR);
  glBindFramebuffer(GL_FRAMEBUFFER, Open(gl.Framebuffer));
}

void SetViewport(int x, int y, int width, int height) {
  if (!gl.IsReady) return;
  glViewport(x, y, width, height);
  // glClear ignores the viewport but obeys the scissor, so with this a Clear stays within the same
  // part of the target.
  SetScissor(x, y, width, height);
}

void SetScissor(int x, int y, int width, int height) {
  if (!gl.IsReady) return;
  if (!gl.HasScissor) glEnable(GL_SCISSOR_TEST);
  gl.HasScissor = true;
  glScissor(x, y, width, height);
}

void NoScissor() {
  if (!gl.IsReady || !gl.HasScissor) return;
  glDisable(GL_SCISSOR_TEST);
  gl.HasScissor = false;
}

void Clear(bool color, bool depth, Color background) {
  if (!gl.IsReady) return;
  // GL clears depth only while the depth mask allows writing. If the mask isn't known to be on, it
  // is switched on and the look forgotten, so that the next Apply sends all of it again.
  if (depth && !(gl.IsLookKnown && gl.Look.DepthWrite)) {
    glDepthMask(GL_TRUE);
    gl.IsLookKnown = false;
  }
  glClearColor(background.R, background.G, background.B, background.A);
  glClear((color ? GL_COLOR_BUFFER_BIT : 0) | (depth ? GL_DEPTH_BUFFER_BIT : 0));
}

// `rgba` needs width x height x 4 bytes; without graphics it is left as it was.
void ReadPixels(uint32_t framebuffer, int x, int y, int width, int height, void* rgba) {
  if (!gl.IsReady) return;
  uint32_t before = gl.Framebuffer;
  BindTarget(framebuffer);
  glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
  BindTarget(before);
}

void Apply(const Surface& look) {
  // Refers to gl.Look itself, which may therefore be overwritten only after the last comparison.
  const Surface& old = gl.Look;
  bool all = !gl.IsLookKnown;
  if (!all && look == old) return;
  if (all || look.Mixing != old.Mixing) {
    Switch(GL_BLEND, look.Mixing != Blend::Off);
    // Alpha is summed up apart from colour, so that pictures drawn into a target can be shown on screens.
    switch (look.Mixing) {
      // The blend function can stay as it is: turning blending on again changes Mixing, and that
      // sends a function anew.
      case Blend::Off:
        break;
      case Blend::Alpha:
        // Half clear over half clear gives alpha 0.5 + 0.5 x 0.5 = 0.75; with the factors of the
        // colour it would be 0.5 x 0.5 + 0.5 x 0.5 = 0.5.
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        break;
      case Blend::Add:
        // Adds to the colour only: the target keeps its alpha.
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
        break;
      case Blend::Multiply:
        glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_ZERO, GL_ONE);
        break;
      case Blend::Premultiplied:
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        break;
    }
  }
  if (all || look.Hidden != old.Hidden) {
    Switch(GL_CULL_FACE, look.Hidden != Cull::Off);
    if (look.Hidden != Cull::Off) glCullFace(look.Hidden == Cull::Back ? GL_BACK : GL_FRONT);
  }
  if (all || look.DepthTest != old.DepthTest || look.DepthWrite != old.DepthWrite) {
    Switch(GL_DEPTH_TEST, look.DepthTest || look.DepthWrite);  // without the test GL writes no depth either
    glDepthFunc(look.DepthTest ? GL_LEQUAL : GL_ALWAYS);
    glDepthMask(look.DepthWrite ? GL_TRUE : GL_FALSE);
  }
  if (all || look.OffsetFactor != old.OffsetFactor || look.OffsetUnits != old.OffsetUnits) {
    Switch(GL_POLYGON_OFFSET_FILL, look.OffsetFactor != 0 || look.OffsetUnits != 0);
    glPolygonOffset(look.OffsetFactor, look.OffsetUnits);
  }
  gl.Look = look;
  gl.IsLookKnown = true;
}

void DrawTriangles(std::span<const ScreenVertex> vertices, std::span<const uint16_t> indices) {
  if (!gl.IsReady || indices.empty()) return;
  // The vertex array remembers the attributes and the index buffer, so they are set up once. It
  // has to be bound first, or the index buffer would be attached to another array.
  if (!gl.ScreenArray) {
    glGenVertexArrays(1, &gl.ScreenArray);
    glGenBuffers(1, &gl.ScreenVertices);
    glGenBuffers(1, &gl.ScreenIndices);
    BindVertexArray(gl.ScreenArray);
    glBindBuffer(GL_ARRAY_BUFFER, gl.ScreenVertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, gl.ScreenIndices);
    auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glEnableVertexAttribArray(POSITION);
    glEnableVertexAttribArray(COLOR);
    glEnableVertexAttribArray(UV);
    glVertexAttribPointer(POSITION, 2, GL_FLOAT, GL_FALSE, sizeof(ScreenVertex), at(offsetof(ScreenVertex, Position)));
    glVertexAttribPointer(COLOR, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(ScreenVertex), at(offsetof(ScreenVertex, Tint)));
    glVertexAttribPointer(UV, 2, GL_FLOAT, GL_FALSE, sizeof(ScreenVertex), at(offsetof(ScreenVertex, Uv)));
  }
  BindVertexArray(gl.ScreenArray);
  // Unlike the index buffer, the GL_ARRAY_BUFFER binding isn't part of the vertex array, so it is
  // set each time.
  glBindBuffer(GL_ARRAY_BUFFER, gl.ScreenVertices);
  glBufferData(GL_ARRAY_BUFFER, vertices.size_bytes(), vertices.data(), GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size_bytes(), indices.data(), GL_STREAM_DRAW);
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(indices.size()), GL_UNSIGNED_SHORT, nullptr);
}

// The binding to `point` lasts: SetBlock refills the same buffer, so it needn't be bound there
// again. The name returned is GL's own and means something only in this context.
uint32_t CreateBlock(int point, size_t bytes) {
  GLuint name = 0;
  if (!gl.IsReady) return 0;
  glGenBuffers(1, &name);
  glBindBuffer(GL_UNIFORM_BUFFER, name);
  glBufferData(GL_UNIFORM_BUFFER, bytes, nullptr, GL_DYNAMIC_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, point, name);
  return name;
}

void SetBlock(uint32_t block, std::span<const std::byte> content) {
  if (!gl.IsReady || !block) return;
  glBindBuffer(GL_UNIFORM_BUFFER, block);
  glBufferData(GL_UNIFORM_BUFFER, content.size(), content.data(), GL_DYNAMIC_DRAW);  // a new buffer store: no waiting
}

void DeleteBlock(uint32_t block) {
  if (gl.IsReady && block) glDeleteBuffers(1, &block);
}

}  // namespace Qel::Engine::Gl
