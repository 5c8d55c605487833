#pragma once

namespace Qel::Quarvo {

// Every kind of block in its states, in rows on a floor. The camera goes on to the next part of the floor every second.
void BuildBlocksScene();

// The same in plain pictures that tell sides and edges apart, whatever the game's own look like.
void BuildPlainBlocksScene();

}  // namespace Qel::Quarvo
