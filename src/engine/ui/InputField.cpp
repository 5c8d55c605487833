#include "engine/ui/InputField.h"

#include <algorithm>

#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Window.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Internal.h"
#include "engine/ui/Label.h"

namespace Qel::Engine {
namespace {

constexpr float MARGIN = 24, CARET_WIDTH = 4;
constexpr double BLINK = 0.5;  // s

bool IsInside(char c) { return (c & 0xC0) == 0x80; }  // not the first byte of a letter

size_t Next(const std::string& text, size_t at) {
  if (at < text.size()) ++at;
  while (at < text.size() && IsInside(text[at])) ++at;
  return at;
}
size_t Previous(const std::string& text, size_t at) {
  if (at > 0) --at;
  while (at > 0 && IsInside(text[at])) --at;
  return at;
}
int CountLetters(std::string_view text) {
  return static_cast<int>(std::count_if(text.begin(), text.end(), [](char c) { return !IsInside(c); }));
}

char32_t Decode(std::string_view letter) {
  auto byte = [&](size_t i) { return static_cast<char32_t>(static_cast<uint8_t>(letter[i])); };
  if (letter.size() == 1) return byte(0);
  char32_t code = byte(0) & (0xFF >> (letter.size() + 1));
  for (size_t i = 1; i < letter.size(); ++i) code = code << 6 | (byte(i) & 0x3F);
  return code;
}

std::string Encode(char32_t code) {
  if (code < 0x80) return {static_cast<char>(code)};
  std::string out;
  int more = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
  constexpr int HEADS[] = {0, 0xC0, 0xE0, 0xF0};
  out.push_back(static_cast<char>(HEADS[more] | code >> (6 * more)));
  while (more-- > 0) out.push_back(static_cast<char>(0x80 | (code >> (6 * more) & 0x3F)));
  return out;
}

}  // namespace

void InputField::OnCreate() {
  // The text lies in a part of its own that cuts off what is too long.
  SceneObject& area = *SceneObject::Create("Area", ObjectRef(&Object())).Get();
  area.IsListed = false;
  RectNode& node = RectNode::Of(area);
  node.Stretch();
  node.SetOffsets({MARGIN, 0}, {-MARGIN, 0});
  area.Add<RectMask>();
  auto write = [&](const char* name, Color tint) {
    Ref<Label> label = SceneObject::Create(name, ObjectRef(&area))->Add<Label>();
    label->Node().Stretch();
    label->SetRich(false);
    label->SetAlign(What == Kind::Lines ? TextAlign::TopLeft : TextAlign::Left);
    label->SetWraps(What == Kind::Lines);
    label->SetTint(tint);
    return label;
  };
  _hint = write("Placeholder", {1, 1, 1, 0.4f});
  _label = write("Text", WHITE);
  if (_fontSize > 0) _hint->SetFontSize(_fontSize), _label->SetFontSize(_fontSize);
  _line = SceneObject::Create("Caret", ObjectRef(&area))->Add<Image>();
  _line->TakesTouches = false;
  _line->Node().SetAnchors(Vec2(0), Vec2(0));
  _line->Node().SetPivot(Vec2(0));
  _line->Object().SetActive(false);
  Show();
}

void InputField::SetText(std::string text) {
  if (text == _text) return;
  SetSilently(std::move(text));
  Changed();
}

void InputField::SetSilently(std::string text) {
  _text = std::move(text);
  _caret = _text.size();
  Show();
}

void InputField::SetPlaceholder(std::string text) {
  _placeholder = std::move(text);
  Show();
}

void InputField::Show() {
  if (!_label) return;
  _label->SetText(_text);
  _hint->SetText(_placeholder);
  _hint->Object().SetActive(_text.empty());
}

void InputField::Changed() {
  std::string text = _text;  // a handler may set another one
  TextChanged.Raise(text);
}

void InputField::Focus() {
  if (_hasFocus || !IsActive() || !IsInteractable()) return;
  UiSystem::State& screens = UiAccess::State();
  if (screens.Focused) screens.Focused->EndEdit();
  screens.Focused = Ref<InputField>(this);
  _hasFocus = true;
  _caret = _text.size();
  _caretSince = Time::Real();
  Input::SetTextTarget(this);
}

void InputField::EndEdit() {
  if (!_hasFocus) return;
  _hasFocus = false;
  _line->Object().SetActive(false);
  UiAccess::State().Focused = {};
  if (Input::TextTarget() == this) Input::SetTextTarget(nullptr);
  std::string text = _text;
  EditEnded.Raise(text);
}

void InputField::OnDisable() { EndEdit(); }

void InputField::OnClick() {
  Focus();
  Control::OnClick();
}

void InputField::OnText(std::string_view typed) { Insert(typed); }

void InputField::Insert(std::string_view typed) {
  std::string before = _text;
  for (size_t at = 0; at < typed.size();) {
    size_t end = at + 1;
    while (end < typed.size() && IsInside(typed[end])) ++end;
    char32_t letter = Decode(typed.substr(at, end - at));
    at = end;
    if (letter == '\r' || (letter == '\n' && What != Kind::Lines) || (letter < ' ' && letter != '\n')) continue;
    if (CharacterLimit > 0 && CountLetters(_text) >= CharacterLimit) break;
    if (What == Kind::Integer || What == Kind::Decimal) {
      bool isDigit = letter >= '0' && letter <= '9';
      bool isSign = letter == '-' && _caret == 0 && !_text.starts_with('-');
      bool isPoint = letter == '.' && What == Kind::Decimal && _text.find('.') == _text.npos;
      if (!isDigit && !isSign && !isPoint) continue;
    }
    if (Validator) letter = Validator(_text, CountLetters(std::string_view(_text).substr(0, _caret)), letter);
    if (letter == 0) continue;
    std::string added = Encode(letter);
    _text.insert(_caret, added);
    _caret += added.size();
  }
  _caretSince = Time::Real();
  if (_text == before) return;
  Show();
  Changed();
}

void InputField::Erase(size_t from, size_t to) {
  _caretSince = Time::Real();
  if (from >= to) return;
  _text.erase(from, to - from);
  _caret = from;
  Show();
  Changed();
}

void InputField::OnKey(Key key, bool) {
  switch (key) {
    case Key::Backspace:
      return Erase(Previous(_text, _caret), _caret);
    case Key::Delete:
      return Erase(_caret, Next(_text, _caret));
    case Key::Left:
      _caret = Previous(_text, _caret);
      break;
    case Key::Right:
      _caret = Next(_text, _caret);
      break;
    case Key::Home:
      _caret = 0;
      break;
    case Key::End:
      _caret = _text.size();
      break;
    case Key::Return:
    case Key::PadEnter:
      if (What == Kind::Lines && !Input::IsCtrlDown()) return Insert("\n");
      return EndEdit();
    case Key::Escape:
    case Key::SystemBack:
      return EndEdit();
    case Key::V:
    case Key::C:
      if (IWindow* window = Application::Current().Window(); window && Input::IsCtrlDown())
        key == Key::V ? Insert(window->Clipboard()) : window->SetClipboard(_text);
      return;
    default:
      return;
  }
  _caretSince = Time::Real();
}

void InputField::OnLateUpdate() {
  if (!_hasFocus) return;
  bool isOn = static_cast<int64_t>((Time::Real() - _caretSince) / BLINK) % 2 == 0;
  _line->Object().SetActive(isOn);
  const TextLayout& layout = _label->Layout();
  float unit = Ui::ScaleFactor(), x = 0, y = 0;
  for (const TextLayout::Stop& stop : layout.Stops)
    if (stop.Byte <= _caret) x = stop.X, y = stop.Y;
  // What is typed stays in sight: the text moves to the left under a caret at the edge.
  RectNode& text = _label->Node();
  float room = _label->Object().Parent()->Find<RectNode>()->LocalRect().Width - CARET_WIDTH;
  float shift = What == Kind::Lines ? 0 : std::min(room - x / unit, 0.0f);
  text.SetOffsets({shift, 0}, {shift, 0});
  _line->Node().SetAnchoredPosition({x / unit + shift, y / unit});
  _line->Node().SetSize({CARET_WIDTH, layout.LineHeight / unit});
}

bool InputField::SetField(std::string_view name, std::string_view value) {
  if (name == "text") {
    SetSilently(std::string(value));
  } else if (name == "placeholder") {
    SetPlaceholder(std::string(value));
  } else if (name == "limit") {
    CharacterLimit = Fields::Whole(value);
  } else if (name == "fontSize") {
    _fontSize = Fields::Number(value);
  } else if (name == "kind") {
    What = value == "integer"   ? Kind::Integer
           : value == "decimal" ? Kind::Decimal
           : value == "lines"   ? Kind::Lines
                                : Kind::Text;
  } else {
    return Control::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
