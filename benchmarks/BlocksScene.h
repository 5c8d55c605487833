#pragma once

namespace Qel::Quarvo {

// Every kind of block in its states, in rows on a floor, in plain pictures that tell sides and edges apart. The camera
// goes on to the next part of the floor every second.
void BuildBlocksScene();

}  // namespace Qel::Quarvo
