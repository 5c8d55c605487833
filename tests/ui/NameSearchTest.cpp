#include "ui/widgets/NameSearch.h"

#include <gtest/gtest.h>

namespace Qel::Quarvo {
namespace {

TEST(NameSearch, WholeWordsComeFirst) {
  const std::vector<std::string> names{"IRON CHESTPLATE", "ORCHESTRA", "TRAPPED CHEST", "BOAT", "CHEST", "CHEST CART"};
  const auto find = [&](std::string_view wanted) {
    return FindByName(names, wanted, [](const std::string& name) -> const std::string& { return name; });
  };
  using Names = std::vector<std::string>;
  EXPECT_EQ(find("CHEST"), (Names{"CHEST", "CHEST CART", "TRAPPED CHEST", "IRON CHESTPLATE", "ORCHESTRA"}));
  EXPECT_EQ(find("PLATE"), Names{"IRON CHESTPLATE"});
  EXPECT_EQ(find("CAKE"), Names());
  EXPECT_EQ(find(""), names);
  EXPECT_EQ(MatchName("BŒUF CUIT", "CUIT"), NameMatch::Word);
  EXPECT_EQ(MatchName("KÄSE", "SE"), NameMatch::Inside) << "a letter of two bytes is no gap";
}

TEST(NameSearch, PlainThingsComeBeforeTheirForms) {
  const std::vector<std::string> names{"DARK OAK PLANKS", "OAK PLANKS (SLOPE)", "OAK PLANKS", "OAK DOOR"};
  EXPECT_EQ(FindByName(names, "OAK PL", [](const std::string& name) -> const std::string& { return name; }),
            (std::vector<std::string>{"OAK PLANKS", "OAK PLANKS (SLOPE)", "DARK OAK PLANKS"}));
}

}  // namespace
}  // namespace Qel::Quarvo
