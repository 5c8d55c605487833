// Holds one generator for each kind of tree while a world is loaded.
#pragma once

#include <array>
#include <memory>

#include "generation/trees/FeatureGenerator.h"

namespace Qel::Quarvo {

class FeatureGeneratorManager {
 public:
  FeatureGeneratorManager();
  ~FeatureGeneratorManager();

  BaseFeatureGenerator& GetFeatureGenerator(SurfaceDecorativeItems featureId) const;  // std::out_of_range

 private:
  std::array<std::unique_ptr<BaseFeatureGenerator>, 6> _generators;
};

}  // namespace Qel::Quarvo
