/*
 * Edits one text that is kept as UTF-8. The caret and the other end of the mark are byte positions
 * in it, equal when nothing is marked. Unfinished letters of an input method are kept apart and
 * shown at the caret until they are typed or kept. Keys, typing and pasting lead to Insert() and
 * Erase(), which change the text, show it and raise TextChanged. OnLateUpdate() then reads the
 * label's layout to place caret, marks and underline. One field has the focus at a time, noted in
 * the shared state of the UI.
 */
#include "engine/ui/InputField.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "engine/base/Utf8.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Window.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/text/Scripts.h"
#include "engine/ui/Image.h"
#include "engine/ui/Internal.h"
#include "engine/ui/Label.h"

namespace Qel::Engine {
namespace {

constexpr float TEXT_MARGIN = 24, CARET_WIDTH = 4, UNDERLINE = 4;
constexpr std::string_view DOT = "\u2022";  // for each letter of a password
// The caret is on for this long and then off for as long.
constexpr double BLINK = 0.5;               // s
constexpr float PRESS_SLIPS = 24;           // pixels that the pointer may move without changing what a press has marked

// For "e" with a combining accent, three bytes, Next() leads from 0 to 3, Previous() from 3 to 1,
// and PreviousStop() from 3 to 0.
size_t Next(const std::string& text, size_t at) {  // end of the letter at `at`, with its combining marks
  if (at < text.size()) TakeLetter(text, at);
  for (size_t next = at; next < text.size() && IsMark(TakeLetter(text, next));) at = next;
  return at;
}
size_t Previous(const std::string& text, size_t at) {  // Backspace takes a combining mark before its letter
  if (at > 0) --at;
  while (at > 0 && IsInsideLetter(text[at])) --at;
  return at;
}
// The caret must not stop between a letter and its marks. The test reads with a copy of the
// position, since TakeLetter() moves the one it is given.
size_t PreviousStop(const std::string& text, size_t at) {
  do at = Previous(text, at);
  while (at > 0 && IsMark([&, next = at]() mutable { return TakeLetter(text, next); }()));
  return at;
}
// To the beginning of the next word, or of the one before.
size_t NextWord(const std::string& text, size_t at) {
  while (at < text.size() && text[at] != ' ' && text[at] != '\n') ++at;
  while (at < text.size() && (text[at] == ' ' || text[at] == '\n')) ++at;
  return at;
}
// Skips the gap first and then the word: in "ab cd" it leads from 5 to 3, and from 3 to 0.
size_t PreviousWord(const std::string& text, size_t at) {
  while (at > 0 && (text[at - 1] == ' ' || text[at - 1] == '\n')) --at;
  while (at > 0 && text[at - 1] != ' ' && text[at - 1] != '\n') --at;
  return at;
}
size_t BeginOfLine(const std::string& text, size_t at) {
  // Searching from the byte before counts a line break to the line that it ends: in "ab\ncd", 2
  // leads to 0 and 3 to 3. At 0 there is no byte before, and the subtraction would wrap around.
  const size_t before = at > 0 ? text.rfind('\n', at - 1) : text.npos;
  return before == text.npos ? 0 : before + 1;
}

std::string Encode(char32_t code) {
  if (code < 0x80) return {static_cast<char>(code)};
  std::string out;
  // How many bytes follow the first one. U+00E9 has one: the head 0xC0 takes the upper bits and
  // gives 0xC3, the lower six bits give 0xA9.
  int more = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
  constexpr int HEADS[] = {0, 0xC0, 0xE0, 0xF0};
  out.push_back(static_cast<char>(HEADS[more] | code >> (6 * more)));
  while (more-- > 0) out.push_back(static_cast<char>(0x80 | (code >> (6 * more) & 0x3F)));
  return out;
}

}  // namespace

// The coloured areas behind marked letters, or lines below them.
class TextMarks : public Visual {
 public:
  std::vector<Rect> Places;  // in units from the lower left corner

  void Paint(UiPainter& painter) override {
    const Vec2 corner = Node().LocalRect().Min();
    for (const Rect& place : Places)
      painter.Quad({corner.x + place.X, corner.y + place.Y, place.Width, place.Height}, {}, _tint.ToRgba8(), {});
  }
};

void InputField::OnCreate() {
  // The text lies in a part of its own that cuts off what is too long.
  SceneObject& area = *SceneObject::Create("Area", ObjectRef(&Object())).Get();
  area.IsListed = false;
  RectNode& node = RectNode::Of(area);
  node.Stretch();
  // Kind, colours and font size must be set before this point, as the parts receive them here.
  const float edge = What == Kind::Lines ? TEXT_MARGIN / 2 : 0;  // a single line stands in the middle
  node.SetOffsets({TEXT_MARGIN, edge}, {-TEXT_MARGIN, -edge});
  area.Add<RectMask>();
  // Marks and underline are created before the labels, so that the letters are drawn over them.
  _marks = SceneObject::Create("Marks", ObjectRef(&area))->Add<TextMarks>();
  _marks->SetTint(_markColor);
  _marks->Node().Stretch();
  _underline = SceneObject::Create("Underline", ObjectRef(&area))->Add<TextMarks>();
  _underline->SetTint(_textColor);
  _underline->Node().Stretch();
  auto write = [&](const char* name, Color tint) {
    Ref<Label> label = SceneObject::Create(name, ObjectRef(&area))->Add<Label>();
    label->Node().Stretch();
    // What is typed is shown letter by letter, markup included.
    label->SetRich(false);
    label->SetFits(false);
    label->SetAlign(What == Kind::Lines ? TextAlign::TopLeft : TextAlign::Left);
    label->SetWraps(What == Kind::Lines);
    label->SetTint(tint);
    return label;
  };
  _hint = write("Placeholder", _hintColor);
  _label = write("Text", _textColor);
  if (_fontSize > 0) _hint->SetFontSize(_fontSize), _label->SetFontSize(_fontSize);
  _line = SceneObject::Create("Caret", ObjectRef(&area))->Add<Image>();
  _line->TakesTouches = false;
  _line->SetTint(_textColor);
  // Anchored at the lower left corner, from which the stops of the layout are measured as well.
  _line->Node().SetAnchors(Vec2(0), Vec2(0));
  _line->Node().SetPivot(Vec2(0));
  _line->Object().SetActive(false);
  Show();
}

void InputField::SetText(std::string text) {
  // The same text raises no event and leaves the caret where it is.
  if (text == _text) return;
  SetSilently(std::move(text));
  Changed();
}

void InputField::SetSilently(std::string text) {
  // Unfinished letters belonged to a place in the old text.
  _composed.clear();
  _text = std::move(text);
  _caret = _markEnd = _text.size();
  Show();
}

void InputField::SetPlaceholder(std::string text) {
  _placeholder = std::move(text);
  Show();
}

void InputField::Show() {
  // Text and placeholder may be set before the labels exist; OnCreate() ends with a call to this.
  if (!_label) return;
  std::string dots;
  if (What == Kind::Password)
    for (int letters = CountLetters(_text); letters > 0; --letters) dots += DOT;
  std::string shown = What == Kind::Password ? dots : _text;
  // Passwords have no unfinished letters, so the caret is a position in the shown text here.
  if (!_composed.empty()) shown.insert(_caret, _composed);
  _label->SetPlainText(shown);
  _hint->SetText(_placeholder);
  // Unfinished letters hide the placeholder too, though the text itself is still empty.
  _hint->Object().SetActive(shown.empty());
}

void InputField::Changed() {
  // Makes OnDrag() ignore the rest of the press under way, whose noted place may no longer fit the
  // text.
  _hasChanged = true;
  std::string text = _text;  // a handler may set another one
  TextChanged.Raise(text);
}

void InputField::Focus() {
  if (_hasFocus || !IsActive() || !IsInteractable()) return;
  UiSystem::State& screens = UiAccess::State();
  // Must come before this field is noted: EndEdit() empties the note, and the other field's
  // handlers run inside it.
  if (screens.Focused) screens.Focused->EndEdit();
  screens.Focused = Ref<InputField>(this);
  _hasFocus = true;
  MoveTo(_text.size(), false);
  if (MarksAll && What != Kind::Lines) _markEnd = 0;
  // After MoveTo(), which clears it. Tells OnPress() that the mark comes from this focus and
  // should outlast the press.
  _isFresh = true;
  Input::SetTextTarget(this);
}

// For a focus that the player did not ask for: Escape then also goes back, until a press on the
// field makes it a wanted one.
void InputField::FocusUnasked() {
  Focus();
  _isUnasked = _hasFocus;
}

void InputField::TypeOn(std::string_view typed) {
  FocusUnasked();
  // Without the focus, as when it is not interactable, the letters are dropped.
  if (_hasFocus) OnText(typed);
}

Ref<InputField> InputField::Focused() { return UiAccess::State().Focused; }

void InputField::EndEdit() {
  if (!_hasFocus) return;
  // Cleared first, so that a handler that ends the edit again from within returns at once.
  _hasFocus = _isUnasked = false;
  // Unfinished letters become text before EditEnded hands it out, instead of getting lost.
  KeepComposed();
  _markEnd = _caret;
  _marks->Places.clear();
  _underline->Places.clear();
  _line->Object().SetActive(false);
  UiAccess::State().Focused = {};
  // Another target may have taken over by now and must keep its place.
  if (Input::TextTarget() == this) Input::SetTextTarget(nullptr);
  std::string text = _text;
  EditEnded.Raise(text);
}

void InputField::OnDisable() { EndEdit(); }

// The second of several quick presses marks a word, the third one its line.
void InputField::OnPress(int finger, Vec2 pixel) {
  _isUnasked = _hasChanged = false;
  if (finger < 0) return Focus();  // pressed by a key, without a position for the caret
  _pressed = pixel;
  // A finger may be about to scroll: then only a whole tap counts.
  if (Input::ActiveDevice() != InputDevice::Touch) Focus();
  // True when this very press has brought the focus and the whole text is marked: the mark then
  // stays instead of giving way to a caret.
  _isMarkedByPress = std::exchange(_isFresh, false) && HasMark();
  // A finger has not brought the focus yet; OnClick() does so when the tap is complete.
  if (!_hasFocus) return;
  if (!_composed.empty()) {
    // Must come before PlaceAt(), so that the place is looked up in a label that shows nothing but
    // the text.
    KeepComposed();
    Input::ResetInputMethod();
  }
  _pressedPlace = PlaceAt(pixel);
  if (_isMarkedByPress) return;
  // With Shift the other end of the mark stays, and the mark reaches to the place pressed.
  MoveTo(_pressedPlace, Input::IsShiftDown());
  if (Repeat() == 1) return;
  const bool isWord = Repeat() == 2;
  // Next() comes first because a press right before a word would otherwise find the word before
  // it. In "one two", a press at 4 goes to 5 and back to 4, and the mark runs to 7.
  const size_t begin = isWord ? PreviousWord(_text, Next(_text, _pressedPlace)) : BeginOfLine(_text, _pressedPlace);
  MoveTo(begin, false);
  // Where no gap follows, the search yields the largest number, and the minimum turns it into the
  // end of the text.
  MoveTo(std::min(_text.find_first_of(isWord ? " \n" : "\n", begin), _text.size()), true);
  _isMarkedByPress = HasMark();
}

void InputField::OnClick() {
  if (!_hasFocus) {
    Focus();
    // The press is over. If this stayed set, the next one would take the mark for its own and not
    // move the caret.
    _isFresh = false;
    // Uses the place where the finger came down. If the focus has marked everything, the mark
    // stays.
    if (_hasFocus && !HasMark()) MoveTo(PlaceAt(_pressed), false);
  }
  Control::OnClick();
}

// Without the focus it leaves drags to the scroll view around it.
bool InputField::TakesDrags(Vec2 way) const { return _hasFocus && !IsStillClick(way); }

void InputField::OnDrag(int, Vec2 pixel, Vec2) {
  if (!_hasFocus || _hasChanged) return;
  if (_isMarkedByPress) {
    // Compares squares, which spares the root.
    if (SquaredLength(pixel - _pressed) <= PRESS_SLIPS * PRESS_SLIPS) return;
    _isMarkedByPress = false;
    // Beyond that distance the marked word or text gives way to a mark that begins where the press
    // came down.
    MoveTo(_pressedPlace, false);
  }
  MoveTo(PlaceAt(pixel), true);
}

void InputField::MoveTo(size_t place, bool marks) {
  _caret = place;
  _isFresh = false;
  // Otherwise this end stays behind, and the mark spans from it to the caret in either direction.
  if (!marks) _markEnd = place;
  // Begins the blinking anew, so the caret can be seen right after each move.
  _caretSince = Time::Real();
}

size_t InputField::ShownPlace(size_t place) const {
  // With "abcd", the caret at 2 and "xy" unfinished, place 3 is shown at 5, while 2 stays in front
  // of the "xy".
  if (What != Kind::Password) return place > _caret ? place + _composed.size() : place;
  // Each letter is one dot of three bytes: behind a letter of two bytes and one of a single byte,
  // place 3 is shown at 6.
  return static_cast<size_t>(CountLetters(std::string_view(_text).substr(0, place))) * DOT.size();
}

size_t InputField::PlaceOfShown(size_t shown) const {
  // The way back: with "xy" at 2, shown place 5 is 3 again, and anything within the "xy" becomes
  // the caret's own 2.
  if (What != Kind::Password && shown > _caret) shown = std::max(_caret, shown - std::min(shown, _composed.size()));
  if (What != Kind::Password) return std::min(shown, _text.size());
  size_t place = 0;
  // Called for its second argument, which it moves on by one letter.
  for (size_t letters = shown / DOT.size(); letters > 0 && place < _text.size(); --letters) TakeLetter(_text, place);
  return place;
}

size_t InputField::PlaceAt(Vec2 pixel) {
  // Within a line the first distance is 0 and the horizontal one decides; above the first line or
  // below the last one, the nearest line is taken. Without any stops the place is the end of the
  // text.
  const TextLayout& layout = _label->Layout();
  const RectNode& node = _label->Node();
  const Vec2 point = node.ToLocal(pixel) - node.LocalRect().Min();
  const TextLayout::Stop* best = nullptr;
  auto away = [&](const TextLayout::Stop& stop) {  // distance from the pointer, by line first, then within the line
    const float below = stop.Y - point.y, above = point.y - stop.Y - layout.LineHeight;
    return std::pair(std::max({below, above, 0.0f}), std::fabs(stop.X - point.x));
  };
  for (const TextLayout::Stop& stop : layout.Stops)
    if (!best || away(stop) < away(*best)) best = &stop;
  return best ? PlaceOfShown(best->Byte) : _text.size();
}

const TextLayout::Stop* InputField::StopOfCaret() {
  const TextLayout::Stop* found = nullptr;
  // The caret is drawn behind the unfinished letters, although its place in the text is before
  // them.
  const size_t caret = ShownPlace(_caret) + _composed.size();
  for (const TextLayout::Stop& stop : _label->Layout().Stops)
    if (stop.Byte <= caret) found = &stop;
  return found;
}

bool InputField::IsFromRight() {
  const TextLayout::Stop* stop = StopOfCaret();
  return stop && stop->FromRight;
}

size_t InputField::PlaceInLine(int linesDown) {
  const TextLayout& layout = _label->Layout();
  const TextLayout::Stop* from = StopOfCaret();
  if (!from) return _caret;
  // Heights grow upwards, so a line further down has a smaller Y.
  const float y = from->Y - layout.LineHeight * static_cast<float>(linesDown);
  const TextLayout::Stop* best = nullptr;
  // Stops of one line may differ a little from the calculated height, hence the tolerance of one
  // unit.
  for (const TextLayout::Stop& stop : layout.Stops)
    if (std::fabs(stop.Y - y) < 1 && (!best || std::fabs(stop.X - from->X) < std::fabs(best->X - from->X)))
      best = &stop;
  // Beyond the last line the caret goes to the end of the text, beyond the first to its beginning.
  // In a single line, Up and Down do just that.
  return best ? best->Byte : linesDown > 0 ? _text.size() : 0;
}

void InputField::OnText(std::string_view typed) {
  // The typed letters replace the unfinished ones, which must be gone before Insert() works on the
  // text.
  OnComposing({});
  Insert(typed);
}

void InputField::OnComposing(std::string_view unfinished) {
  if (unfinished == _composed || What == Kind::Password) return;
  _hasChanged = true;
  // An empty range is enough here, because Erase() takes the mark whenever there is one.
  if (!unfinished.empty() && HasMark()) Erase(_caret, _caret);  // typing replaces the selection
  _composed = unfinished;
  Show();
}

void InputField::KeepComposed() {
  if (_composed.empty()) return;
  const std::string seen = std::exchange(_composed, {});
  Input::DropComposed(seen);
  // Insert() shows nothing new when it takes none of the letters, and they would stay on the
  // screen.
  Show();
  // As if typed, so limit, kind and Validator apply to them too.
  Insert(seen);
}

void InputField::Insert(std::string_view typed) {
  const std::string before = _text;
  const size_t caret = _caret, markEnd = _markEnd;
  // The mark goes first, so that limit and checks see the text without it: with a limit of 5, "x"
  // typed over the "de" of "abcde" gives "abcx".
  _text.erase(MarkBegin(), MarkEnd() - MarkBegin());
  _caret = _markEnd = std::min(caret, markEnd);
  bool isTaken = false;
  for (size_t at = 0; at < typed.size();) {
    char32_t letter = TakeLetter(typed, at);
    // Pasted line ends of "\r\n" become "\n" in a field of several lines and vanish in others.
    // Tabs are dropped in both.
    if (letter == '\r' || (letter == '\n' && What != Kind::Lines) || (letter < ' ' && letter != '\n')) continue;
    // Counts letters, not bytes. 0 or less means no limit.
    if (CharacterLimit > 0 && CountLetters(_text) >= CharacterLimit) break;
    if (What == Kind::Integer || What == Kind::Decimal) {
      bool isDigit = letter >= '0' && letter <= '9';
      bool isSign = letter == '-' && _caret == 0 && !_text.starts_with('-');
      bool isPoint = letter == '.' && What == Kind::Decimal && _text.find('.') == _text.npos;
      // Nothing may stand before a minus. Pasting "12,5" leaves 125, since the comma is skipped
      // and the rest goes on.
      if ((!isDigit && !isSign && !isPoint) || (_caret == 0 && _text.starts_with('-'))) continue;
    }
    // Receives the text, the number of letters before the caret and the new letter. It may return
    // another letter, or 0 to leave it out.
    if (Validator) letter = Validator(_text, CountLetters(std::string_view(_text).substr(0, _caret)), letter);
    if (letter == 0) continue;
    std::string added = Encode(letter);
    _text.insert(_caret, added);
    _caret += added.size();
    isTaken = true;
  }
  if (!isTaken) {  // nothing was inserted: restores the selected text
    _text = before;
    _caret = caret;
    _markEnd = markEnd;
    return;
  }
  MoveTo(_caret, false);
  // Typing over a mark with the same letters moves the caret but raises no event.
  if (_text == before) return;
  Show();
  Changed();
}

void InputField::Erase(size_t from, size_t to) {
  // A mark goes before the range that was asked for, so Backspace and Delete remove just the mark.
  if (HasMark()) from = MarkBegin(), to = MarkEnd();
  MoveTo(from, false);
  // Backspace at the beginning and Delete at the end arrive with an empty range.
  if (from >= to) return;
  _text.erase(from, to - from);
  Show();
  Changed();
}

void InputField::OnKey(Key key, bool) {
  const bool marks = Input::IsShiftDown(), byWords = Input::IsCtrlDown();
  switch (key) {
    case Key::Backspace:
      return Erase(byWords ? PreviousWord(_text, _caret) : Previous(_text, _caret), _caret);
    case Key::Delete:
      return Erase(_caret, byWords ? NextWord(_text, _caret) : Next(_text, _caret));
    case Key::Left:
    case Key::Right:
      // True when the key points to where the text goes on: Right in text from left to right, Left
      // in text from right to left.
      if ((key == Key::Right) != IsFromRight()) {
        // Without Shift, a mark is left at the end to which the key points, and the caret goes no
        // further.
        if (HasMark() && !marks) return MoveTo(MarkEnd(), false);
        return MoveTo(byWords ? NextWord(_text, _caret) : Next(_text, _caret), marks);
      }
      if (HasMark() && !marks) return MoveTo(MarkBegin(), false);
      return MoveTo(byWords ? PreviousWord(_text, _caret) : PreviousStop(_text, _caret), marks);
    case Key::Up:
      return MoveTo(PlaceInLine(-1), marks);
    case Key::Down:
      return MoveTo(PlaceInLine(1), marks);
    case Key::Home:
      return MoveTo(0, marks);
    case Key::End:
      return MoveTo(_text.size(), marks);
    case Key::Return:
    case Key::PadEnter:
      // With Ctrl, Return ends the edit even in a field of several lines.
      if (What == Kind::Lines && !Input::IsCtrlDown()) return Insert("\n");
      EndEdit();
      if (What != Kind::Search && What != Kind::Address) Ui::Submitted.Raise(*this);
      return;
    case Key::Escape:
    case Key::SystemBack: {
      // Noted beforehand, because EndEdit() clears it.
      const bool goesBack = _isUnasked;
      EndEdit();
      if (goesBack && IsActive()) Input::BackPressed.Raise();  // else its screen has closed already
      return;
    }
    default:
      if (Input::IsCtrlDown()) OnShortcut(key);
  }
}

void InputField::OnShortcut(Key key) {
  const char32_t letter = Input::LetterOn(key);
  if (letter == 'A') {
    // Sets the fixed end at the beginning; the next step takes the caret to the end of the text.
    MoveTo(0, false);
    return MoveTo(_text.size(), true);
  }
  IWindow* window = Application::Current().Window();
  if (!window) return;
  if (letter == 'V') return Insert(window->Clipboard());
  // Passwords can be pasted but neither copied nor cut.
  if ((letter != 'C' && letter != 'X') || !HasMark() || What == Kind::Password) return;
  window->SetClipboard(_text.substr(MarkBegin(), MarkEnd() - MarkBegin()));
  if (letter == 'X') Erase(_caret, _caret);
}

void InputField::OnLateUpdate() {
  if (!_hasFocus) return;
  // 0.7 s after the last move, 0.7 / 0.5 is cut to 1, which is odd: the caret is off.
  bool isOn = static_cast<int64_t>((Time::Real() - _caretSince) / BLINK) % 2 == 0;
  _line->Object().SetActive(isOn);
  const TextLayout& layout = _label->Layout();
  const TextLayout::Stop* stop = StopOfCaret();
  const float x = stop ? stop->X : 0, y = stop ? stop->Y : 0;
  // What is typed stays in sight: the text moves away under a caret at the edge.
  const float room = _label->Object().Parent()->Find<RectNode>()->LocalRect().Width - CARET_WIDTH;
  const bool isLong = What == Kind::Lines;
  // With room for 300, a caret at 340 moves the text by -40, and one at 100 leaves it in place.
  // Several lines move upwards instead: a caret at -30 lifts them by 30.
  const Vec2 shift(isLong ? 0 : std::min(room - x, std::max(-x, 0.0f)), isLong ? std::max(-y, 0.0f) : 0);
  _label->Node().SetOffsets(shift, shift);
  _marks->Node().SetOffsets(shift, shift);
  // Caret, text, marks and underline share one shift, or they would drift apart in long texts.
  _line->Node().SetAnchoredPosition(Vec2(x, y) + shift);
  _underline->Node().SetOffsets(shift, shift);
  _line->Node().SetSize({CARET_WIDTH, layout.LineHeight});
  ShowMarks();
  const Rect caret = _line->Node().PixelRect();
  // The input method hears of the place when it has changed, not in every frame.
  if (caret != std::exchange(_placed, caret)) Input::PlaceTextInput(caret);
}

void InputField::ShowMarks() {
  _marks->Places = PlacesOf(ShownPlace(MarkBegin()), ShownPlace(MarkEnd()));
  // Unfinished letters begin right at the caret in the shown text, so its place needs no
  // conversion.
  _underline->Places = PlacesOf(_caret, _caret + _composed.size());
  for (Rect& line : _underline->Places) line.Height = UNDERLINE;
}

std::vector<Rect> InputField::PlacesOf(size_t begin, size_t end) const {
  const TextLayout& layout = _label->Layout();
  const float height = layout.LineHeight;
  std::vector<Rect> places;
  for (const TextLayout::Stop& stop : layout.Stops) {
    // The end is not included, so an empty range gives no places.
    if (stop.Byte < begin || stop.Byte >= end) continue;
    const float width = stop.End == stop.X ? height / 4 : std::fabs(stop.End - stop.X);  // or a selected line break
    const Rect place{std::min(stop.X, stop.End), stop.Y, width, height};
    Rect* last = places.empty() || places.back().Y != stop.Y ? nullptr : &places.back();
    // Joins neighbours in a line to one area: letters from 0 to 10 and from 10 to 22 give one 22
    // wide. The second case does the same for text from right to left, where the next letter lies
    // to the left.
    if (last && std::fabs(last->X + last->Width - place.X) < 0.01f)
      last->Width += width;
    else if (last && std::fabs(place.X + width - last->X) < 0.01f)
      last->X = place.X, last->Width += width;
    else
      places.push_back(place);
  }
  return places;
}

bool InputField::SetField(std::string_view name, std::string_view value) {
  if (name == "text") {
    // Without an event, since nobody has typed it.
    SetSilently(std::string(value));
  } else if (name == "placeholder") {
    SetPlaceholder(std::string(value));
  } else if (name == "limit") {
    CharacterLimit = Fields::Whole(value);
  } else if (name == "fontSize") {
    _fontSize = Fields::Number(value);
  } else if (name == "textColor" || name == "hintColor" || name == "markColor") {
    const std::optional<Rgba8> color = ReadColor(value);
    // The three names differ in their first letter, by which the colour to set is picked.
    if (!color) throw std::runtime_error("\"" + std::string(value) + "\" is no colour");
    (name[0] == 't' ? _textColor : name[0] == 'h' ? _hintColor : _markColor) = *color;
  } else if (name == "marksAll") {
    MarksAll = Fields::Flag(value);
  } else if (name == "kind") {
    // Any other word means plain text.
    What = value == "integer"    ? Kind::Integer
           : value == "decimal"  ? Kind::Decimal
           : value == "lines"    ? Kind::Lines
           : value == "password" ? Kind::Password
           : value == "search"   ? Kind::Search
           : value == "address"  ? Kind::Address
                                 : Kind::Text;
  } else {
    return Control::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
