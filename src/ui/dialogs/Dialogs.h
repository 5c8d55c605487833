// Screens for questions, notices and the death of the player.
#pragma once

namespace Qel::Quarvo {

class UIManager;

void RegisterDialogs(UIManager& screens);

}  // namespace Qel::Quarvo
