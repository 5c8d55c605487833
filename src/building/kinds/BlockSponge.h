// How sponges soak up water. Main thread.
#pragma once

namespace Qel::Quarvo {

class EvolvedBlocks;
struct BlockDataPosition;

namespace BlockSponge {

// Removes the water around a dry sponge, nearest first. False: there is no water.
bool TryDryWater(EvolvedBlocks& updated, const BlockDataPosition& sponge);

}  // namespace BlockSponge
}  // namespace Qel::Quarvo
