/*
 * Runs the story on two clocks. The time decides when the story is over and when the button
 * appears, while the position picks the page and its place. Next moves the position alone, so
 * turning pages does not bring IsOver nearer.
 */
#include "ui/menu/ComicsStory.h"

#include <algorithm>
#include <string>

#include "engine/ui/Canvas.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

namespace {

constexpr float STORY_LENGTH = 20;                 // s
constexpr float SKIP_AFTER = 1, SKIP_APPEARS = 1;  // s until its button begins to appear, and that it takes
constexpr float PAN = 60;                          // units that a picture moves to each side while it is shown

}  // namespace

void ComicsStory::Begin(const Engine::ObjectRef& pages) {
  _pages = pages;
  Engine::Bind(pages, "Skip", _skipButton);
  _position = _time = 0;
  Show();
}

void ComicsStory::Advance(float seconds) {
  _time += seconds;
  _position = std::min(_position + seconds / STORY_LENGTH, 1.0f);
  Show();
}

bool ComicsStory::IsOver() const { return _time >= STORY_LENGTH; }

int ComicsStory::GetLastComicsPlaybackTimeStampIndex() const {
  // Finds the first stamp beyond the position; the page is the one before it. At 0.5 that stamp is
  // 0.6 with index 3, so page 2 is shown. A position exactly on a stamp belongs to the page that
  // begins there, which Next relies on.
  const auto next = std::ranges::upper_bound(_comicsPlaybackTimeStamps, _position);
  return next == _comicsPlaybackTimeStamps.end() ? -2 : int(next - _comicsPlaybackTimeStamps.begin()) - 1;
}

float ComicsStory::GetNextComicsPlaybackTimeStamp() const {
  const int page = GetLastComicsPlaybackTimeStampIndex();
  return page < 0 ? _comicsPlaybackTimeStamps.back() : _comicsPlaybackTimeStamps[size_t(page) + 1];
}

bool ComicsStory::Next() {
  const float next = GetNextComicsPlaybackTimeStamp();
  // On the last page the next stamp is 1, the end itself, so the position stays.
  if (next >= _comicsPlaybackTimeStamps.back()) return false;
  _position = next;
  Show();
  return true;
}

void ComicsStory::Show() {
  // Half visible after 1.5 s; it takes input as soon as it can be seen at all.
  const float seen = std::clamp((_time - SKIP_AFTER) / SKIP_APPEARS, 0.0f, 1.0f);
  _skipButton->Alpha = seen;
  _skipButton->BlocksInput = seen > 0;
  // Six stamps enclose five pages.
  const int pages = int(_comicsPlaybackTimeStamps.size()) - 1;
  const int last = GetLastComicsPlaybackTimeStampIndex();
  const int shown = last < 0 ? pages - 1 : last;  // the last picture stays until the story is over
  const float from = _comicsPlaybackTimeStamps[size_t(shown)], to = _comicsPlaybackTimeStamps[size_t(shown) + 1];
  for (int page = 0; page < pages; ++page) {
    Engine::ObjectRef picture;
    Engine::Bind(_pages, "Page" + std::to_string(page), picture);
    if (picture->IsActive() != (page == shown)) picture->SetActive(page == shown);
    if (page != shown) continue;
    // Runs from -1 to 1 while the page is shown and is 0 in its middle. Even pages move from +PAN
    // to -PAN, odd ones the other way.
    const float way = (_position - from) / (to - from) * 2 - 1;
    Engine::RectNode::Of(*picture).SetAnchoredPosition({page % 2 == 0 ? -way * PAN : way * PAN, 0});
  }
}

}  // namespace Qel::Quarvo
