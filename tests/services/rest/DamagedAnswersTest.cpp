// Whatever a service sends instead of an answer either counts as none, or gives a record like others.
#include <gtest/gtest.h>

#include "services/rest/RecordForms.h"

namespace Qel::Quarvo {
namespace {

using Json::Value;

// Form hands the members to operator(), which returns the filler so that calls can be chained.
// Lists get one entry and optionals a value, so that the printed text has something to damage at
// each level.
struct Filler {  // fills every member of a record
  template <class T>
  Filler& operator()(std::string_view, T&& member) {
    Fill(member);
    return *this;
  }
  static void Fill(std::string& text) { text = "7"; }
  template <class T>
  requires std::is_arithmetic_v<T>
  static void Fill(T& number) { number = T(1); }
  template <class E>
  requires std::is_enum_v<E>
  static void Fill(E&) {}
  template <class T>
  static void Fill(std::optional<T>& member) {
    Fill(member.emplace());
  }
  template <class T>
  static void Fill(std::vector<T>& list) {
    Fill(list.emplace_back());
  }
  // One day and one tick of 100 ns, printed as 1.00:00:00.0000001, so both the day part and the
  // last digit of the fraction are in use.
  static void Fill(TimeSpan& time) { time.Ticks = 864'000'000'001; }
  static void Fill(DateTime& time) { time.Ticks = 638'000'000'000'000'000; }
  // Texts, times, lists and optionals are classes too, but their own overloads are plain functions
  // or more specialized templates and win over this one.
  template <class T>
  requires std::is_class_v<T>
  static void Fill(T& record) {
    Filler filler;
    Form(filler, record);
  }
};

struct Model {
  const char* Name;
  std::string (*Whole)();
  std::string (*ReadAndWrite)(std::string_view text);  // empty: the text was refused
};
template <class T>
constexpr Model Of(const char* name) {
  return {name,
          [] {
            T record{};
            Filler::Fill(record);
            return Json::Print(record);
          },
          [](std::string_view text) {
            // Stands outside the try block so that Print runs outside it too: refusing a text is
            // allowed, but an exception while printing a record that was accepted fails the test.
            std::optional<T> record;
            try {
              record = Json::Parse<T>(text);
            } catch (const std::exception&) {
              return std::string();
            }
            return Json::Print(*record);  // must not throw
          }};
}
#define MODEL(Type) Of<Type>(#Type)
const Model MODELS[] = {
    MODEL(AssetBundlesViewModel),
    MODEL(ClaimDailyRewardViewModel),
    MODEL(Declared::QuestReward),
    MODEL(QuestRewardsViewModel),
    MODEL(UserInfoViewModel),
    MODEL(ErrorViewModel),
    MODEL(CoinsViewModel),
    MODEL(LoginViewModel),
    MODEL(RegisterViewModel),
    MODEL(DailyRewardViewModel),
    MODEL(NicknamesViewModel),
    MODEL(SocialViewModel),
    MODEL(RateUsViewModel),
    MODEL(MultiplayerVisibilityViewModel),
    MODEL(AdvertisingViewModel),
    MODEL(SeasonEventsViewModel),
    MODEL(VersionStateViewModel),
    MODEL(PromoViewModel),
    MODEL(NewsViewModel),
    MODEL(ItemsShopViewModel),
    MODEL(SkinsViewModel),
    MODEL(TabCategoriesViewModel),
    MODEL(MultiplayerHostViewModel),
    MODEL(MultiplayerOnlineViewModel),
    MODEL(BenchmarkViewModel),
    MODEL(AllBlueprintsIdsViewModel),
    MODEL(UnlockBlueprintViewModel),
    MODEL(CacheInfoViewModel),
    MODEL(UploadInitializeViewModel),
    MODEL(SharedViewModel<SharedWorldInfo>),
    MODEL(SharedViewModel<SharedBlueprintInfo>),
    MODEL(SharedViewModel<SharedFurnitureInfo>),
    MODEL(SharedWorldModerationInfoViewModel),
    MODEL(FurnitureModerationInfoViewModel),
    MODEL(SharedBlueprintModerationInfoViewModel),
};

// Each entry is valid JSON, as Value::parse needs, but has a type or range that some members
// cannot take. 99999999 days of 864,000,000,000 ticks make about 8.6e19, more than the 9.2e18 that
// 64 signed bits hold.
const char* const WRONG[] = {"null",
                             "true",
                             "-1",
                             "1e300",
                             "18446744073709551615",
                             "\"x\"",
                             "\"99999999.23:59:59\"",
                             "\"0000-00-00T99:99:99\"",
                             "[]",
                             "{}",
                             "[null]",
                             "[[]]",
                             "[{}]"};

// Replaces every value below `node` in turn by a wrong one, and puts it back in its place in `root`.
void PutWrongValues(const Value& root, Value& node, const Model& model) {
  for (auto& child : node) {
    // Goes down first, while the child still has its own values. The call puts them back, so the
    // copy taken next is whole.
    if (child.is_structured()) PutWrongValues(root, child, model);
    const Value was = child;
    for (const char* wrong : WRONG) {
      child = Value::parse(wrong);
      // The child lies inside root, so the dump holds the wrong value. The outcome is ignored, as
      // either a refusal or a record will do.
      model.ReadAndWrite(root.dump());
    }
    child = was;
  }
}

TEST(DamagedAnswers, NoneBringsTheGameDown) {
  for (const Model& model : MODELS) {
    const std::string whole = model.Whole();
    SCOPED_TRACE(std::string(model.Name) + " " + whole);
    EXPECT_EQ(model.ReadAndWrite(whole), whole);
    for (size_t length = 0; length < whole.size(); ++length) {
      // The records print as objects or lists, closed by their last character, so no shorter piece
      // may be accepted, the empty one included.
      EXPECT_EQ(model.ReadAndWrite(whole.substr(0, length)), "") << "cut off after " << length;
      std::string changed = whole;
      // Each letter overwrites the one before at the same place. The text may still be readable,
      // for example with a 9 for another digit, so no result is checked.
      for (const char letter : {'\0', '"', '-', '9', '\xff'}) {
        changed[length] = letter;
        model.ReadAndWrite(changed);
      }
    }
    Value root = Value::parse(whole);
    PutWrongValues(root, root, model);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
