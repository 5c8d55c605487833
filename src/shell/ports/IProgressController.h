// How far the player has come in each category of shared things, and what he has unlocked with that. Main thread.
//
// Categories and places in them are lists of words: the nth place belongs to the nth category.
#pragma once

#include <string_view>

namespace Qel::Quarvo {

struct ClientSharedBlueprintInfo;

class IProgressController {
 public:
  virtual ~IProgressController() = default;

  virtual bool IsObligatedBefore(std::string_view places, std::string_view categories) const = 0;
  virtual void UpdateProgress(const ClientSharedBlueprintInfo& info) = 0;
  virtual bool CheckProgress(const ClientSharedBlueprintInfo& info) const = 0;  // unlocked, or shared by nobody
  virtual void TryObligateToUpdateProgress(const ClientSharedBlueprintInfo& info) = 0;
  virtual void TryObligateToUpdateProgress(std::string_view places, std::string_view categories, bool isFree) = 0;
};

}  // namespace Qel::Quarvo
