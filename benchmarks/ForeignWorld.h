// A small world from elsewhere, as the section stream that ./convert reads: a hill with a house on it. For tests and for
// "./bench stream".
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <tuple>
#include <vector>

namespace Qel::Quarvo {

class ForeignWorld {
 public:
  static constexpr int GROUND = 64;  // the top layer around the hill

  void Set(int x, int y, int z, int number, int data = 0);  // z grows towards the South
  void Fill(int x, int y, int z, int toX, int toY, int toZ, int number, int data = 0);
  std::vector<uint8_t> Stream(bool hasEnd = true) const;

 private:
  struct Section {
    std::array<uint8_t, 4096> Numbers{};
    std::array<uint8_t, 2048> Data{};
  };
  std::map<std::tuple<int, int, int>, Section> _sections;
};

ForeignWorld MakeForeignHill();  // its house has its door at 0, GROUND + 6, 4

}  // namespace Qel::Quarvo
