// A folder of sources with a small palette: stone (black, three greys, white), leaf (greens) and the dye red.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "engine/platform/Files.h"

namespace Qel::Quarvo {

class ContentFolder : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::remove_all(Folder);
    Write("palette.txt",
          "stone 000000 404040 808080 c0c0c0 ffffff\nleaf 001000 002000 003000 004000 005000\nDye ff0000\n");
  }
  void TearDown() override { std::filesystem::remove_all(Folder); }

  void Write(const std::string& file, const std::string& text) {
    Engine::Files::CreateFolder((Folder / file).parent_path());
    Engine::Files::WriteText(Folder / file, text);
  }
  const std::filesystem::path Folder =
      std::filesystem::temp_directory_path() / ("quarvo_content_" + std::to_string(::getpid()));
};

}  // namespace Qel::Quarvo
