/*
 * Checks, with short tunes in ABC notation, that notes beyond the range of an instrument are
 * reported and those on its edge are not.
 */
#include "tools/sound/Score.h"

#include <gmock/gmock.h>

namespace Qel::SoundTool {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(ScoreTest, InstrumentsPlayOnlyNotesThatTheyHave) {
  const std::string flute = "X:1\nM:4/4\nL:1/4\nK:C\nV:1\n%%MIDI program 73\n";
  const std::string banjo = "V:2\n%%MIDI program 105\n";
  EXPECT_THAT(FindUnplayable(flute + "C c c' c''|\n" + banjo + "C, C c c|\n"), IsEmpty());
  // In MIDI numbers `G,,` is 43 and `c` is 72; `C,`, the lowest note allowed, is 48.
  EXPECT_THAT(FindUnplayable(flute + "C c c' c''|\n" + banjo + "C c G,, c|\n"),
              ElementsAre("The banjo cannot play from 43 to 72, but from 48 to 86"));
  EXPECT_THAT(FindUnplayable(flute + "C B, c' c|\n"),
              ElementsAre("The flute cannot play from 59 to 84, but from 60 to 96"));
}

}  // namespace
}  // namespace Qel::SoundTool
