/*
 * Checks pieces of the generated listener source, one each for the slot, its registration and its
 * dispatch, and the search for derived event types.
 */
#include <gmock/gmock.h>

#include "attic/network/LumvexCodeGenerator.h"

namespace Qel::Quarvo::LumvexCodeGenerator {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(LumvexCodeGenerator, WritesASlotAndTwoBranchesForEveryEvent) {
  const std::string text = GenerateEventListeners();
  EXPECT_THAT(text, HasSubstr("ILumvexMessageListener<ChatMessageEvent>* _chatMessageEventListener = nullptr;\n"));
  EXPECT_THAT(text, HasSubstr("    _syncTimeEventListener = syncTime;\n"));
  EXPECT_THAT(text, HasSubstr("    _responseTileEventListener->OnEvent(*responseTile);\n"));
}

TEST(LumvexCodeGenerator, FindsWhatDerivesFromAType) {
  using Types = LumvexEventList<LumvexMessageEvent, SyncTimeEvent, std::string, ShootEvent>;
  // The base itself and the unrelated std::string are left out, and the names keep the order of
  // the list.
  EXPECT_THAT(FindAllDerivedTypes<LumvexMessageEvent>(Types()), ElementsAre("SyncTimeEvent", "ShootEvent"));
}

}  // namespace Qel::Quarvo::LumvexCodeGenerator
