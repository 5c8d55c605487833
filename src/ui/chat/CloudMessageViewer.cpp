/*
 * Shows a player's last message over his head for a while. Show() cleans and shortens the text,
 * puts the emojis in and restarts the clock, which OnUpdate() runs until the time is up or the
 * chat is switched off. Whether a message is running and whether the body can be seen are kept
 * apart, so a hidden body does not stop the clock.
 */
#include "ui/chat/CloudMessageViewer.h"

#include "engine/base/Utf8.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/text/WrittenText.h"
#include "network/chat/EmojiAssets.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

constexpr float DOT = 0.018f;  // size of a letter's pixel, in blocks
// At the normal size this is 96 * 0.018, about 1.73 blocks.
constexpr float WIDEST = 96;   // pixels to a line
constexpr Engine::Rgba8 PAPER{250, 246, 232, 240}, EDGE{48, 40, 44, 255};
constexpr Engine::Color INK{0.13f, 0.11f, 0.14f, 1};

// The table of emojis for all bubbles. When it could not be read, the next line tries again.
const EmojiAssets::Pairs& Emojis() {
  static EmojiAssets::Pairs emojis;
  if (emojis.empty()) emojis = TagsOf(LoadEmojis());
  return emojis;
}

}  // namespace

void CloudMessageViewer::OnCreate() {
  _text = Object().Add<Engine::FacingText>();
  _text->SetBoard(Engine::FacingText::Board{PAPER, EDGE});
  _text->SetDot(DOT);
  _text->SetEnabled(false);
}

void CloudMessageViewer::Show(const std::string& text) {
  std::string line = Engine::CleanText(text, Engine::MOST_LETTERS_OF_LINE);
  if (line.empty()) return;
  // 19 letters stay as they are; from 20 on, the first 17 and three dots are shown. Emojis are put
  // in afterwards, so their tags are neither counted nor cut.
  if (Engine::CountLetters(line) >= MessageLength)
    line = std::string(Engine::FirstLetters(line, MessageLength - 3)) + "...";
  _shown = WithFaces(line, Emojis());
  _text->SetText(_shown, {.Tint = INK}, WIDEST);
  _showTime = 0;
  // A message to a hidden body does not start and is not made up for later, unless an earlier one
  // is still running: then the new text takes its place with the full time.
  if (!_isVisible) return;
  _isShowing = true;
  _text->SetEnabled(true);
}

void CloudMessageViewer::OnUpdate() {
  if (!_isShowing) return;
  _showTime += Engine::Time::Delta();
  const IServiceLocator* services = IServiceLocator::Instance;
  const bool isLocked = services && services->GameSettings() && !services->GameSettings()->ChatStatus();
  if (_showTime >= ShowTime || isLocked) Hide();
}

void CloudMessageViewer::Hide() {
  _isShowing = false;
  // OnDisable() also leads here, possibly before there is a text.
  if (_text) _text->SetEnabled(false);
}

void CloudMessageViewer::SetIsVisible(bool value) {
  _isVisible = value;
  if (_isShowing) _text->SetEnabled(value);
}

// Factors add up: 2 and then 2 again give four times the size, 0.072 blocks a dot.
void CloudMessageViewer::Enlarge(float factor) { _text->SetDot(DOT * (_size *= factor)); }

}  // namespace Qel::Quarvo
