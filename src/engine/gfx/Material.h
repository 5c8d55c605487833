// How a surface is drawn: a shader, its variant and its values. Shared by counting; a change shows on everything that
// uses it. Main thread.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"
#include "engine/gfx/Property.h"

namespace Qel::Engine {

class Shader;

using PropertyValue = std::variant<int, float, Vec4, std::vector<float>, std::vector<Vec4>, TexturePtr>;

class Material {
 public:
  static MaterialPtr Create(std::string_view shader);  // "Chunk" is the asset Shaders/Chunk; an unknown one is magenta
  MaterialPtr Copy() const;
  ~Material();
  Material(const Material&) = delete;
  Material& operator=(const Material&) = delete;

  void SetShader(std::string_view shader);  // keeps the values, takes the shader's queue
  const std::string& ShaderName() const;
  void CopyPropertiesFrom(const Material& other);  // values and keywords
  void SetKeyword(KeywordId keyword, bool on);     // chooses a variant; unknown to the shader: no effect
  bool HasKeyword(KeywordId keyword) const;

  // A value the shader does not know is kept and ignored.
  void Set(PropertyId property, int value);
  void Set(PropertyId property, float value);
  void Set(PropertyId property, Vec4 value);
  void Set(PropertyId property, Color value);
  void Set(PropertyId property, std::span<const float> values);
  void Set(PropertyId property, TexturePtr texture);
  const PropertyValue* Find(PropertyId property) const;

  // `_MainColor` in shaders: multiplied with everything. Not the same as the property "_Color".
  void SetMainColor(Color color);
  Color MainColor() const;
  void SetMainTexture(TexturePtr texture);  // `_MainTex`
  TexturePtr MainTexture() const;
  void SetTextureOffset(PropertyId texture, Vec2 offset);  // `_MainTexOffset` for `_MainTex`; in widths of the texture

  // Up to 2500: solid, drawn front to back. Above: transparent, drawn back to front after all solid ones.
  int RenderQueue() const { return _queue; }
  void SetRenderQueue(int queue);

  std::string Name;

 private:
  friend struct MaterialAccess;
  Material();
  void Put(PropertyId property, PropertyValue value);

  struct Entry {
    PropertyId Id;
    PropertyValue Value;
  };
  std::shared_ptr<Shader> _shader;
  std::vector<Entry> _values;
  std::vector<KeywordId> _keywords;
  uint32_t _keywordMask = 0;  // bits of the keywords, as the shader numbers them
  int _queue = 2000;
  uint16_t _slot;   // among living materials
  uint64_t _stamp;  // another one after every change of a value
};

}  // namespace Qel::Engine
