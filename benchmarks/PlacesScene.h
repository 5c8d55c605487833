// Goes to the nearest place of each kind and takes pictures of it: from afar, at the entrance, and inside.
#pragma once

#include <string>

#include "engine/base/Vec.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class ClientPlayerController;
struct CommandLine;

struct View {
  std::string Name;
  Engine::Vec3 Eye, Aim;
};
// Takes a picture of the view, as soon as all of its land is there.
Engine::Routine TakePicture(ClientPlayerController& player, View view, std::string file, bool isDark = false);

int RunPlaces(const CommandLine& line);

}  // namespace Qel::Quarvo
