// A place to type, with the usual keys: Shift, Ctrl, Home and End move and mark, Ctrl + A, C, X, V. What an input
// method composes, as for Chinese and Korean, stands underlined at the caret until it is finished. Main thread.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/input/Input.h"
#include "engine/text/TextLayout.h"
#include "engine/ui/Control.h"

namespace Qel::Engine {

class Image;
class Label;
class TextMarks;

class InputField : public Control, private ITextTarget {
 public:
  // A password shows as dots. Return ends a search or an address; from other fields it also goes on to the screen's
  // main button.
  enum class Kind : uint8_t { Text, Integer, Decimal, Lines, Password, Search, Address };

  Event<const std::string&> TextChanged;  // only on a real change, also from code
  Event<const std::string&> EditEnded;    // Return, lost focus, closing; before the click that took the focus

  // Text so far, index of the new letter, the letter itself; gives the letter to add, 0 to refuse it.
  std::function<char32_t(const std::string& text, int index, char32_t added)> Validator;
  int CharacterLimit = 0;  // in code points; 0 = none
  Kind What = Kind::Text;
  bool MarksAll = true;  // with the first press, so that typing replaces what is there; never in a text of many lines

  const std::string& Text() const { return _text; }
  void SetText(std::string text);
  void SetSilently(std::string text);
  void SetPlaceholder(std::string text);  // shown while empty; "@" as in labels

  static Ref<InputField> Focused();  // null: nobody types
  bool HasFocus() const { return _hasFocus; }
  bool IsKeyboardOpen() const { return _hasFocus; }
  void Focus();  // marks the text, or the caret goes to its end
  // Gives it the keyboard before the player has asked, so that he can type at once. Until he presses the field, Escape
  // does not only end his writing, but also goes back.
  void FocusUnasked();
  void TypeOn(std::string_view typed);  // FocusUnasked, and what was typed for it already
  void EndEdit();

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnDisable() override;
  void OnLateUpdate() override;
  void OnPress(int finger, Vec2 pixel) override;
  void OnClick() override;
  bool TakesDrags(Vec2 way) const override;
  void OnDrag(int finger, Vec2 pixel, Vec2 delta) override;

 private:
  friend struct UiAccess;
  void OnText(std::string_view typed) override;
  void OnComposing(std::string_view unfinished) override;
  void KeepComposed() override;
  void OnKey(Key key, bool isRepeat) override;
  void OnShortcut(Key key);
  void Insert(std::string_view typed);
  void Erase(size_t from, size_t to);
  void Show();
  void Changed();

  size_t ShownPlace(size_t place) const;  // from a place in the text to the same in what the label shows
  size_t PlaceOfShown(size_t shown) const;
  size_t MarkBegin() const { return _caret < _markEnd ? _caret : _markEnd; }
  size_t MarkEnd() const { return _caret < _markEnd ? _markEnd : _caret; }
  bool HasMark() const { return _caret != _markEnd; }
  void MoveTo(size_t place, bool marks);
  const TextLayout::Stop* StopOfCaret();
  bool IsFromRight();  // whether the caret's paragraph runs from right to left
  size_t PlaceAt(Vec2 pixel);
  size_t PlaceInLine(int linesDown);                           // caret position after the up or down key
  std::vector<Rect> PlacesOf(size_t begin, size_t end) const;  // of what the label shows, line by line
  void ShowMarks();

  std::string _text, _placeholder;
  std::string _composed;            // shown at the caret, and no part of the text yet
  size_t _caret = 0, _markEnd = 0;  // in bytes; what lies between them is marked
  bool _hasFocus = false, _isUnasked = false;
  bool _isFresh = false;          // has just got the focus: the first press leaves all marked
  bool _isMarkedByPress = false;  // all, a word or a line: it stays marked if the pointer slips before it is let go
  bool _hasChanged = false;       // the text, since the press: what the pointer does before it is let go marks nothing
  double _caretSince = 0;
  Vec2 _pressed{0};
  size_t _pressedPlace = 0;  // in the text; as it lay before a long one moved under the caret
  float _fontSize = 0;       // 0 = that of labels
  Color _textColor = WHITE, _hintColor{1, 1, 1, 0.55f}, _markColor{0.35f, 0.5f, 0.85f, 0.7f};
  Ref<Label> _label, _hint;
  Ref<Image> _line;
  Ref<TextMarks> _marks, _underline;
  Rect _placed;  // where the window was last told that the caret is
};

}  // namespace Qel::Engine
