// Asks the player before something is deleted: "Delete "HOME"? It cannot be brought back." Main thread.
#pragma once

#include <functional>
#include <string>

#include "shell/UIElement.h"

namespace Qel::Quarvo {

// `question` has a % for the name. With yes the dialog is closed and `run` follows, else `stay`, which may be empty.
void AskToDelete(UIElement question, const std::string& name, std::function<void()> run,
                 std::function<void()> stay = {}, UIElement yes = UIElement::YesButton);

}  // namespace Qel::Quarvo
