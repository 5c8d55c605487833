/*
 * Turns a text, or the name of one after "@", into laid-out letters for the painter, doing the
 * costly work only when something has changed. Setters keep the raw text and styling; RefreshText
 * derives from it what is shown, and Change drops the measured sizes and the layout. The rest is
 * lazy: PreferredSize and Layout fetch the shown text first and then reuse their last result if it
 * still holds. A new TextVersion in the shared state makes "@" texts look themselves up again at
 * their next use.
 */
#include "engine/ui/Label.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {

namespace {

// Without a further "<", tag is the length of the text and an empty piece is added; an unclosed
// tag takes the rest unchanged. For "ab<b>c", the first round gives "AB<b>" and goes on at 5, the
// second adds "C".
std::string Capitals(const std::string& text) {
  std::string capitals;
  for (size_t at = 0; at < text.size();) {  // tags stay as they are
    const size_t tag = std::min(text.find('<', at), text.size()), end = std::min(text.find('>', tag), text.size() - 1);
    capitals += ToCapitals(text.substr(at, tag - at));
    capitals += text.substr(tag, end + 1 - tag);
    at = std::max(tag, end + 1);
  }
  return capitals;
}

}  // namespace

void Label::Change() {
  _isStale = true;
  // No width of 0 or more equals -1, so the next PreferredSize measures anew.
  for (Measured& measured : _measured) measured.Width = -1;
}

void Label::SetText(std::string text) {
  // An "@" text goes on even if it is the same, as its source may now give other words.
  if (!_isPlain && text == _text && !text.starts_with('@')) return;
  // Plainness also decides whether tags count, so the layout is stale even where RefreshText finds
  // the same letters and returns early.
  if (_isPlain) Change();
  _isPlain = false;
  _text = std::move(text);
  RefreshText();
}

void Label::SetPlainText(std::string text) {
  if (_isPlain && text == _text) return;
  if (!_isPlain) Change();
  _isPlain = true;
  _text = std::move(text);
  RefreshText();
}

void Label::RefreshText() {
  // A lone "@" is shown as it stands, and so is the whole text while there is no source.
  ITextSource* source = !_isPlain && _text.size() > 1 && _text[0] == '@' ? UiAccess::State().Texts : nullptr;
  std::string shown = source ? source->Text(std::string_view(_text).substr(1)) : _text;
  if (_isCapital && !_isPlain) shown = Capitals(shown);
  _textVersion = UiAccess::State().TextVersion;
  if (shown == _shown) return;
  _shown = std::move(shown);
  Change();
}

const std::string& Label::ShownText() {
  if (_textVersion != UiAccess::State().TextVersion && _text.starts_with('@')) RefreshText();
  return _shown;
}

void Label::SetFontSize(float units) {
  if (std::exchange(_fontSize, units) != units) Change();
}
void Label::SetFits(bool on) {
  if (std::exchange(_fits, on) != on) Change();
}
void Label::SetAlign(TextAlign align) {
  if (std::exchange(_style.Align, align) != align) Change();
}
void Label::SetWraps(bool on) {
  if (std::exchange(_style.Wraps, on) != on) Change();
}
void Label::SetRich(bool on) {
  if (std::exchange(_isRich, on) != on) Change();
}
void Label::SetCapital(bool on) {
  // Capitals are part of the shown text and not of the style, so it is derived again; RefreshText
  // calls Change if it differs.
  if (std::exchange(_isCapital, on) != on) RefreshText();
}
void Label::SetOutline(std::optional<Color> color) {
  _style.Outline = color;
  Change();
}
void Label::SetLineSpacing(float factor) {
  if (std::exchange(_style.LineSpacing, factor) != factor) Change();
}
void Label::SetFont(FontPtr font) {
  _font = std::move(font);
  Change();
}

Font& Label::Letters() {
  if (!_font) _font = Font::Default();
  return *_font;
}

TextStyle Label::Style(float fontSize) const {
  TextStyle style = _style;
  style.Size = fontSize;
  style.Tint = _tint;
  style.IsRich = _isRich && !_isPlain;
  return style;
}

float Label::PreferredWidth() { return PreferredSize(0).x; }

Vec2 Label::PreferredSize(float width) {
  const std::string& text = ShownText();
  // One slot for width 0 and one for real widths, so that asking for both in turn does not measure
  // each time. ShownText must come before, as it may empty the slots.
  Measured& measured = _measured[width > 0 ? 1 : 0];
  if (measured.Width != width) measured = {width, MeasureText(Letters(), text, Style(_fontSize), width)};
  return measured.Size;
}

const TextLayout& Label::Layout() {
  constexpr float SIZES[] = {72, 48, 36};  // the font sizes that Styles.xml uses
  constexpr float SLACK = 0.5f;            // units
  const float unit = Ui::ScaleFactor();
  const Vec2 box = Node().LocalRect().Size();
  // Fetched before the test below, because it can set _isStale.
  const std::string& text = ShownText();
  if (!_isStale && box == _layoutBox && unit == _layoutScale && _sheetVersion == Font::SheetVersion()) return _layout;
  TextStyle style = Style(_fontSize);
  if (_fits) {
    // Takes style by reference, so each call measures with the size set last.
    auto fits = [&] {
      bool cutsWord = false;
      const Vec2 needed = MeasureText(Letters(), text, style, box.x, &cutsWord);
      return !cutsWord && needed.x <= box.x + SLACK && needed.y <= box.y + SLACK;
    };
    _isInside = fits();
    // Runs from large to small, so the first that fits is the largest of them. A label of 60 skips
    // 72, tries 48 and then 36; one of 30 tries nothing smaller.
    for (float smaller : SIZES) {
      if (_isInside || smaller >= style.Size) continue;
      style.Size = smaller;
      _isInside = fits();
    }
    style.IsCut = !_isInside;
  }
  _layout.Set(Letters(), text, style, box, unit);
  _layoutBox = box;
  _layoutScale = unit;
  // Read after Set, so that a change of the sheets during it does not make this layout look
  // outdated.
  _sheetVersion = Font::SheetVersion();
  _isStale = false;
  return _layout;
}

void Label::Paint(UiPainter& painter) {
  if (ShownText().empty()) return;
  painter.Text(Layout(), Node().LocalRect());
}

bool Label::SetField(std::string_view name, std::string_view value) {
  static constexpr std::string_view ALIGNS[] = {"topLeft", "top",        "topRight", "left",       "centre",
                                                "right",   "bottomLeft", "bottom",   "bottomRight"};
  if (name == "text") {
    SetText(std::string(value));
  } else if (name == "fontSize") {
    SetFontSize(Fields::Number(value));
  } else if (name == "fits") {
    SetFits(Fields::Flag(value));
  } else if (name == "wrap") {
    SetWraps(Fields::Flag(value));
  } else if (name == "rich") {
    SetRich(Fields::Flag(value));
  } else if (name == "capital") {
    SetCapital(Fields::Flag(value));
  } else if (name == "outline") {
    const std::optional<Rgba8> color = ReadColor(value);
    if (!color) throw std::runtime_error("\"" + std::string(value) + "\" is no colour");
    SetOutline(*color);
  } else if (name == "font") {
    SetFont(Resources::Load<Font>(value));
  } else if (name == "lineSpacing") {
    SetLineSpacing(Fields::Number(value));
  } else if (name == "align") {
    auto found = std::find(std::begin(ALIGNS), std::end(ALIGNS), value);
    if (found == std::end(ALIGNS)) throw std::runtime_error("unknown alignment \"" + std::string(value) + "\"");
    // The place in ALIGNS becomes the enum value, so both must keep the same order: "centre" gives
    // 4.
    SetAlign(static_cast<TextAlign>(found - std::begin(ALIGNS)));
  } else {
    return Visual::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
