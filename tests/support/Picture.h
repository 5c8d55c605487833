// Compares a picture with a stored one. Stored is a text: a grid of colours, each the mean of its cell, so that a
// review can read what has changed and small differences between drivers don't matter.
// When they differ, the picture is written to pictures/ beside the test program: look at it. If it is right, run the
// test again with QUARVO_NEW_PICTURES=1, which stores it.
#pragma once
#include <string>

#include "engine/assets/Bitmap.h"

namespace Qel::Testing {

// `file` without extension, below tests/: "engine/pictures/box".
void ExpectPicture(const Engine::Bitmap& picture, const std::string& file);

}  // namespace Qel::Testing
