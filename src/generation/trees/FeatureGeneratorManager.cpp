/*
 * Makes the six generators together and hands them out by enum value.
 */
#include "generation/trees/FeatureGeneratorManager.h"

#include "generation/trees/TreeGenerator.h"

namespace Qel::Quarvo {

// The order must follow SurfaceDecorativeItems, whose values are the indices: BirchTree = 1 is
// second.
FeatureGeneratorManager::FeatureGeneratorManager()
    : _generators{std::make_unique<StandardTreeGenerator>(), std::make_unique<BirchTreeGenerator>(),
                  std::make_unique<DarkOakTreeGenerator>(),  std::make_unique<NormalSpruceTreeGenerator>(),
                  std::make_unique<SavannaTreeGenerator>(),  std::make_unique<JungleTreeGenerator>()} {}

FeatureGeneratorManager::~FeatureGeneratorManager() = default;

BaseFeatureGenerator& FeatureGeneratorManager::GetFeatureGenerator(SurfaceDecorativeItems featureId) const {
  // A negative value becomes a huge index, so `at` throws for it too.
  return *_generators.at(size_t(featureId));
}

}  // namespace Qel::Quarvo
