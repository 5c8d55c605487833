/*
 * Compiles and links shader pairs, lists the uniforms that callers may set, and sends values to
 * them. CompileProgram sorts active uniforms into a few reserved locations and the general list,
 * and gives samplers their texture units once. The Send functions write to whichever program is
 * current, so Use must come first. Failures are appended to `problem` as text, and a program that
 * could not be built has the name 0.
 */
#include "engine/gfx/gl/Program.h"

#include <epoxy/gl.h>

#include <algorithm>

#include "engine/gfx/gl/Device.h"
#include "engine/gfx/gl/Internal.h"

namespace Qel::Engine::Gl {
namespace {

// Returns 0 on failure and appends the log to `problem`, so the messages of both stages can gather
// there.
GLuint Compile(GLenum kind, const std::string& source, std::string& problem) {
  GLuint shader = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  GLint isGood = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &isGood);
  if (isGood) return shader;
  char log[4096] = "";
  glGetShaderInfoLog(shader, sizeof log, nullptr, log);
  problem += std::string(kind == GL_VERTEX_SHADER ? "vertex part: " : "fragment part: ") + log;
  glDeleteShader(shader);
  return 0;
}

// Sets Width, the floats in one element (9 for a mat3), or Kind. False means that Send has no way
// to fill this type.
bool Describe(GLenum type, Uniform& uniform) {
  switch (type) {
    case GL_FLOAT:
      uniform.Width = 1;
      return true;
    case GL_FLOAT_VEC2:
      uniform.Width = 2;
      return true;
    case GL_FLOAT_VEC3:
      uniform.Width = 3;
      return true;
    case GL_FLOAT_VEC4:
      uniform.Width = 4;
      return true;
    case GL_FLOAT_MAT3:
      uniform.Width = 9;
      return true;
    case GL_FLOAT_MAT4:
      uniform.Width = 16;
      return true;
    case GL_INT:
    case GL_BOOL:
      uniform.Kind = UniformKind::Integer;
      return true;
    case GL_SAMPLER_2D:
      uniform.Kind = UniformKind::Picture;
      return true;
    default:
      return false;
  }
}

}  // namespace

Program CompileProgram(const std::string& vertex, const std::string& fragment, std::string& problem) {
  Program program;
  if (!IsReady()) return program;
  GLuint first = Compile(GL_VERTEX_SHADER, vertex, problem);
  // Compiled even if the first stage failed, so that one attempt reports the errors of both.
  GLuint second = Compile(GL_FRAGMENT_SHADER, fragment, problem);
  if (first && second) {
    program.Name = glCreateProgram();
    glAttachShader(program.Name, first);
    glAttachShader(program.Name, second);
    glLinkProgram(program.Name);
    GLint isGood = 0;
    glGetProgramiv(program.Name, GL_LINK_STATUS, &isGood);
    if (!isGood) {
      char log[4096] = "";
      glGetProgramInfoLog(program.Name, sizeof log, nullptr, log);
      problem += std::string("linking: ") + log;
      glDeleteProgram(program.Name);
      program.Name = 0;
    }
  }
  // GL keeps attached shaders alive until the program goes, and ignores the name 0 of a failed
  // stage.
  glDeleteShader(first);
  glDeleteShader(second);
  if (!program.Name) return program;

  GLuint block = glGetUniformBlockIndex(program.Name, "Frame");
  if (block != GL_INVALID_INDEX) glUniformBlockBinding(program.Name, block, FRAME_BLOCK);
  // glUniform1i below writes to the current program, so this one must be in use before the
  // samplers get their units.
  UseProgram(program.Name);
  GLint count = 0;
  int unit = 0;
  glGetProgramiv(program.Name, GL_ACTIVE_UNIFORMS, &count);
  for (GLint i = 0; i < count; ++i) {
    char name[256];
    GLsizei length = 0;
    GLint size = 0;
    GLenum type = 0;
    glGetActiveUniform(program.Name, i, sizeof name, &length, &size, &type, name);
    Uniform uniform{.Name = std::string(name, length), .Count = size};
    uniform.Location = glGetUniformLocation(program.Name, name);
    // GL reports an array `_Colors` as `_Colors[0]`. The suffix is cut before the comparisons
    // below, so reserved arrays match too.
    if (uniform.Name.ends_with("[0]")) uniform.Name.resize(uniform.Name.size() - 3);
    if (uniform.Location < 0) continue;  // member of a uniform block
    if (uniform.Name == "_Entry") {
      program.EntryLocation = uniform.Location;
    } else if (uniform.Name == "_Bones") {
      program.BonesLocation = uniform.Location;
    } else if (uniform.Name == "_Pieces") {
      program.PiecesLocation = uniform.Location;
    } else if (Describe(type, uniform)) {
      if (uniform.Kind == UniformKind::Picture) {
        // Units count up in the order GL lists the samplers: the first gets 0, the next 1. They
        // stay fixed, so drawing only has to bind textures.
        uniform.Unit = unit++;
        glUniform1i(uniform.Location, uniform.Unit);
      }
      program.Uniforms.push_back(std::move(uniform));
    } else {
      // The program stays usable; only this uniform is left out. Callers must judge success by the
      // name, not by an empty `problem`.
      problem += "unusable type of " + uniform.Name + "\n";
    }
  }
  return program;
}

// Without a context only the record is cleared. Clearing it also makes a second call harmless.
void DeleteProgram(Program& program) {
  if (IsReady() && program.Name) {
    ForgetProgram(program.Name);
    glDeleteProgram(program.Name);
  }
  program = {};
}

void Use(const Program& program) { UseProgram(program.Name); }

void Send(const Uniform& uniform, std::span<const float> values) {
  if (uniform.Kind == UniformKind::Integer) {
    // Only the first value counts and its fraction is cut off, so 2.9 is sent as 2.
    Send(uniform, values.empty() ? 0 : static_cast<int>(values[0]));
    return;
  }
  float padded[16] = {};
  // Missing components become 0: a single 0.5 for a vec4 is sent as 0.5, 0, 0, 0.
  if (values.size() < static_cast<size_t>(uniform.Width)) {  // a float for a vec4, ...
    std::copy(values.begin(), values.end(), padded);
    values = std::span(padded).first(uniform.Width);
  }
  // Sends whole elements only, and no more than the shader declares. Ten floats for a vec4 array
  // of 4 give 10 / 4 = 2 elements, and the last two floats are dropped.
  int count = std::min(uniform.Count, static_cast<int>(values.size()) / uniform.Width);
  const float* data = values.data();
  switch (uniform.Width) {
    case 1:
      glUniform1fv(uniform.Location, count, data);
      break;
    case 2:
      glUniform2fv(uniform.Location, count, data);
      break;
    case 3:
      glUniform3fv(uniform.Location, count, data);
      break;
    case 4:
      glUniform4fv(uniform.Location, count, data);
      break;
    case 9:
      glUniformMatrix3fv(uniform.Location, count, GL_FALSE, data);
      break;
    case 16:
      glUniformMatrix4fv(uniform.Location, count, GL_FALSE, data);
      break;
  }
}

void Send(const Uniform& uniform, int value) {
  if (uniform.Kind == UniformKind::Integer)
    glUniform1i(uniform.Location, value);
  else
    Send(uniform, std::span(std::initializer_list<float>{static_cast<float>(value)}));
}

void SendEntry(const Program& program, const Vec4 (&values)[ENTRY_VALUES]) {
  // The location is negative when the shader does not use the array, since GL drops unused
  // uniforms.
  if (program.EntryLocation >= 0) glUniform4fv(program.EntryLocation, ENTRY_VALUES, &values[0].x);
}

// The two arrays are independent: an empty span leaves the values sent earlier to this program in
// place.
void SendBody(const Program& program, std::span<const Vec4> bones, std::span<const Vec4> pieces) {
  if (program.BonesLocation >= 0 && !bones.empty())
    glUniform4fv(program.BonesLocation, static_cast<GLsizei>(bones.size()), &bones[0].x);
  if (program.PiecesLocation >= 0 && !pieces.empty())
    glUniform4fv(program.PiecesLocation, static_cast<GLsizei>(pieces.size()), &pieces[0].x);
}

}  // namespace Qel::Engine::Gl
