// Effects of small flying pictures: content/particles/NAME.fx becomes the template Particles/NAME, and all their
// pictures one sheet.
//
//   # a dancing flame
//   picture flame_0 flame_1        one field a line; engine/fx/ParticleSystem.h tells what there is
//   start gold.3..gold.4           colours by the palette; "gold.3:80" lets half of what lies behind shine through
//   with ParticleLod near=8        another component beside the system
//   system Wisp                    what follows belongs to a second system, which stands below the first
#pragma once

namespace Qel::Quarvo {

class AssetTarget;
class PictureBook;

void WriteEffects(PictureBook& book, AssetTarget& assets);  // std::runtime_error names file and line

}  // namespace Qel::Quarvo
