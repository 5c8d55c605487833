// The generator of every world that lives on this device: a column comes from the save, or else it is new land.
#pragma once

#include "generation/streaming/GeneratorBase.h"

namespace Qel::Quarvo {

class GeneratorClientLocal final : public GeneratorBase {
 public:
  using GeneratorBase::GeneratorBase;

 protected:
  void CreateChunkRequest(const Chunk2i& place) override;
};

}  // namespace Qel::Quarvo
