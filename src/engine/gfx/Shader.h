// One GLSL ES 3.00 file, both parts in one text, and its compiled variants. For this folder; others use Material.
//
// The text is compiled twice, with VERTEX or FRAGMENT defined and VARYING standing for `out` or `in`. Version and
// precision are put in front. Lines of its header (GLSL itself skips them):
//   #pragma queue 2000                 up to 2500 solid, above transparent
//   #pragma blend off|alpha|add|multiply|premultiplied
//   #pragma cull back|front|off
//   #pragma depth test write           or one of them, or off
//   #pragma offset FACTOR UNITS        polygon offset; numbers or names of properties
//   #pragma keywords ONE TWO           each may be defined or not, as a material asks
//   #pragma value _Name 1 0 0 1        where neither material nor globals set it; numbers are 0, pictures white
//   #include "Other.glsl"              from the same folder
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/gfx/Property.h"
#include "engine/gfx/gl/Device.h"
#include "engine/gfx/gl/Program.h"

namespace Qel::Engine {

class Shader {
 public:
  struct Value {
    PropertyId Id;
    std::vector<float> Numbers;
  };
  struct Variant {
    uint32_t Keywords = 0;
    Gl::Program Program;
    std::vector<PropertyId> Ids;  // of the program's uniforms
    // Stamps of the values that the program was last given.
    uint64_t MaterialStamp = 0, GlobalsStamp = 0;
  };

  // Throws std::runtime_error with the line that makes no sense.
  static std::shared_ptr<Shader> Parse(std::string name, std::string_view text);
  static std::shared_ptr<Shader> Find(std::string_view name);  // Shaders/Name, else the magenta one and an error line
  static std::shared_ptr<Shader> Magenta(std::string name);
  ~Shader();

  uint32_t Mask(const std::vector<KeywordId>& keywords) const;
  Variant& Compiled(uint32_t keywords, bool hasInstances);  // compiles at first use; magenta when refused

  std::string Name;
  int Queue = 2000;
  Gl::Surface Surface;
  PropertyId OffsetFactor{}, OffsetUnits{};
  bool HasOffsetProperties = false;
  std::vector<KeywordId> Keywords;
  std::vector<Value> Defaults;

 private:
  Shader() = default;
  std::string _text;
  std::vector<std::unique_ptr<Variant>> _variants;
  uint32_t _epoch = 0;  // of the context they were compiled for
};

}  // namespace Qel::Engine
