// Components that templates name and only this game has.
#pragma once

namespace Qel::Quarvo {

void RegisterGameWidgets();  // before any screen is made

}  // namespace Qel::Quarvo
