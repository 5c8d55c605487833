// This folder is built twice: for every x86-64, and once more for processors with AVX2 and its like. Both give the same
// bits. What other folders call hands over to the wide build where the processor has what it takes:
//
//   if (const WideBuild* wide = Wide()) return wide->FirstLight(columns, traits, rules, out);
//
// A class that both builds work on has the same fields in both. Sources that may exist only once, because they own
// something, are named in CMakeLists.txt. Shared inside this folder, and by tests that compare both builds.
#pragma once

#include "native/Heights.h"
#include "native/Light.h"
#include "native/Mesher.h"
#include "native/Packer.h"
#include "native/Terrain.h"

namespace Qel::Native {

struct WideBuild {
  decltype(&Native::FirstLight) FirstLight;
  decltype(&LightFlood::Run) RunFlood;
  decltype(&Native::MakeMaps) MakeMaps;
  decltype(&Native::MeshSection) MeshSection;
  decltype(&Native::MeshBox) MeshBox;
  decltype(&MeshBuffers::Seal) SealMesh;
  decltype(&Native::FilterVisible) FilterVisible;
  decltype(&Native::PackCells) PackCells;
  decltype(&Native::UnpackCells) UnpackCells;
  decltype(&Terrain::Provide) ProvideColumn;
  decltype(&Terrain::SpawnPosition) SpawnPosition;
  decltype(&Terrain::FindNearestVillage) FindNearestVillage;
};

#ifdef QEL_IS_WIDE_BUILD
constexpr const WideBuild* Wide() { return nullptr; }
#else
namespace Detail {
extern const WideBuild* ChosenWide;
}
inline const WideBuild* Wide() { return Detail::ChosenWide; }  // null: the caller runs its own, narrow code

// For tests and measurements, while nothing else runs. Tells whether the wide build is used from now on.
bool UseWideBuild(bool wanted);
#endif

}  // namespace Qel::Native
