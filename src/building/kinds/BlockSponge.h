// Main thread.
#pragma once

namespace Qel::Quarvo {

class EvolvedBlocks;
struct BlockDataPosition;

namespace BlockSponge {

// Soaks up the water that a dry sponge at that place reaches, nearest first. False: there is none.
bool TryDryWater(EvolvedBlocks& updated, const BlockDataPosition& sponge);

}  // namespace BlockSponge
}  // namespace Qel::Quarvo
