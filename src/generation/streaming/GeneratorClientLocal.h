// The generator of every world that lives on this device: a column comes from the save, or else it is new land.
#pragma once

#include "generation/streaming/GeneratorBase.h"

namespace Qel::Quarvo {

class GeneratorClientLocal final : public GeneratorBase {
 public:
  GeneratorClientLocal(IServiceLocator& container, Core::IThreadProcessor& jobs, Limits limits)
      : GeneratorBase(container, jobs, limits) {
    Begin();
  }

 protected:
  void CreateChunkRequest(const Chunk2i& place) override;
};

}  // namespace Qel::Quarvo
