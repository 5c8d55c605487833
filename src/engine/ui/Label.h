// Text on a screen. A text that begins with "@" is an id that Ui's text source translates, again whenever the language
// changes. One that does not fit, or only with a word cut in two, takes the next smaller size. When there is none, long
// words are cut, and what is still too much ends in "…". Unchanged text costs nothing but its drawing.
#pragma once
#include <optional>
#include <string>

#include "engine/text/TextLayout.h"
#include "engine/ui/Visual.h"

namespace Qel::Engine {

class Label : public Visual {
 public:
  const std::string& Text() const { return _text; }  // as set
  const std::string& ShownText();                    // translated
  void SetText(std::string text);                    // with markup, and translated when it begins with "@"
  void SetPlainText(std::string text);               // what a player or a server wrote: shown as it is
  void RefreshText();                                // asks the text source again

  float FontSize() const { return _fontSize; }
  void SetFontSize(float units);
  void SetFits(bool on);  // off: what does not fit runs over the edge
  void SetAlign(TextAlign align);
  void SetWraps(bool on);
  void SetRich(bool on);
  void SetCapital(bool on);                     // capital letters only, except in texts of players and servers
  void SetOutline(std::optional<Color> color);  // for texts over the world
  void SetFont(FontPtr font);
  void SetLineSpacing(float factor);

  float PreferredWidth();  // of the text in one line, in units
  const TextLayout& Layout();
  bool FitsIn() { return Layout(), _isInside; }  // the whole text, in whatever size, and no word is cut

  void Paint(UiPainter& painter) override;
  Vec2 PreferredSize(float width) override;
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnTint() override { _isStale = true; }

 private:
  TextStyle Style(float fontSize) const;
  void Change();
  Font& Letters();

  std::string _text, _shown;
  FontPtr _font;
  TextStyle _style;
  float _fontSize = 48;
  bool _fits = true, _isInside = true, _isPlain = false, _isRich = true, _isCapital = false;
  TextLayout _layout;
  Vec2 _layoutBox{0};
  float _layoutScale = 0;
  uint32_t _sheetVersion = 0, _textVersion = 0;
  // The size of a text at one width. Layouts ask for two in turn: as wide as it likes, and as wide as there is room.
  struct Measured {
    float Width = -1;
    Vec2 Size{0};
  } _measured[2];
  bool _isStale = true;
};

}  // namespace Qel::Engine
