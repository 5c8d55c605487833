// A place to type. Main thread.
#pragma once
#include <functional>
#include <string>

#include "engine/input/Input.h"
#include "engine/ui/Control.h"

namespace Qel::Engine {

class Image;
class Label;

class InputField : public Control, private ITextTarget {
 public:
  enum class Kind : uint8_t { Text, Integer, Decimal, Lines };

  Event<const std::string&> TextChanged;  // only on a real change, also from code
  Event<const std::string&> EditEnded;    // Return, lost focus, closing; before the click that took the focus

  // Text so far, index of the new letter, the letter itself; gives the letter to add, 0 to refuse it.
  std::function<char32_t(const std::string& text, int index, char32_t added)> Validator;
  int CharacterLimit = 0;  // in code points; 0 = none
  Kind What = Kind::Text;

  const std::string& Text() const { return _text; }
  void SetText(std::string text);
  void SetSilently(std::string text);
  void SetPlaceholder(std::string text);  // shown while empty; "@" as in labels

  bool HasFocus() const { return _hasFocus; }
  bool IsKeyboardOpen() const { return _hasFocus; }
  void Focus();
  void EndEdit();

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnDisable() override;
  void OnLateUpdate() override;
  void OnClick() override;

 private:
  friend struct UiAccess;
  void OnText(std::string_view typed) override;
  void OnKey(Key key, bool isRepeat) override;
  void Insert(std::string_view typed);
  void Erase(size_t from, size_t to);
  void Show();
  void Changed();

  std::string _text, _placeholder;
  size_t _caret = 0;  // in bytes
  bool _hasFocus = false;
  double _caretSince = 0;
  float _fontSize = 0;  // 0 = that of labels
  Ref<Label> _label, _hint;
  Ref<Image> _line;
};

}  // namespace Qel::Engine
