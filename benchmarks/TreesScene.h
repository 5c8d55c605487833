#pragma once

namespace Qel::Quarvo {

// The trees of TreeTester from the front: one in its four turns, and one joined of trunk and crown. Thin lines: air.
void BuildTreesScene();

}  // namespace Qel::Quarvo
