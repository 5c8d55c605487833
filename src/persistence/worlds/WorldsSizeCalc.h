// How many bytes each downloaded world takes. Counts in the background; reading never waits for that.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Qel::Core {
class IThreadProcessor;
}

namespace Qel::Quarvo {

class WorldsSizeCalc {
 public:
  struct SavedWorld {
    std::string Name;
    int Id;
  };
  using Lister = std::function<std::vector<SavedWorld>()>;  // of downloaded worlds; runs on a worker

  WorldsSizeCalc(Core::IThreadProcessor& jobs, Lister downloadedWorlds);

  void RecalculateSizes();                                              // any thread
  bool TryGetSize(const std::string& worldName, uint64_t& size) const;  // any thread; the last count

 private:
  struct Sizes {
    mutable std::mutex Lock;
    std::map<std::string, uint64_t> ByName;
  };

  Core::IThreadProcessor& _jobs;
  Lister _downloadedWorlds;
  std::shared_ptr<Sizes> _sizes = std::make_shared<Sizes>();  // a count may outlive the service
};

}  // namespace Qel::Quarvo
