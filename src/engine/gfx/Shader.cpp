#include "engine/gfx/Shader.h"

#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Engine {
namespace {

// The top bit of Variant::Keywords. Parse allows 30 keywords, which take bits 0 to 29, so the two
// never meet.
constexpr uint32_t WITH_INSTANCES = 1u << 31;

constexpr std::string_view MAGENTA = R"(
uniform vec4 _Entry[6];
layout(std140) uniform Frame { mat4 _ViewProjection; };
#ifdef VERTEX
layout(location = 0) in vec3 a_Position;
void main() {
  vec4 p = vec4(a_Position, 1.0);
  gl_Position = _ViewProjection * vec4(dot(_Entry[0], p), dot(_Entry[1], p), dot(_Entry[2], p), 1.0);
}
#else
out vec4 o_Color;
void main() { o_Color = vec4(1.0, 0.0, 1.0, 1.0); }
#endif
)";

template <class T>
T Choose(std::string_view word, std::initializer_list<std::pair<std::string_view, T>> choices) {
  for (auto& [name, value] : choices)
    if (name == word) return value;
  throw std::runtime_error("unknown word \"" + std::string(word) + "\"");
}

void ReadPragma(Shader& shader, const std::vector<std::string_view>& words) {
  std::string_view what = words[1];
  auto word = [&](size_t i) {
    if (i >= words.size()) throw std::runtime_error("\"" + std::string(what) + "\" lacks a value");
    return words[i];
  };
  if (what == "queue") {
    std::optional<int> queue = ReadNumber<int>(word(2));
    if (!queue) throw std::runtime_error("the queue is a number");
    shader.Queue = *queue;
  } else if (what == "blend") {
    shader.Surface.Mixing = Choose<Gl::Blend>(word(2), {{"off", Gl::Blend::Off},
                                                        {"alpha", Gl::Blend::Alpha},
                                                        {"add", Gl::Blend::Add},
                                                        {"multiply", Gl::Blend::Multiply},
                                                        {"premultiplied", Gl::Blend::Premultiplied}});
  } else if (what == "cull") {
    shader.Surface.Hidden =
        Choose<Gl::Cull>(word(2), {{"back", Gl::Cull::Back}, {"front", Gl::Cull::Front}, {"off", Gl::Cull::Off}});
  } else if (what == "depth") {
    // The line names the whole state: "depth test" turns writing off, and "off" yields a null flag
    // that sets nothing.
    shader.Surface.DepthTest = shader.Surface.DepthWrite = false;
    for (size_t i = 2; i < words.size(); ++i)
      if (bool* flag = Choose<bool*>(
              words[i], {{"test", &shader.Surface.DepthTest}, {"write", &shader.Surface.DepthWrite}, {"off", nullptr}}))
        *flag = true;
  } else if (what == "offset") {
    std::optional<float> factor = ReadNumber<float>(word(2)), units = ReadNumber<float>(word(3));
    // One word that is no number is enough to make both of them property names; the fixed offsets
    // in Surface then stay untouched.
    shader.HasOffsetProperties = !factor || !units;
    if (shader.HasOffsetProperties) {
      shader.OffsetFactor = Property(word(2));
      shader.OffsetUnits = Property(word(3));
    } else {
      shader.Surface.OffsetFactor = *factor;
      shader.Surface.OffsetUnits = *units;
    }
  } else if (what == "keywords") {
    for (size_t i = 2; i < words.size(); ++i) shader.Keywords.push_back(Keyword(words[i]));
  } else if (what == "value") {
    Shader::Value value{Property(word(2)), {}};
    for (size_t i = 3; i < words.size(); ++i) {
      std::optional<float> number = ReadNumber<float>(words[i]);
      if (!number) throw std::runtime_error("\"" + std::string(words[i]) + "\" is not a number");
      value.Numbers.push_back(*number);
    }
    shader.Defaults.push_back(std::move(value));
  }
}

// Puts the expanded file in place of each #include line of exactly two words. The first and last
// character of the name are cut off whatever they are. The text itself has depth 0, files may nest
// 8 deep, and a ring of includes ends in the exception at depth 9.
std::string Expand(std::string_view text, int depth) {
  if (depth > 8) throw std::runtime_error("a file includes itself");
  std::string out;
  while (!text.empty()) {
    size_t end = text.find('\n');
    std::string_view line = text.substr(0, end);
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    std::vector<std::string_view> words = line.starts_with('#') ? Words(line) : std::vector<std::string_view>();
    if (words.size() == 2 && words[0] == "#include" && words[1].size() > 2) {
      std::string_view name = words[1].substr(1, words[1].size() - 2);
      std::vector<std::byte> file = Resources::ReadFile("Shaders/" + std::string(name));
      if (file.empty()) throw std::runtime_error("there is no " + std::string(name));
      out += Expand({reinterpret_cast<const char*>(file.data()), file.size()}, depth + 1);
      continue;
    }
    // Even a last line without a break gets one: Parse cuts one character after each line and
    // would lose a letter otherwise.
    out.append(line).push_back('\n');
  }
  return out;
}

}  // namespace

std::shared_ptr<Shader> Shader::Parse(std::string name, std::string_view text) {
  std::shared_ptr<Shader> shader(new Shader);
  shader->Name = std::move(name);
  shader->_text = Expand(text, 0);
  std::string_view rest = shader->_text;
  while (!rest.empty()) {
    size_t end = std::min(rest.find('\n'), rest.size() - 1);
    std::string_view line = rest.substr(0, end);
    rest.remove_prefix(end + 1);
    if (!line.starts_with("#pragma")) continue;
    std::vector<std::string_view> words = Words(line);
    if (words.size() > 1) ReadPragma(*shader, words);
  }
  if (shader->Keywords.size() > 30) throw std::runtime_error("more than 30 keywords");
  return shader;
}

std::shared_ptr<Shader> Shader::Find(std::string_view name) {
  return Resources::Load<Shader>("Shaders/" + std::string(name));
}

std::shared_ptr<Shader> Shader::Magenta(std::string name) { return Parse(std::move(name), MAGENTA); }

Shader::~Shader() {
  // Program numbers of an earlier context may belong to other programs in the present one, so they
  // are left alone.
  if (_epoch != Gl::Epoch()) return;
  for (auto& variant : _variants) Gl::DeleteProgram(variant->Program);
}

// Bit i stands for Keywords[i]; keywords that this shader doesn't list are dropped. With ONE, TWO
// and THREE listed, asking for THREE and FOUR gives 4, and so shares the variant of THREE alone.
uint32_t Shader::Mask(const std::vector<KeywordId>& keywords) const {
  uint32_t mask = 0;
  for (size_t i = 0; i < Keywords.size(); ++i)
    for (KeywordId keyword : keywords)
      if (keyword == Keywords[i]) mask |= 1u << i;
  return mask;
}

Shader::Variant& Shader::Compiled(uint32_t keywords, bool hasInstances) {
  if (hasInstances) keywords |= WITH_INSTANCES;
  // The old programs went with their context, so the entries are dropped without deleting them.
  // References handed out before end here; otherwise they stay good while the list grows, because
  // each variant has its own allocation.
  if (_epoch != Gl::Epoch()) _variants.clear();
  _epoch = Gl::Epoch();
  for (auto& variant : _variants)
    if (variant->Keywords == keywords) return *variant;

  std::string head = "#version 300 es\nprecision highp float;\nprecision highp int;\n";
  if (hasInstances) head += "#define INSTANCED\n";
  for (size_t i = 0; i < Keywords.size(); ++i)
    if (keywords >> i & 1) head += "#define " + std::string(NameOf(Keywords[i])) + "\n";
  auto compile = [&](std::string_view text, std::string& problem) {
    return Gl::CompileProgram(head + "#define VERTEX\n#define VARYING out\n#line 1\n" + std::string(text),
                              head + "#define FRAGMENT\n#define VARYING in\n#line 1\n" + std::string(text), problem);
  };
  auto variant = std::make_unique<Variant>();
  variant->Keywords = keywords;
  std::string problem;
  variant->Program = compile(_text, problem);
  if (!problem.empty()) Log::Error("Shader " + Name + ", " + problem);
  // The magenta program is stored under the same keywords, so a refused text is neither compiled
  // nor reported again until the context changes.
  if (!variant->Program.Name) variant->Program = compile(MAGENTA, problem);
  for (const Gl::Uniform& uniform : variant->Program.Uniforms) variant->Ids.push_back(Property(uniform.Name));
  return *_variants.emplace_back(std::move(variant));
}

}  // namespace Qel::Engine
