// `./bench compare --seed N`: writes the land and the liquids around the origin into build/compare, or says what has
// changed since then. `--new` writes them again.
#pragma once

#include <span>

namespace Qel::Quarvo {

int RunCompare(std::span<char* const> arguments);  // without the names of program and scene

}  // namespace Qel::Quarvo
