#include "engine/ui/Label.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {

void Label::Change() {
  _isStale = true;
  _measuredWidth = -1;
}

void Label::SetText(std::string text) {
  if (text == _text && !text.starts_with('@')) return;
  _text = std::move(text);
  RefreshText();
}

void Label::RefreshText() {
  ITextSource* source = _text.size() > 1 && _text[0] == '@' ? UiAccess::State().Texts : nullptr;
  std::string shown = source ? source->Text(std::string_view(_text).substr(1)) : _text;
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
void Label::SetBestFit(float smallest) {
  if (std::exchange(_smallestSize, smallest) != smallest) Change();
}
void Label::SetAlign(TextAlign align) {
  if (std::exchange(_style.Align, align) != align) Change();
}
void Label::SetWraps(bool on) {
  if (std::exchange(_style.Wraps, on) != on) Change();
}
void Label::SetRich(bool on) {
  if (std::exchange(_style.IsRich, on) != on) Change();
}
void Label::SetBold(bool on) {
  if (std::exchange(_style.IsBold, on) != on) Change();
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
  style.Pixels = fontSize * Ui::ScaleFactor();
  style.Tint = _tint;
  return style;
}

float Label::PreferredWidth() { return PreferredSize(0).x; }
float Label::PreferredHeight() { return PreferredSize(Node().LocalRect().Width).y; }

Vec2 Label::PreferredSize(float width) {
  float unit = Ui::ScaleFactor();
  const std::string& text = ShownText();
  if (_measuredWidth != width || _measuredScale != unit) {
    _measured = MeasureText(Letters(), text, Style(_fontSize), width * unit);
    _measuredWidth = width;
    _measuredScale = unit;
  }
  // Rounded up, so that the text does not wrap in a box of just its width.
  return {std::ceil(_measured.x) / unit + 0.01f, std::ceil(_measured.y) / unit};
}

const TextLayout& Label::Layout() {
  float unit = Ui::ScaleFactor();
  Rect rect = Node().LocalRect();
  Vec2 box = rect.Size() * unit;
  const std::string& text = ShownText();
  if (!_isStale && box == _layoutBox && unit == _layoutScale && _sheetVersion == Font::SheetVersion()) return _layout;
  float size = _fontSize;
  if (_smallestSize > 0) {
    auto fits = [&](float s) {
      Vec2 needed = MeasureText(Letters(), text, Style(s), box.x);
      return needed.x <= box.x && needed.y <= box.y;
    };
    while (size > _smallestSize && !fits(size)) size = std::max(size * 0.9f, _smallestSize);
  }
  _layout.Set(Letters(), text, Style(size), box);
  _layoutBox = box;
  _layoutScale = unit;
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
  } else if (name == "bestFit") {
    SetBestFit(Fields::Number(value));
  } else if (name == "wrap") {
    SetWraps(Fields::Flag(value));
  } else if (name == "rich") {
    SetRich(Fields::Flag(value));
  } else if (name == "bold") {
    SetBold(Fields::Flag(value));
  } else if (name == "font") {
    SetFont(Resources::Load<Font>(value));
  } else if (name == "lineSpacing") {
    SetLineSpacing(Fields::Number(value));
  } else if (name == "align") {
    auto found = std::find(std::begin(ALIGNS), std::end(ALIGNS), value);
    if (found == std::end(ALIGNS)) throw std::runtime_error("unknown alignment \"" + std::string(value) + "\"");
    SetAlign(static_cast<TextAlign>(found - std::begin(ALIGNS)));
  } else {
    return Visual::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
