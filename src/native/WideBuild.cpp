/*
 * Ties the two builds together: compiled wide, it fills the table of entry points; compiled
 * normally, it points Wide() at that table if the processor can run it.
 */
#include "native/WideBuild.h"

#ifdef QEL_IS_WIDE_BUILD

// Declared extern first, because a const object at namespace scope would otherwise be visible in
// this source alone.
extern "C" const Qel::Native::WideBuild QelNativeWide;
const Qel::Native::WideBuild QelNativeWide = {
    .FirstLight = Qel::Native::FirstLight,
    .RunFlood = &Qel::Native::LightFlood::Run,
    .MakeMaps = Qel::Native::MakeMaps,
    .MeshSection = Qel::Native::MeshSection,
    .MeshBox = Qel::Native::MeshBox,
    .SealMesh = &Qel::Native::MeshBuffers::Seal,
    .FilterVisible = Qel::Native::FilterVisible,
    .PackCells = Qel::Native::PackCells,
    .UnpackCells = Qel::Native::UnpackCells,
    .ProvideColumn = &Qel::Native::Terrain::Provide,
    .SpawnPosition = &Qel::Native::Terrain::SpawnPosition,
    .FindNearestVillage = &Qel::Native::Terrain::FindNearestVillage,
};

#else

#ifdef QEL_HAS_WIDE_BUILD
extern "C" const Qel::Native::WideBuild QelNativeWide;
#endif

namespace Qel::Native {

static const WideBuild* Find() {
#ifdef QEL_HAS_WIDE_BUILD
  if (__builtin_cpu_supports("x86-64-v3")) return &QelNativeWide;
#endif
  return nullptr;
}

const WideBuild* Detail::ChosenWide = Find();

// Asking for the wide build where Find() has none leaves null, and so the answer is false.
bool UseWideBuild(bool wanted) {
  Detail::ChosenWide = wanted ? Find() : nullptr;
  return Detail::ChosenWide;
}

}  // namespace Qel::Native

#endif
