// How bodies move: content/anims, in the language of engine/anim/AnimatorGraph.h, and besides
//
//   family quadruped of creature   has all of that family; its own states stand before those, its clips replace theirs
//   species Pig of quadruped       the same for one model
//   let swing 35                   "$swing" in the lines below, and in those of the family; a species may set another
//   LegLeft walk 35 lift 2 phase 0.5   a leg that swings by 35 degrees, planted for half of the time (or "stand 0.3")
//   LegLeft, LegRight pitch 10     the same line for several bones
//
// "$pace", "$run" and "$sneak" stand for the speeds at which the feet of "Move", "Run" and "Sneak" do not slide, "$lie"
// for how far the trunk must move up so that the dead lie on the ground.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/anim/AnimatorGraph.h"

namespace Qel::Quarvo {

class AnimBook {
 public:
  using Values = std::map<std::string, std::string, std::less<>>;

  explicit AnimBook(const std::filesystem::path& folder);  // std::runtime_error names file and line

  // The text of the graph for that model, or else for that family. std::runtime_error when it makes no sense.
  std::string Text(std::string_view model, std::string_view family, const Values& values) const;
  bool Has(std::string_view family) const { return _families.contains(family); }

 private:
  struct Clip {
    std::string Name, Head;
    std::vector<std::string> Lines;
  };
  struct Family {
    std::string Parent;
    Values Lets;
    std::vector<std::string> Parameters;
    std::vector<std::vector<std::string>> Layers{{}};  // the lines of states in each layer
    std::vector<Clip> Clips;
  };
  void ReadFile(const std::filesystem::path& file);
  Family Whole(std::string_view name) const;

  std::map<std::string, Family, std::less<>> _families;
};

}  // namespace Qel::Quarvo
