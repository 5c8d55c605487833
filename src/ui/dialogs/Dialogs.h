// Questions and notices, the death of the player among them.
#pragma once

namespace Qel::Quarvo {

class UIManager;

void RegisterDialogs(UIManager& screens);

}  // namespace Qel::Quarvo
