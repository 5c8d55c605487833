// A fixture with the whole engine, drawing off screen on the virtual clock.
#pragma once
#include <gtest/gtest.h>

#include "engine/Modules.h"
#include "engine/frame/Application.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Paths.h"

namespace Qel::Testing {

class Offscreen : public testing::Test {
 protected:
  Offscreen() : App(Options()) {}
  explicit Offscreen(const Engine::ApplicationOptions& options) : App(options) {}

  static Engine::ApplicationOptions Options(int width = 480, int height = 270) {
    Engine::ApplicationOptions options;
    options.Picture = Engine::ApplicationOptions::Output::Offscreen;
    options.Width = width;
    options.Height = height;
    options.DataFolder = testing::TempDir() + "offscreen";
    options.VirtualStep = 1.0f / 30;
    options.UseNetwork = false;
    return options;
  }

  // Runs frames and gives the picture of the last one.
  Engine::Bitmap Draw(int frames = 2) {
    for (int i = 0; i < frames; ++i) App.RunFrame();
    return Engine::Screen::Capture();
  }

  Engine::Application App;
  Engine::Modules Parts{App};
};

}  // namespace Qel::Testing
