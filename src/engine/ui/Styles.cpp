/*
 * Turns a template's tree into one of plain elements, and gives styles to controls already on
 * screen. Resolver walks the tree from the top: it fills in parameters and values, drops what its
 * conditions rule out, resolves the children, adds the styles and replaces an element by its part,
 * whose content takes the same way again. Both uses read one StyleSheet, which is built anew when
 * its template changes.
 */
#include "engine/ui/Styles.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <span>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/base/Words.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace Qel::Engine {
namespace {

using Attributes = std::vector<std::pair<std::string, std::string>>;

constexpr const char* STYLES = "UI/Styles";
constexpr const char* PARTS = "UI/Parts/";
constexpr int DEEPEST = 32;  // parts inside parts

const std::string* Find(const Attributes& attributes, std::string_view name) {
  auto found = std::ranges::find(attributes, name, &std::pair<std::string, std::string>::first);
  return found == attributes.end() ? nullptr : &found->second;
}

// What is there already wins, so callers add the most particular source first. "style" is left out
// because looks keep that attribute from their own element.
void AddMissing(Attributes& to, const Attributes& from) {
  for (const auto& [name, value] : from)
    if (name != "style" && !Find(to, name)) to.emplace_back(name, value);
}

// What Styles.xml says, as long as it stays loaded.
struct StyleSheet {
  TemplatePtr Source;
  std::map<std::string, std::string, std::less<>> Values;
  std::map<std::pair<std::string, std::string>, Attributes> Looks;  // by element and style

  explicit StyleSheet(TemplatePtr source) : Source(std::move(source)) {
    if (!Source) return;
    for (const TemplateNode& node : Source->Root().Children) {
      if (node.Element == "Value") {
        // The first of two values with the same name stays. Styles are filled while the sheet is
        // read, so a value must stand above the styles that use it.
        Values.emplace(node.Get("name"), node.Get("value"));
        continue;
      }
      Attributes& look = Looks[{node.Element, std::string(node.Get("style"))}];
      if (!look.empty())
        throw std::runtime_error("There are two styles " + node.Element + " " + std::string(node.Get("style")));
      look = node.Attributes;
      for (auto& attribute : look) attribute.second = Filled(attribute.second);
    }
  }

  // Replaces whole words only: with Ink as "#35241F", "$Ink $5" becomes "#35241F $5", since a name
  // must begin with a letter. Text with a "$" is put together again with single spaces.
  std::string Filled(const std::string& text) const {
    if (text.find('$') == text.npos) return text;
    std::string filled;
    for (std::string_view word : Words(text)) {
      if (!filled.empty()) filled += ' ';
      if (word.size() < 2 || word[0] != '$' || !std::isalpha(static_cast<unsigned char>(word[1]))) {
        filled += word;
        continue;
      }
      auto value = Values.find(word.substr(1));
      if (value == Values.end()) throw std::runtime_error("There is no value " + std::string(word));
      filled += value->second;
    }
    return filled;
  }

  const Attributes* Look(std::string_view element, std::string_view style) const {
    auto found = Looks.find({std::string(element), std::string(style)});
    return found == Looks.end() ? nullptr : &found->second;
  }
};

StyleSheet& Sheet() {
  static StyleSheet& sheet = *new StyleSheet(nullptr);
  TemplatePtr now = Resources::Find<Template>(STYLES);
  // Assigned in place, so the references handed out stay valid. If the new sheet throws while it
  // is built, the old one remains and the next call tries again.
  if (now != sheet.Source) sheet = StyleSheet(std::move(now));
  return sheet;
}

// `{title}` becomes what the part was given; other things between braces stay.
std::string Given(std::string text, const Attributes& parameters) {
  for (const auto& [name, value] : parameters) {
    const std::string mark = "{" + name + "}";
    // Goes on behind the inserted text. A title that itself contains "{title}" would otherwise be
    // replaced without end.
    for (size_t at = 0; (at = text.find(mark, at)) != text.npos; at += value.size())
      text.replace(at, mark.size(), value);
  }
  return text;
}

class Resolver {
 public:
  struct Place {            // where an element stands
    std::string_view Part;  // the part in whose file it stands
    const Attributes* Parameters = nullptr;
    std::span<const TemplateNode> Inside;  // what <Children/> stands for
    bool* HasChildren = nullptr;
    int Depth = 0;
  };

  void Add(const TemplateNode& source, const Place& place, std::vector<TemplateNode>& to) {
    if (source.Element == "Children" && place.HasChildren) {
      *place.HasChildren = true;
      // These were resolved where the part is used, with the parameters that hold there, so they
      // are copied as they are. Each <Children/> gets its own copy.
      to.insert(to.end(), place.Inside.begin(), place.Inside.end());
      return;
    }
    TemplateNode node{source.Element, source.Attributes, {}};
    for (auto& [name, value] : node.Attributes) {
      // Parameters go in before values, so a part can build a value's name: "${tone}" with tone
      // "Ink" becomes "$Ink", and then the colour.
      if (place.Parameters) value = Given(value, *place.Parameters);
      value = _sheet.Filled(value);
    }
    for (const char* word : {"if", "unless"})
      if (const std::string* condition = node.Find(word)) {
        const bool isTrue = !condition->empty() && *condition != "false";
        // Leaves out the element with everything below it, before its children are resolved, so
        // parts missing in there raise no error. With title "", if="{title}" drops it and
        // unless="{title}" keeps it. An element with both must pass both.
        if (isTrue != (word[0] == 'i')) return;
        std::erase_if(node.Attributes, [&](const auto& attribute) { return attribute.first == word; });
      }
    for (const TemplateNode& child : source.Children) Add(child, place, node.Children);
    // Within its own part the name means the engine's element. Looking for a part again would
    // never end, and its styles have already been added where the part was used.
    const bool isOwn = node.Element == place.Part;
    if (node.Element == "Component" || isOwn) {
      to.push_back(std::move(node));
      return;
    }
    TemplatePtr part;
    if (node.Element == "Include") {
      part = Resources::Load<Template>(node.Get("template"));
      if (!part) throw std::runtime_error("there is no template " + std::string(node.Get("template")));
      std::erase_if(node.Attributes, [](const auto& attribute) { return attribute.first == "template"; });
    } else {
      // Having no such part is normal here: the element is then the engine's own. Only <Include>
      // insists on its template.
      part = Resources::Find<Template>(PARTS + node.Element);
    }
    // Comes before AddPart, so that attributes from a style can also serve as the part's
    // parameters.
    Dress(node, part && part->Root().Find("style"));
    if (!part)
      to.push_back(std::move(node));
    else if (part->IsCode())
      throw std::runtime_error("<Include> takes no template that is made by code: " + part->Name());
    else
      AddPart(node, part->Root(), part->Name(), place.Depth + 1, to);
  }

  // A part that declares "style" hands it on to what it is made of.
  void Dress(TemplateNode& node, bool handsStyleOn) {
    const std::string style(node.Get("style"));
    if (!style.empty() && !handsStyleOn) {
      const Attributes* look = _sheet.Look(node.Element, style);
      if (!look) throw std::runtime_error("there is no style " + style + " of <" + node.Element + ">");
      std::erase_if(node.Attributes, [](const auto& attribute) { return attribute.first == "style"; });
      // The named style goes in before the general look, and both after the element's own
      // attributes. If <Label> has size 48 and its Title style 72, a Title without a size gets 72.
      AddMissing(node.Attributes, *look);
    }
    if (const Attributes* always = _sheet.Look(node.Element, "")) AddMissing(node.Attributes, *always);
  }

  void AddPart(const TemplateNode& use, const TemplateNode& part, std::string_view name, int depth,
               std::vector<TemplateNode>& to) {
    // Catches parts that hold each other in a ring, which the check for a part's own name does not
    // see.
    if (depth > DEEPEST) throw std::runtime_error("the part " + use.Element + " holds itself");
    const bool isPart = part.Element == "Part";  // else a template of its own, included as it is
    Attributes parameters;
    TemplateNode rest{use.Element, {}, {}};
    if (isPart)
      for (const auto& [declared, otherwise] : part.Attributes) {
        const std::string* given = use.Find(declared);
        parameters.emplace_back(declared, given ? *given : otherwise);
      }
    for (const auto& attribute : use.Attributes)
      if (!Find(parameters, attribute.first)) rest.Attributes.push_back(attribute);
    // Without a name of its own, the result is called after the part's element, or after the
    // included template.
    if (!rest.Find("name")) rest.Attributes.emplace_back("name", isPart ? use.Element : std::string(name));
    bool hasChildren = false;
    const Place inside{.Part = isPart ? std::string_view(use.Element) : std::string_view(),
                       .Parameters = &parameters,
                       .Inside = use.Children,
                       .HasChildren = &hasChildren,
                       .Depth = depth};
    std::vector<TemplateNode> made;
    if (isPart)
      for (const TemplateNode& child : part.Children) Add(child, inside, made);
    else
      Add(part, inside, made);
    // Counted after the conditions, so a part may list several first elements as long as exactly
    // one is left.
    if (made.size() != 1) throw std::runtime_error("the part " + use.Element + " must have one first element");
    TemplateNode& top = made.front();
    for (const auto& [attribute, value] : rest.Attributes) {
      // What the use says replaces what the part's first element says, the name included.
      std::erase_if(top.Attributes, [&](const auto& old) { return old.first == attribute; });
      top.Attributes.emplace_back(attribute, value);
    }
    if (!hasChildren) top.Children.insert(top.Children.end(), use.Children.begin(), use.Children.end());
    to.push_back(std::move(top));
  }

 private:
  const StyleSheet& _sheet = Sheet();
};

template <class... C>
void Apply(const Attributes& look, std::string_view element, std::string_view style, C*... components) {
  if (look.empty()) return Log::Error("There is no style " + std::string(style) + " of <" + std::string(element) + ">");
  // Offers each attribute to the components in turn until one accepts it; null ones are passed
  // over. For a button its image comes first, and so gets the names that both know.
  for (const auto& [name, value] : look) ((components && components->SetField(name, value)) || ...);
}

}  // namespace

TemplateNode Ui::Resolve(const Template& source) {
  const TemplateNode& root = source.Root();
  std::vector<TemplateNode> made;
  // A part on its own is treated as a use without attributes or children, so its parameters take
  // their defaults.
  if (root.Element == "Part")
    Resolver().AddPart({source.Name(), {}, {}}, root, source.Name(), 0, made);
  else
    Resolver().Add(root, {}, made);
  if (made.size() != 1) throw std::runtime_error("nothing is left of <" + root.Element + ">");
  return std::move(made.front());
}

Attributes Ui::StyleOf(std::string_view element, std::string_view style) {
  const StyleSheet& sheet = Sheet();
  const Attributes *own = sheet.Look(element, style), *always = sheet.Look(element, "");
  // A named style holds at least its "style" attribute, so an empty result tells Apply that there
  // is none.
  if (!own) return {};
  Attributes look = *own;
  if (always) AddMissing(look, *always);
  return look;
}

void Ui::SetStyle(Label& label, std::string_view style) { Apply(StyleOf("Label", style), "Label", style, &label); }

void Ui::SetStyle(Button& button, std::string_view style) {
  Apply(StyleOf("Button", style), "Button", style, button.Object().Find<Image>().Get(), &button);
}

}  // namespace Qel::Engine
