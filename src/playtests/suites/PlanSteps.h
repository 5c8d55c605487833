// What players do with building plans, as several suites need it.
#pragma once

namespace Qel::Quarvo::PlayTests {

void OpenPlans();               // the browser, from the HUD
void PressPlan(int index);      // one of those in view
void PlacePlan(int index);      // from there into the world, where the box stands
void BuildAllGuides();          // taps the marked cells, one after the other, until none is left
void SkipShow();                // of the building that is finished
void CheckThatThirdIsOpened();  // in the browser: it shows no lock

}  // namespace Qel::Quarvo::PlayTests
