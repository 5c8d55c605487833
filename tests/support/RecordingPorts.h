// Stand-ins for the services of the system. Each notes what it is asked for, one text a call ("ReportScore Wins 3"),
// and answers as a test has told it: at once, inside the call, as the real ones that are not available do.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/platform/ports/IAds.h"
#include "engine/platform/ports/IAnalytics.h"
#include "engine/platform/ports/IClipboard.h"
#include "engine/platform/ports/IDesktop.h"
#include "engine/platform/ports/IGallery.h"
#include "engine/platform/ports/IGameServices.h"
#include "engine/platform/ports/INotifications.h"
#include "engine/platform/ports/IPermissions.h"
#include "engine/platform/ports/IRemoteConfig.h"
#include "engine/platform/ports/IShareSheet.h"

namespace Qel::Testing {

class Recording {
 public:
  std::vector<std::string> Calls;
  // Has an effect only where a class reads it; calls are noted even when it is false.
  bool Available = true;

 protected:
  // The fold adds the arguments from left to right, each after a space: Note("Cache", 1) becomes
  // "Cache 1". Without arguments the text stays as it is.
  template <class... A>
  void Note(std::string call, const A&... arguments) {
    ((call += " " + Text(arguments)), ...);
    Calls.push_back(std::move(call));
  }

 private:
  // Text must come as a std::string: a bare literal would choose the template below, and to_string
  // doesn't take it. Scoped enums need a cast to int for the same reason.
  static std::string Text(const std::string& text) { return text; }
  template <class T>
  static std::string Text(T number) {
    // A double gets six decimals, so 50.0 is noted as "50.000000".
    return std::to_string(number);
  }
};

class RecordingAds final : public Engine::IAds, public Recording {
 public:
  int BannerPixels = 0;
  // Independent answers: IsLoaded is what IsReady gives for each kind, WillShow what Show returns,
  // so a test can have a loaded ad that fails to show.
  bool IsLoaded = true, WillShow = true;

  bool IsAvailable() const override { return Available; }
  void Start(const Account& account) override { Note("Start", account.Key, account.Places.size()); }
  bool IsReady(Kind) const override { return IsLoaded; }
  void Cache(Kind kind) override { Note("Cache", int(kind)); }
  bool Show(Kind kind) override {
    Note("Show", int(kind));
    return WillShow;
  }
  void Hide(Kind kind) override { Note("Hide", int(kind)); }
  void Create(Kind kind, const std::string& id, const Layout& layout) override {
    Note("Create", int(kind), id, int(layout.Place), layout.Width, layout.Height);
  }
  void Destroy(Kind kind) override { Note("Destroy", int(kind)); }
  // Keeps a fixed shape: 50 pixels of height give a width of 300.
  int BannerWidth() const override { return 6 * BannerPixels; }
  int BannerHeight() const override { return BannerPixels; }
  std::string Fault(Kind) const override { return "no fill"; }
};

class RecordingAnalytics final : public Engine::IAnalytics, public Recording {
 public:
  bool IsAvailable() const override { return Available; }
  // Puts the text together itself, because the values are variants, and hands it to Note without
  // arguments. An event "level" with world = 3 and part = 0.5 is noted as "level world=3
  // part=0.500000".
  void LogEvent(const std::string& name, std::span<const Entry> entries) override {  // "name key=value ..."
    std::string call = name;
    for (const auto& [key, value] : entries) {
      call += " " + key + "=";
      if (auto* text = std::get_if<std::string>(&value)) call += *text;
      if (auto* whole = std::get_if<int64_t>(&value)) call += std::to_string(*whole);
      if (auto* number = std::get_if<double>(&value)) call += std::to_string(*number);
    }
    Note(std::move(call));
  }
};

class RecordingClipboard final : public Engine::IClipboard, public Recording {
 public:
  std::string Content;
  std::string Get() const override { return Content; }
  // The assignment is also the argument, so Get returns the new text from then on.
  void Set(const std::string& text) override { Note("Set", Content = text); }
};

class RecordingDesktop final : public Engine::IDesktop, public Recording {
 public:
  std::filesystem::path Picked;
  // Noted in either case; Available only decides the answer.
  bool OpenAddress(const std::string& address) override {
    Note("OpenAddress", address);
    return Available;
  }
  // The list is ignored, and the answer is Picked, an empty path unless a test sets one.
  void PickFile(const std::vector<std::string>&, std::function<void(const std::filesystem::path&)> done) override {
    Note("PickFile");
    if (done) done(Picked);
  }
};

class RecordingGallery final : public Engine::IGallery, public Recording {
 public:
  Saved Answer;
  Saved Save(const std::string& name, std::span<const std::byte> png) override {
    // Only the size of the picture in bytes is noted, not its content.
    Note("Save", name, png.size());
    return Answer;
  }
  void Show(const std::filesystem::path& picture) override { Note("Show", picture.string()); }
};

class RecordingGameServices final : public Engine::IGameServices, public Recording {
 public:
  std::string Player;  // empty: signing in fails
  SignInResult Refusal = SignInResult::Failed;
  bool TakesScores = true, SignsIn = false;
  bool IsAvailable() const override { return Available; }
  bool SignsInByItself() const override { return SignsIn; }
  // Noted before the answer, so calls that the callback makes come after "SignIn" in Calls. With a
  // Player it reports SignedIn, otherwise Refusal.
  void SignIn(Asking, std::function<void(SignInResult)> done) override {
    Note("SignIn");
    if (done) done(Player.empty() ? Refusal : SignInResult::SignedIn);
  }
  // Player stays set, so PlayerId still gives it afterwards; a test that needs it gone must clear
  // it.
  void SignOut() override { Note("SignOut"); }
  std::string PlayerId() const override { return Player; }
  void ReportProgress(const std::string& achievement, double percent) override {
    Note("ReportProgress", achievement, percent);
  }
  void ReportScore(const std::string& board, int64_t value, std::function<void(bool)> done) override {
    Note("ReportScore", board, value);
    if (done) done(TakesScores);
  }
  void ShowAchievements() override { Note("ShowAchievements"); }
  void ShowScores() override { Note("ShowScores"); }
};

class RecordingNotifications final : public Engine::INotifications, public Recording {
 public:
  std::optional<Engine::Notice> Launcher;
  bool IsAvailable() const override { return Available; }
  void Register(const Channel& channel) override { Note("Register", channel.Title); }
  void Schedule(const Engine::Notice& notice) override {
    Note("Schedule", notice.Id, notice.Title, notice.Text, int(notice.Delay));
  }
  void Cancel(int id) override { Note("Cancel", id); }
  // One entry, however many notices were scheduled; their "Schedule" texts stay in Calls.
  void CancelAll() override { Note("CancelAll"); }
  std::optional<Engine::Notice> LaunchedFrom() const override { return Launcher; }
};

class RecordingPermissions final : public Engine::IPermissions, public Recording {
 public:
  bool IsGranted = true;
  bool Has(const std::string&) const override { return IsGranted; }
  // One entry for each name but a single answer for all of them. An empty list notes nothing and
  // is still answered.
  void Request(const std::vector<std::string>& names, std::function<void(bool)> done) override {
    for (const std::string& name : names) Note("Request", name);
    if (done) done(IsGranted);
  }
};

// Notes nothing, so Calls stays empty; tests steer it through Values and Fault.
class RecordingRemoteConfig final : public Engine::IRemoteConfig, public Recording {
 public:
  std::map<std::string, std::string> Values;
  std::string Fault;
  bool IsAvailable() const override { return Available; }
  // An empty Fault means success, here and in Fetch. Neither checks its callback, so it must not
  // be empty.
  void Start(std::function<void(const std::string&)> done) override { done(Fault); }
  void Fetch(std::function<void(bool)> done) override { done(Fault.empty()); }
  std::string ComposeLink(const std::string& link, const std::string& domain, const std::string&) const override {
    return "https://" + domain + "/?link=" + link;
  }
  // A key without a value gives nullopt, whereas one stored with an empty text gives that empty
  // text.
  std::optional<std::string> TryGet(const std::string& key) const override {
    auto found = Values.find(key);
    return found == Values.end() ? std::nullopt : std::optional(found->second);
  }
};

class RecordingShareSheet final : public Engine::IShareSheet, public Recording {
 public:
  bool Share(const std::string& text, const std::filesystem::path& image) override {
    // Without an image the text ends in a space, since the empty path is still an argument.
    Note("Share", text, image.string());
    return true;
  }
};

}  // namespace Qel::Testing
