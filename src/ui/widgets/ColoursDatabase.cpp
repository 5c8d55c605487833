/*
 * Collects the colours from the image styles when they are first asked for and answers from that
 * list afterwards; while none has been found, each call reads the styles again.
 */
#include "ui/widgets/ColoursDatabase.h"

#include <algorithm>

#include "engine/text/TextLayout.h"
#include "engine/ui/Styles.h"

namespace Qel::Quarvo {

// Reads the colours from the styles of images: <Image style="BigBannerFrame" color="..."/>
const std::vector<ColourData>& ColoursDatabase::Colours() {
  if (!_colours.empty()) return _colours;
  for (const ColourType type : KitloCore::ValuesOf<ColourType>())
    for (const auto& [name, value] : Engine::Ui::StyleOf("Image", ToString(type)))
      if (const auto color = name == "color" ? Engine::ReadColor(value) : std::nullopt)
        _colours.push_back({type, *color});
  return _colours;
}

Engine::Color ColoursDatabase::Get(ColourType type) {
  // Colours() has to run before _colours.end() is looked at below, since it may fill the list.
  const auto found = std::ranges::find(Colours(), type, &ColourData::ColourType);
  return found == _colours.end() ? Engine::Color(0, 0, 0, 0) : found->Color;
}

}  // namespace Qel::Quarvo
