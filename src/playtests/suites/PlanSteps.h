// What players do with building plans, as several suites need it.
#pragma once

namespace Qel::Quarvo::PlayTests {

void OpenBlueprintsWindow();              // opens their browser, from the HUD
void PressPlan(int index);                // the plan at that place among those in view
void PlacePlan(int index);                // goes from the browser into the world, where the plan's box stands
void TryManuallyCompleteAllBlueprints();  // taps the marked cells, one after the other, until none is left
void SkipShow();                          // skips the show of the finished building
void CheckThatThirdIsOpened();            // the third plan of the browser shows no lock

}  // namespace Qel::Quarvo::PlayTests
