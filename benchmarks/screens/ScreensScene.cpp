/*
 * Runs the real game without a player, brings up each wished sample at each wished window size and
 * prints what is wrong with it. RunScreens reads the options into Wishes and builds a Gallery,
 * whose constructor starts the game and waits for the menu. Show takes the samples of the menu, of
 * a world and of the menu after it, and Look checks and pictures each; Repeat opens them many
 * times and compares counts of objects and heap bytes. Faults from the checks and from the log
 * meet in one set, which decides between the results 0 and 1. An exception gives 2.
 */
#include "benchmarks/screens/ScreensScene.h"

#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <stdexcept>

#include "app/CommandLine.h"
#include "app/Game.h"
#include "app/ServiceLocator.h"
#include "benchmarks/TemporaryFolder.h"
#include "benchmarks/screens/Samples.h"
#include "benchmarks/screens/ScreenFaults.h"
#include "core/DebugQel.h"
#include "engine/Modules.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/frame/Application.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Device.h"
#include "engine/platform/Files.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/RectNode.h"
#include "mechanics/quests/QuestsJournal.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/UIManager.h"
#include "ui/online/AdSimulator.h"
#include "ui/widgets/ProgressBar.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Bitmap;
using Engine::ObjectRef;

namespace {

using Sizes = std::vector<Engine::PixelSize>;
// Pictures are named by their width alone, so the widths within one list must differ, or a later
// size would write over the file of an earlier one.
const Sizes USUAL_SIZES{{800, 480}, {1024, 768}, {1280, 800}, {1920, 1080}, {2340, 1080}};
// 4:3, 3:2, 16:10, 5:3, 16:9, 18:9 and 19:9
const Sizes ALL_SHAPES{{960, 720}, {1080, 720}, {1152, 720}, {1200, 720}, {1280, 720}, {1440, 720}, {1520, 720}};
// The application starts with this size, and every entry of the two lists above fits into it.
constexpr int LARGEST_WIDTH = 2340, LARGEST_HEIGHT = 1080;
constexpr PanelType BELONGINGS[] = {PanelType::InventoryPanel,
                                    PanelType::ChestPanel,
                                    PanelType::DropperPanel,
                                    PanelType::DispenserPanel,
                                    PanelType::HopperPanel,
                                    PanelType::FurnacePanel,
                                    PanelType::SignPanel,
                                    PanelType::BrewingStandPanel,
                                    PanelType::EnchantmentTablePanel,
                                    PanelType::AnvilPanel,
                                    PanelType::BeaconPanel,
                                    PanelType::TradePanel,
                                    PanelType::WikiPanel,
                                    PanelType::ItemShopSurvivalPanel,
                                    PanelType::ItemShopEggWarsPanel,
                                    PanelType::WikiRecipePanel,
                                    PanelType::WikiDescriptionPanel};
// The virtual time of one frame. Frame counts follow from it: the 30 frames of SETTLED add up to
// 1, the 900 of AT_REST to 30.
constexpr float FRAME = 1.0f / 30;
constexpr int BRIEF = 12;                     // frames until a screen that goes by itself is there
constexpr int AT_REST = 900;                  // until a new world asks for no more memory
constexpr int SETTLED = 30;                   // frames in which a screen comes to rest
constexpr int WORLDS = 20, FIRST_WORLDS = 5;  // entered and left; after the first ones nothing more may stay
// With "--again 100" a screen is opened 130 times in a round, and the last 100 are measured.
constexpr int FIRST_OPENINGS = 30;            // of each screen, likewise
// Bytes that each opening or world may leave, and those by which the heap differs anyway: buffers of workers and
// connections.
constexpr int64_t KEPT_BY_OPENING = 64, KEPT_BY_WORLD = 100'000;
// The noise is granted once and the kept bytes for each time. 100 openings may leave 1,048,576 +
// 6,400 = 1,054,976 bytes, and the 15 measured worlds 67,108,864 + 1,500,000 = 68,608,864.
constexpr int64_t NOISE_OF_OPENINGS = 1 << 20, NOISE_OF_WORLDS = 64 << 20;
constexpr int LAMPSTONE = 37;  // a task that no sample ends

// What the command line asks for; the defaults are a full run with pictures. An Openings above 0
// makes RunScreens choose Repeat instead of Show.
struct Wishes {
  std::string Name;  // of one screen, or "Belongings"; empty: all
  Quarvo::Sizes Sizes = USUAL_SIZES;
  std::optional<KitloCore::SystemLanguage> Language;
  std::filesystem::path Folder = "build/screens";
  bool HasPictures = true, HasService = true;
  int Openings = 0;  // of each screen, to see what they leave behind
};

// Goes through the words once. Where an option comes twice the later one counts, but a second
// screen name is refused with the same usage text as an unknown option. Errors are thrown and end
// in RunScreens.
Wishes Read(std::span<const char* const> arguments) {
  Wishes wishes;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string word = arguments[i];
    // Moves the index of the loop itself, so that a value is not read as an option or a name. For
    // "--out x" the word is at 0, the value is taken at 1, and the loop goes on at 2.
    auto next = [&] {
      if (i + 1 == arguments.size()) throw std::invalid_argument(word + " needs a value.");
      return std::string(arguments[++i]);
    };
    if (word == "--language") {
      const std::string name = next();
      wishes.Language = KitloCore::FromName<KitloCore::SystemLanguage>(name);
      if (!wishes.Language) throw std::invalid_argument("There is no language " + name + ".");
    } else if (word == "--out") {
      wishes.Folder = next();
    } else if (word == "--shapes") {
      wishes.Sizes = ALL_SHAPES;
    } else if (word == "--size") {
      Engine::PixelSize size;
      // Both numbers must be read: "1920" yields one and is refused, and so is "1920x0". Later
      // divisions by the height depend on this.
      if (std::sscanf(next().c_str(), "%dx%d", &size.Width, &size.Height) != 2 || size.Width < 1 || size.Height < 1)
        throw std::invalid_argument("--size needs a width and a height, as in 1920x1080.");
      wishes.Sizes = {size};
    } else if (word == "--check") {
      wishes.HasPictures = false;
    } else if (word == "--again") {
      // At least 1, because Compare divides by this number and because 0 would choose Show. A word
      // that is no number makes stoi throw, which ends the run like any other wrong option.
      wishes.Openings = std::max(std::stoi(next()), 1);
      wishes.HasPictures = false;
    } else if (word == "--no-service") {
      wishes.HasService = false;
    } else if (word.starts_with("-") || !wishes.Name.empty()) {
      throw std::invalid_argument(
          "./bench screens [NAME] [--language NAME] [--shapes] [--size WxH] [--out FOLDER] [--check] [--again TIMES] "
          "[--no-service]");
    } else {
      wishes.Name = word;
    }
  }
  return wishes;
}

// Without pictures the application gets no output, and SetSize then changes the device's numbers
// instead of a window.
Engine::ApplicationOptions Options(const std::filesystem::path& data, bool hasPictures) {
  using Output = Engine::ApplicationOptions::Output;
  Engine::ApplicationOptions options;
  options.Picture = hasPictures ? Output::Offscreen : Output::None;
  options.Width = LARGEST_WIDTH;
  options.Height = LARGEST_HEIGHT;
  options.DataFolder = data.string();
  options.VirtualStep = FRAME;
  return options;
}

// Counts the objects of a tree that have a RectNode, the root included, by going down through all
// children.
int CountRects(const ObjectRef& tree) {
  int count = tree->Find<Engine::RectNode>() ? 1 : 0;
  for (int i = 0; i < tree->ChildCount(); ++i) count += CountRects(tree->ChildAt(i));
  return count;
}

// Objects and memory that screens have taken and not given back.
struct Taken {
  int Objects = 0;
  int64_t Bytes = 0;

  // Counts under the ordinary roots and the kept ones, so that an object moved from one group to
  // the other does not look like a loss or a gain.
  static Taken Now() {
    Taken now;
    for (const std::vector<ObjectRef>& roots : {Engine::Scenes::Roots(), Engine::Scenes::KeptRoots()})
      for (const ObjectRef& root : roots) now.Objects += CountRects(root);
    // Bytes in use in the heap, plus those in blocks that malloc has mapped on their own. Memory
    // that was freed but is still held by the heap is not in the sum.
    const struct mallinfo2 heap = mallinfo2();
    now.Bytes = int64_t(heap.uordblks + heap.hblkhd);
    return now;
  }
};

// Owns the running game for as long as it lives. The constructor leaves it at the menu, and both
// Show and Repeat begin there and return the exit code.
class Gallery {
 public:
  explicit Gallery(Wishes wishes)
      : _wishes(std::move(wishes)),
        _app(Options(_data.Path(), _wishes.HasPictures)),
        _modules(_app),
        _game(_app, {.Services = SampleServices(),
                     .Device = KitloCore::DevicePerformance::High,
                     .RenderDistance = 5,
                     .Server = _service ? _service->Address() : ""}) {
    if (_service) {  // with a service all screens can be opened
      _app.Ports().Ads = std::make_shared<AdSimulator>();
      _game.Locator().Online.StorePage = _service->Address();
    }
    Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
    // Added before the game starts, so that errors during the start are faults too; they are put
    // down to "The game", as no sample is being looked at yet.
    Engine::Log::OnAny.Add(Errors());
    PrefsManager::I().ComicsWatched.Set(true);  // the menu opens at once
    _game.Start();
    RunUntil([this] { return _game.Locator().MenuInjected(); }, "the menu");
    // Comes after the wait for the menu, when the game's services have been set up.
    if (_wishes.Language) _game.Locator().LocalizationController()->ChangeLanguage(*_wishes.Language);
  }
  // The handler must go before the members do: _faults and _now are destroyed earlier than _game,
  // and a line logged while the game shuts down would otherwise reach them.
  ~Gallery() { Engine::Log::OnAny.Remove(Errors()); }

  // Gives 0 when nothing was blamed and 1 otherwise. Within a place the samples run in the order
  // of their list, which matters because some leave things in the world that later ones show.
  int Show() {
    const std::vector<Sample> samples = AllSamples();
    std::set<PanelType> sampled;
    for (const Sample& sample : samples) sampled.insert(sample.Screen);
    // Looks at all registered screens, whatever name was wished for, so a new screen without a
    // sample makes every run end with 1.
    for (PanelType type : KitloCore::ValuesOf<PanelType>())
      if (UIManager::Instance().Has(type) && !sampled.contains(type)) Blame(ToString(type), "has no sample");

    if (IsWished("Kit")) ShowKit();
    auto show = [&](Sample::Place where) {
      for (const Sample& sample : samples)
        if (sample.Where == where && IsWished(ToString(sample.Screen))) Show(sample);
    };
    show(Sample::Place::Menu);
    // A world is built only when a wished sample needs it: one that is shown in the world, or in
    // the menu after it.
    if (std::ranges::any_of(samples, [this](const Sample& sample) {
          return sample.Where != Sample::Place::Menu && IsWished(ToString(sample.Screen));
        })) {
      EnterWorld();
      show(Sample::Place::World);
      LeaveWorld();
      show(Sample::Place::MenuAgain);
    }
    WriteSheets();
    // Look counts in _shown. Zero means that the wished name fits neither the kit nor a sample,
    // and this must not pass for a run without faults.
    if (_shown == 0) throw std::invalid_argument("There is no sample of " + _wishes.Name + ".");
    std::printf("%d samples, %zu faults\n", _shown, _faults.size());
    return _faults.empty() ? 0 : 1;
  }

  // Opens each screen many times, then enters and leaves many worlds.
  int Repeat() {
    const std::vector<Sample> samples = AllSamples();
    const auto open = [&](Sample::Place where) {
      for (const Sample& sample : samples)
        if (sample.Where == where && IsWished(ToString(sample.Screen))) OpenAgain(sample);
    };
    open(Sample::Place::Menu);
    Taken before;
    for (int world = 0; world < WORLDS; ++world) {
      // Worlds 0 to 4 fill caches and are not measured. The state is taken before world 5 is
      // entered, so that 15 full visits lie between the two counts.
      if (world == FIRST_WORLDS) before = Now();
      EnterWorld();
      if (world == 0) {
        // The world has to stop growing first, or its own memory would be put down to the first
        // screens that are opened in it.
        Run(AT_REST);
        open(Sample::Place::World);
      }
      LeaveWorld();
      if (world == 0) open(Sample::Place::MenuAgain);
    }
    constexpr int COUNT = WORLDS - FIRST_WORLDS;
    if (const char* fault = Compare("Worlds", before, COUNT, NOISE_OF_WORLDS + KEPT_BY_WORLD * COUNT))
      Blame("Worlds", fault);
    std::printf("%d samples, %zu faults\n", _shown, _faults.size());
    return _faults.empty() ? 0 : 1;
  }

 private:
  using Level = Engine::Log::Level;
  // Builds the same binding for Add in the constructor and Remove in the destructor.
  Engine::Delegate<Level, std::string_view> Errors() {
    return Engine::Delegate<Level, std::string_view>::Bind<&Gallery::OnLine>(this);
  }
  // Turns each line above a warning into a fault of the sample in _now. Outside Look, and so
  // during all of Repeat, _now is empty and the fault goes to "The game".
  void OnLine(Level level, std::string_view text) {
    if (level != Level::Info && level != Level::Warning) Blame(_now.empty() ? "The game" : _now, std::string(text));
  }
  // The name must match exactly. "Belongings" stands for the whole group of screens listed at the
  // top, and an empty name for everything.
  bool IsWished(const std::string& name) const {
    const auto isThat = [&](PanelType type) { return ToString(type) == name; };
    return _wishes.Name.empty() || _wishes.Name == name ||
           (_wishes.Name == "Belongings" && std::ranges::any_of(BELONGINGS, isThat));
  }
  // The set keeps a text once, so an error that is logged in each frame is printed and counted a
  // single time. Look adds the size to its texts, so one fault at five sizes counts as five.
  void Blame(const std::string& screen, const std::string& what) {
    if (_faults.insert(screen + ": " + what).second) std::printf("%s: %s\n", screen.c_str(), what.c_str());
  }
  void Run(int frames) {
    for (int i = 0; i < frames; ++i) _app.RunFrame();
  }
  // Tests before each frame, so a condition that already holds costs no frame. Gives up after
  // 10,000 frames with an exception, which ends the whole run instead of hanging.
  void RunUntil(const std::function<bool()>& test, const char* what) {
    for (int i = 0; i < 10'000; ++i) {
      if (test()) return;
      Run(1);
    }
    throw std::runtime_error(std::string("It does not come, however long one waits: ") + what);
  }

  // Sets the size of the window. Without pictures nothing is drawn, and the size is no more than a number.
  void SetSize(Engine::PixelSize size) {
    if (_app.Window()) return _app.Window()->SetSize(size);
    Engine::DeviceInfo info = Engine::Device::Info();
    info.Screen = size;
    info.SafeArea = {0, 0, float(size.Width), float(size.Height)};
    // The new size is in place before the event is raised, so that listeners who ask the device
    // read it and not the old one.
    Engine::Device::Replace(std::move(info));
    Engine::Screen::Resized.Raise(size);
  }

  // Enters the world "Gallery" and returns when a screen can be shown in it. It is made with a
  // fixed seed if no saved one is found; later visits use the saved one.
  void EnterWorld() {
    ServiceLocator& locator = _game.Locator();
    locator.GameSettings()->SetCreativeInventoryInSurvival(true);      // else there is no catalogue to show
    locator.GameSettings()->SetDifficulty(LevelDifficulty::Peaceful);  // a player who is hurt is led out of his screen
    std::shared_ptr<GameData> world = WorldEntry::FindSaved(locator, "Gallery");
    if (!world)
      world = WorldEntry::MakeNew(locator, {.Name = "Gallery",
                                            .FallbackName = {},
                                            .GameType = GameType::Survival,
                                            .WorldType = WorldType::Flat,
                                            .Seed = 1});
    WorldEntry::Enter(locator, std::move(world));
    RunUntil([&] { return locator.GameInjected() && locator.World()->IsWorldBuilded(); }, "the world");
    // A built world is not enough: while the loading screen is open it would lie over the first
    // sample.
    RunUntil([] { return !UIManager::Instance().LoadingScreenPanel.IsOpen(); }, "the end of the loading screen");
    QuestsJournal& journal = *Player(locator)->QuestsJournal();  // no task ends while a screen is shown
    // Completes the first active task again and again, until none is left or its number is 37 or
    // more. With task 36 in front the loop goes on, with 37 it stops.
    while (!journal.ActiveQuests().empty() && journal.ActiveQuests().front()->Id < LAMPSTONE) {
      journal.ActiveQuests().front()->SetComplete();
      journal.CompleteQuest();
    }
  }

  void LeaveWorld() {
    _game.Locator().LeaveWorldRequest();
    // Waits for an open panel as well as for the menu's services, since samples are shown right
    // after this.
    RunUntil([this] { return _game.Locator().MenuInjected() && UIManager::Instance().ActivePanel(); },
             "the menu again");
  }

  static std::string NameOf(const Sample& sample) { return ToString(sample.Screen) + " (" + sample.Name + ")"; }

  // Opens a screen many times, and all that again when something was left: some memory is taken only once, as by a
  // worker that helps for the first time. What a screen leaves behind comes again.
  void OpenAgain(const Sample& sample) {
    constexpr int ROUNDS = 8;  // as many as there may be workers
    ++_shown;
    // Not null, so that the first round takes place. A round without a fault sets it to null and
    // ends the loop; only a fault in all eight rounds is blamed.
    const char* fault = "";
    for (int round = 0; round < ROUNDS && fault; ++round) fault = OpenOften(sample);
    if (fault) Blame(NameOf(sample), fault);
  }

  const char* OpenOften(const Sample& sample) {
    UIManager& screens = UIManager::Instance();
    Taken before;
    for (int time = 0; time < FIRST_OPENINGS + _wishes.Openings; ++time) {
      // Taken before opening number 30, counted from 0, so exactly the wished number of openings
      // lies between the two counts.
      if (time == FIRST_OPENINGS) before = Now();
      sample.Show(screens, _game.Locator());
      Run(1);
      GoBackFrom(sample);
    }
    // Must be gone before the count in Compare, or the objects of a notice that is still open
    // would look like something left behind.
    const Panel* notice = screens.GetPanel(sample.Screen);  // a notice goes by itself
    while (notice && notice->Layer() == PanelLayer::Notices && notice->IsOpen()) Run(SETTLED);
    return Compare(NameOf(sample), before, _wishes.Openings, NOISE_OF_OPENINGS + KEPT_BY_OPENING * _wishes.Openings);
  }

  Taken Now() {
    if (_service) _service->TakeCalls();  // the service remembers all calls
    return Taken::Now();
  }

  // What is wrong with the objects and bytes that were left since `before`; null: nothing.
  const char* Compare(const std::string& what, const Taken& before, int times, int64_t mostBytes) {
    // Lets objects that are on their way out go before they are counted.
    Run(SETTLED);
    const Taken now = Now();
    const int objects = now.Objects - before.Objects;
    const int64_t bytes = now.Bytes - before.Bytes;
    std::printf("%-48s %6d objects, %8lld bytes each time\n", what.c_str(), objects,
                static_cast<long long>(bytes / times));
    std::fflush(stdout);
    // One object in ten times is let through, rounded down: 1 for 15 worlds, 10 for 100 openings,
    // none for fewer than 10. Objects are tested first, so when both are too many the bytes are
    // seen only in the printed line.
    if (objects > times / 10) return "leaves objects behind";
    return bytes > mostBytes ? "leaves memory behind" : nullptr;
  }

  void Show(const Sample& sample) {
    UIManager& screens = UIManager::Instance();
    _game.Locator().AdvertisingController()->SetForceDisableInterstitial(true);  // it would cover the sample
    sample.Show(screens, _game.Locator());
    // Look calls this once for each size, after the frames in which the new size settles. By then
    // a passing screen may have closed, so it is opened again here. An empty result tells Look
    // that the screen is not open.
    Look(ToString(sample.Screen), sample.Name, [&] {
      if (sample.GoesByItself) {
        sample.Show(screens, _game.Locator());
        Run(BRIEF);
      }
      const Panel* panel = screens.GetPanel(sample.Screen);
      if (panel && !panel->IsOpen()) {  // a notice has gone by itself
        sample.Show(screens, _game.Locator());
        Run(SETTLED / 2);
      }
      return panel && panel->IsOpen() ? Engine::FindByPath(ToString(sample.Screen)) : ObjectRef();
    });
    GoBackFrom(sample);
    // A sample may have switched the kind of game; the next one has to start from survival again.
    if (sample.Where == Sample::Place::World) _game.Locator().GameData()->WorldData.GameType = GameType::Survival;
  }

  void GoBackFrom(const Sample& sample) {
    UIManager& screens = UIManager::Instance();
    // Goes back while the sample's own screen is in front, at most 20 times, so a screen that
    // stays open cannot hold up the run. The two main screens of a world are left as they are.
    for (int i = 0; i < 20 && screens.ActivePanel() && screens.ActivePanel()->Type() == sample.Screen; ++i) {
      const PanelType type = screens.ActivePanel()->Type();
      if (type == PanelType::GameModePanel || type == PanelType::PlayerHUDPanel) break;
      screens.RaiseBackClicked();
      Run(1);
    }
    if (sample.Where == Sample::Place::World) screens.ReturnToMainPanel();  // also from what it has opened before
  }

  // Shows all styles of controls in all states. Children of "Pointed" and "Pressed" are shown so, and cells by their
  // names.
  void ShowKit() {
    for (const char* page : {"UI/Kit", "UI/KitControls", "UI/KitItems"}) {
      const Engine::TemplatePtr source = Engine::Resources::Load<Engine::Template>(page);
      if (!source) throw std::runtime_error(std::string("There is no ") + page);
      const ObjectRef kit = Engine::Instantiate(*source, {}, {.Name = "Kit"});
      for (const auto& button : kit->FindAll<Engine::Button>(false)) {
        // Climbs from the button itself up to the root, so a button takes the state of any group
        // around it, however deep it lies.
        for (ObjectRef above(&button->Object()); above; above = above->Parent()) {
          if (above->Name == "Pointed") button->SetPointed(true);
          if (above->Name == "Pressed") button->SetPressed(true);
        }
        const std::string& name = button->Object().Name;
        const ObjectRef cell(&button->Object());
        for (const char* part : {"Hold", "Durability"})
          if (const ObjectRef bar = cell->Child(part)) {
            // "Hold" is shown in the cell "Held" and "Durability" in the cell "Worn", both filled
            // to 0.6 of 1. In all other cells the bars are emptied and hidden.
            const bool isShown = name == (part[0] == 'H' ? "Held" : "Worn");
            bar->SetActive(isShown);
            bar->Find<ProgressBar>()->SetProgress(isShown ? 0.6f : 0, 1);
          }
        if (name == "Chosen") cell->Child("Selected")->SetActive(true);
      }
      // Skips the three characters "UI/", because the name becomes part of a file name:
      // "UI/KitItems" gives "KitItems".
      Look("Kit", page + 3, [&] { return kit; });
      Engine::DestroyNow(kit);
    }
  }

  // Checks one sample at all sizes. The object is looked up anew for each size, as `find` may have
  // to open the screen again. After a size at which it is not open, the remaining sizes are left
  // out.
  void Look(const std::string& screen, const std::string& name, const std::function<ObjectRef()>& find) {
    _now = screen + " (" + name + ")";
    ++_shown;
    for (Engine::PixelSize size : _wishes.Sizes) {
      SetSize(size);
      Run(SETTLED);
      const std::string wide = " at " + std::to_string(size.Width) + " x " + std::to_string(size.Height);
      const ObjectRef object = find();
      if (!object) {
        Blame(_now, "is not open" + wide);
        break;
      }
      for (const std::string& fault : FaultsOf(object)) Blame(_now, fault + wide);
      if (const ObjectRef lessons = Engine::FindByPath("Tutorial"))  // they lie over the HUD
        for (const std::string& fault : TextFaultsOf(lessons)) Blame(_now, fault + wide);
      if (!_wishes.HasPictures) continue;
      Bitmap picture = Engine::Screen::Capture();
      // The page "KitControls" at 1024 x 768 becomes "Kit-KitControls-1024.png"; spaces in the
      // names of samples turn into underscores.
      std::string file = screen + "-" + name + "-" + std::to_string(size.Width) + ".png";
      std::ranges::replace(file, ' ', '_');
      Engine::Files::CreateFolder(_wishes.Folder);
      Engine::Files::Write(_wishes.Folder / file, picture.EncodePng());
      // The bitmap is moved, so this has to come after the file has been written.
      _sheets[screen].push_back(std::move(picture));
    }
    _now.clear();
  }

  // Writes contact sheets with a row for each sample.
  void WriteSheets() const {
    constexpr int HEIGHT = 360, GAP = 8;
    for (const auto& [screen, pictures] : _sheets) {
      const int columns = int(_wishes.Sizes.size());
      // The division rounds up: 11 pictures in 5 columns give (11 + 4) / 5 = 3 rows.
      int width = GAP, rows = (int(pictures.size()) + columns - 1) / columns;
      // Each column is as wide as its size is when scaled to a height of 360. The usual sizes give
      // 600, 480, 576, 640 and 780, which makes 3124 with the gaps.
      for (Engine::PixelSize size : _wishes.Sizes) width += size.Width * HEIGHT / size.Height + GAP;
      Bitmap sheet(width, rows * (HEIGHT + GAP) + GAP, {30, 30, 34, 255});
      int x = GAP, place = 0;
      for (const Bitmap& picture : pictures) {
        if (place % columns == 0) x = GAP;
        const int row = place++ / columns, wide = picture.Width() * HEIGHT / picture.Height();
        // The first row gets the largest y. Two rows make a sheet 744 high, with row 0 at 376 and
        // row 1 at 8.
        sheet.Paste(picture.Resize(wide, HEIGHT), x, sheet.Height() - (row + 1) * (HEIGHT + GAP));
        x += wide + GAP;
      }
      Engine::Files::Write(_wishes.Folder / (screen + ".png"), sheet.EncodePng());
    }
  }

  // The order of the members matters: the application needs the folder and the wishes, and the
  // game needs the service, the application and its modules. They are destroyed the other way
  // round, so the game goes before all that it uses.
  const Wishes _wishes;
  const TemporaryFolder _data;
  const std::unique_ptr<Tools::OnlineService> _service =
      _wishes.HasService ? std::make_unique<Tools::OnlineService>() : nullptr;
  Engine::Application _app;
  Engine::Modules _modules;
  Game _game;
  std::string _now;  // the sample that is being looked at
  std::set<std::string> _faults;
  // By screen, at full size, until WriteSheets; empty when no pictures are wanted.
  std::map<std::string, std::vector<Bitmap>> _sheets;
  int _shown = 0;
};

}  // namespace

int RunScreens(std::span<const char* const> arguments) try {
  Engine::Log::SetPrinting(false);
  // Set before the Gallery starts the game, so that screens find it on when they are built.
  Developer::IsOn = true;  // screens show the developers' page, and the longer row of tabs
  const Wishes wishes = Read(arguments);
  Gallery gallery(wishes);
  return wishes.Openings > 0 ? gallery.Repeat() : gallery.Show();
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 2;
}

}  // namespace Qel::Quarvo
