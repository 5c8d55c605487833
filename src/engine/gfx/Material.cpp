/*
 * Keeps the values and keywords of materials and hands them to compiled shader programs. Each
 * material owns a 16-bit slot in materialSlots, through which a draw finds its material. Changes
 * of values take a new stamp from one shared counter, and changes that may alter the order of
 * draws set IsOrderStale. SendValues compares the stamps of material and globals with those the
 * variant saw last, and so sends plain uniforms only after a change.
 */
#include "engine/gfx/Material.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "engine/gfx/Globals.h"
#include "engine/gfx/Internal.h"

namespace Qel::Engine {

// Never destroyed: a material held by some other global may die after this file's own.
MaterialSlots& materialSlots = *new MaterialSlots;

namespace {

const PropertyId MAIN_COLOR = Property("_MainColor"), MAIN_TEXTURE = Property("_MainTex"),
                 MAIN_OFFSET = Property("_MainTexOffset");

std::map<PropertyId, PropertyValue> globals;
// Materials and globals share one counter, so no stamp is given out twice. NextStamp starts with
// 2, which leaves 0 free to mean "no material" in SendValues.
uint64_t globalsStamp = 1, lastStamp = 1;
TexturePtr noTexture;

// Two vectors become eight floats in the order x, y, z, w, which relies on Vec4 being four floats
// without gaps. An empty span must not be indexed, hence the null pointer.
std::vector<float> Copy(std::span<const Vec4> values) {
  const float* first = values.empty() ? nullptr : &values[0].x;
  return {first, first + values.size() * 4};
}

Vec4 ToVec4(Color c) { return {c.R, c.G, c.B, c.A}; }

}  // namespace

uint64_t NextStamp() { return ++lastStamp; }

// Takes the slot freed last, or a new one at the end. At the limit it throws before a slot is
// taken, so nothing has to be given back. A reused number now stands for another material, so the
// order is stale.
Material::Material() : _stamp(NextStamp()) {
  if (materialSlots.Free.empty()) {
    if (materialSlots.All.size() == UINT16_MAX) throw std::length_error("More than 65535 materials live at once");
    _slot = static_cast<uint16_t>(materialSlots.All.size());
    materialSlots.All.push_back(this);
  } else {
    _slot = materialSlots.Free.back();
    materialSlots.Free.pop_back();
    materialSlots.All[_slot] = this;
  }
  materialSlots.IsOrderStale = true;
}

Material::~Material() {
  materialSlots.All[_slot] = nullptr;
  materialSlots.Free.push_back(_slot);
}

MaterialPtr Material::Create(std::string_view shader) {
  MaterialPtr material(new Material);
  material->SetShader(shader);
  return material;
}

// The shader has to be in place before CopyPropertiesFrom, which asks it for the keyword mask. The
// copy gets its own slot and stamp.
MaterialPtr Material::Copy() const {
  MaterialPtr copy(new Material);
  copy->Name = Name;
  copy->_shader = _shader;
  copy->_queue = _queue;
  copy->CopyPropertiesFrom(*this);
  return copy;
}

// A queue chosen with SetRenderQueue is lost here, so set it afterwards. The mask is computed anew
// because each shader numbers the keywords in its own way.
void Material::SetShader(std::string_view shader) {
  _shader = Shader::Find(shader);
  _keywordMask = _shader->Mask(_keywords);
  _queue = _shader->Queue;
  _stamp = NextStamp();
  materialSlots.IsOrderStale = true;
}

const std::string& Material::ShaderName() const { return _shader->Name; }

void Material::CopyPropertiesFrom(const Material& other) {
  if (this == &other) return;
  _values = other._values;
  _keywords = other._keywords;
  _keywordMask = _shader->Mask(_keywords);
  _stamp = NextStamp();
  materialSlots.IsOrderStale = true;
}

// Takes no new stamp: the values stay the same, and SendValues keeps its stamps per variant, so a
// variant that has not seen these values gets them anyway.
void Material::SetKeyword(KeywordId keyword, bool on) {
  if (HasKeyword(keyword) == on) return;
  if (on)
    _keywords.push_back(keyword);
  else
    std::erase(_keywords, keyword);
  _keywordMask = _shader->Mask(_keywords);
}

bool Material::HasKeyword(KeywordId keyword) const {
  return std::find(_keywords.begin(), _keywords.end(), keyword) != _keywords.end();
}

// An equal value ends early, so repeating it in each frame causes no new upload. Values of
// different types are never equal: replacing the int 1 by the float 1 counts as a change.
void Material::Put(PropertyId property, PropertyValue value) {
  auto at = std::find_if(_values.begin(), _values.end(), [&](const Entry& e) { return e.Id == property; });
  if (at == _values.end())
    _values.push_back({property, std::move(value)});
  else if (at->Value == value)
    return;
  else
    at->Value = std::move(value);
  _stamp = NextStamp();
  if (property == MAIN_TEXTURE) materialSlots.IsOrderStale = true;
}

void Material::Set(PropertyId property, int value) { Put(property, value); }
void Material::Set(PropertyId property, float value) { Put(property, value); }
void Material::Set(PropertyId property, Vec4 value) { Put(property, value); }
void Material::Set(PropertyId property, Color value) { Put(property, ToVec4(value)); }
void Material::Set(PropertyId property, std::span<const float> values) {
  Put(property, std::vector<float>(values.begin(), values.end()));
}
void Material::Set(PropertyId property, TexturePtr texture) { Put(property, std::move(texture)); }

// The pointer leads into the list of values and holds only until the next Set or
// CopyPropertiesFrom.
const PropertyValue* Material::Find(PropertyId property) const {
  for (const Entry& entry : _values)
    if (entry.Id == property) return &entry.Value;
  return nullptr;
}

void Material::SetMainColor(Color color) { Set(MAIN_COLOR, color); }

// A colour is stored as a Vec4, so a value of another type reads as white, just like an unset one.
Color Material::MainColor() const {
  const PropertyValue* value = Find(MAIN_COLOR);
  const Vec4* color = value ? std::get_if<Vec4>(value) : nullptr;
  return color ? Color(color->x, color->y, color->z, color->w) : WHITE;
}

void Material::SetMainTexture(TexturePtr texture) { Set(MAIN_TEXTURE, std::move(texture)); }

TexturePtr Material::MainTexture() const {
  const PropertyValue* value = Find(MAIN_TEXTURE);
  const TexturePtr* texture = value ? std::get_if<TexturePtr>(value) : nullptr;
  return texture ? *texture : nullptr;
}

void Material::SetTextureOffset(PropertyId texture, Vec2 offset) {
  // Scrolling surfaces set an offset in each frame. Whole widths change nothing but would eat up the precision.
  offset -= Vec2(std::floor(offset.x), std::floor(offset.y));
  // An offset of 3.25 has become 0.25 here, and one of -0.25 has become 0.75. Except for the main
  // texture, the name is built and looked up on each call.
  Set(texture == MAIN_TEXTURE ? MAIN_OFFSET : Property(std::string(NameOf(texture)) + "Offset"), Vec4(offset, 0, 0));
}

void Material::SetRenderQueue(int queue) {
  if (_queue == queue) return;
  _queue = queue;
  materialSlots.IsOrderStale = true;
}

TexturePtr MaterialAccess::NoTexture() {
  if (!noTexture) noTexture = Texture::White();
  return noTexture;
}

namespace Globals {
namespace {

void Put(PropertyId property, PropertyValue value) {
  // Gets a copy, not a move, because the value is still needed for the comparison when the
  // property exists already.
  auto [at, isNew] = globals.try_emplace(property, value);
  if (!isNew) {
    if (at->second == value) return;
    at->second = std::move(value);
  }
  globalsStamp = NextStamp();
}

}  // namespace

void Set(PropertyId property, int value) { Put(property, value); }
void Set(PropertyId property, float value) { Put(property, value); }
void Set(PropertyId property, Vec4 value) { Put(property, value); }
void Set(PropertyId property, Color value) { Put(property, ToVec4(value)); }
void Set(PropertyId property, std::span<const float> values) {
  Put(property, std::vector<float>(values.begin(), values.end()));
}
void Set(PropertyId property, std::span<const Vec4> values) { Put(property, Copy(values)); }
void Set(PropertyId property, TexturePtr texture) { Put(property, std::move(texture)); }

}  // namespace Globals

// The new stamp makes the variants send their values again, and NoTexture fetches the white
// texture anew when it is next needed.
void ClearGlobals() {
  globals.clear();
  noTexture.reset();
  globalsStamp = NextStamp();
}

// Each uniform takes the first value found: the material's, the global one, the shader's default,
// white for `_MainColor`, and last zero. The program has to be made current with Gl::Use first.
void SendValues(Shader& shader, Shader::Variant& variant, const Material* material) {
  static constexpr float WHITE_VALUES[] = {1, 1, 1, 1};
  const Gl::Program& program = variant.Program;
  uint64_t stamp = material ? MaterialAccess::Stamp(*material) : 0;
  bool isSame = variant.MaterialStamp == stamp && variant.GlobalsStamp == globalsStamp && stamp != 0;
  for (size_t i = 0; i < program.Uniforms.size(); ++i) {
    const Gl::Uniform& uniform = program.Uniforms[i];
    bool isPicture = uniform.Kind == Gl::UniformKind::Picture;
    if (isSame && !isPicture) continue;  // the program keeps its other uniforms, but textures must be bound again
    PropertyId id = variant.Ids[i];
    const PropertyValue* value = material ? material->Find(id) : nullptr;
    if (!value) {
      auto global = globals.find(id);
      if (global != globals.end()) value = &global->second;
    }
    if (isPicture) {
      const TexturePtr* texture = value ? std::get_if<TexturePtr>(value) : nullptr;
      // A missing value, a value of another type and a null pointer all end in the white texture,
      // which leaves a colour multiplied with it unchanged.
      const Texture& shown = texture && *texture ? **texture : *MaterialAccess::NoTexture();
      Gl::BindTexture(uniform.Unit, TextureAccess::Name(shown));
    } else if (!value) {
      auto known = std::find_if(shader.Defaults.begin(), shader.Defaults.end(), [&](auto& v) { return v.Id == id; });
      if (known != shader.Defaults.end())
        Gl::Send(uniform, known->Numbers);
      else if (id == MAIN_COLOR)
        Gl::Send(uniform, WHITE_VALUES);
      else
        Gl::Send(uniform, 0);
    } else if (auto* whole = std::get_if<int>(value)) {
      Gl::Send(uniform, *whole);
    } else if (auto* number = std::get_if<float>(value)) {
      Gl::Send(uniform, std::span(number, 1));
    } else if (auto* vector = std::get_if<Vec4>(value)) {
      Gl::Send(uniform, std::span(&vector->x, 4));
    } else if (auto* list = std::get_if<std::vector<float>>(value)) {
      Gl::Send(uniform, *list);
    }
  }
  variant.MaterialStamp = stamp;
  variant.GlobalsStamp = globalsStamp;
}

}  // namespace Qel::Engine
