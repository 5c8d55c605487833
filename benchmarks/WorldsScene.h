// 300 saved worlds with their pictures: how soon their list is there, and what it costs to open and scroll it, to rest in
// the menu and to change the language. `./bench worlds`
#pragma once

namespace Qel::Quarvo {

int RunWorlds();

}  // namespace Qel::Quarvo
