/*
 * Checks how templates are resolved against a style sheet and a handful of parts, all given as XML
 * strings instead of asset files. The fixture's constructor registers them under their resource
 * paths, so they must be in place before a test resolves or instantiates anything. One test turns
 * resolved templates back into text and compares them with a table; the other changes styles on
 * widgets that already exist.
 */
#include "engine/ui/Styles.h"

#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class StylesTest : public Testing::Offscreen {
 protected:
  StylesTest() {
    Provide("UI/Styles", R"(
      <Styles>
        <Value name="Ink" value="#102030"/>
        <Label color="$Ink" fontSize="48"/>
        <Label style="Title" fontSize="72"/>
        <Box style="Wide" width="9"/>
        <Button style="Main" textColor="#FF0000"/>
      </Styles>)");
    // The two branches exclude each other: an empty title drops the Label and keeps Body, where
    // the children of the user go, and a title does the reverse. {0} is no attribute of the part,
    // so it must come through unchanged.
    Provide("UI/Parts/Box", R"(
      <Part title="" width="1">
        <Node size="{width} 2">
          <Label if="{title}" text="{title} {0}"/>
          <Node name="Body" unless="{title}"><Children/></Node>
        </Node>
      </Part>)");
    Provide("UI/Parts/Frame", R"(<Part style=""><Box style="{style}" title="" name="Inner"/></Part>)");
    // Loop and Pool hold each other, so expanding either would never end by itself.
    Provide("UI/Parts/Loop", R"(<Part><Pool/></Part>)");
    Provide("UI/Parts/Pool", R"(<Part><Loop/></Part>)");
    Provide("UI/Parts/Button", R"(<Part><Button/></Part>)");
    Provide("UI/Plain", R"(<Node name="Plain" size="3 3"><Label text="a"/></Node>)");
  }
  static void Provide(const char* path, const char* xml) { Resources::Provide(path, Template::FromXml(path, xml)); }
  // Attributes are written in their stored order and children depth first, so the expected strings
  // also fix the order in which attributes are added.
  static std::string Write(const TemplateNode& node) {
    std::string text = "<" + node.Element;
    for (const auto& [name, value] : node.Attributes) text += " " + name + "=" + value;
    text += ">";
    for (const TemplateNode& child : node.Children) text += Write(child);
    return text + "</>";
  }
  // Returns the message of a failure in place of the result, so that good and bad templates share
  // one table.
  static std::string Resolved(const char* xml) {
    try {
      return Write(Ui::Resolve(*Template::FromXml("", xml)));
    } catch (const std::runtime_error& error) {
      return error.what();
    }
  }
};

TEST_F(StylesTest, TemplatesAreResolved) {
  struct Case {
    const char *Source, *Result;
  };
  // An element's own attributes win over its named style, and that wins over the style without a
  // name: Title with color="red" gives red and 72, not #102030 and 48. The root of a part takes
  // the name of the part unless the user gives one, and attributes the part does not declare, such
  // as anchor, land on that root.
  const Case CASES[] = {
      {R"(<Label text="a"/>)", "<Label text=a color=#102030 fontSize=48></>"},
      {R"(<Label style="Title" color="red"/>)", "<Label color=red fontSize=72></>"},
      {R"(<Label style="None"/>)", "there is no style None of <Label>"},
      {R"(<Node size="$None 1"/>)", "There is no value $None"},
      {R"(<Node text="5 $"/>)", "<Node text=5 $></>"},
      {R"(<Box style="Wide" name="B" anchor="top"/>)", "<Node size=9 2 name=B anchor=top><Node name=Body></></>"},
      {R"(<Box><Node name="A"/></Box>)", "<Node size=1 2 name=Box><Node name=Body><Node name=A></></></>"},
      {R"(<Box title="T"/>)", "<Node size=1 2 name=Box><Label text=T {0} color=#102030 fontSize=48></></>"},
      {R"(<Frame style="Wide"/>)", "<Node size=9 2 name=Frame><Node name=Body></></>"},
      {R"(<Include template="UI/Plain" size="5 5"><Node/></Include>)",
       "<Node size=5 5 name=Plain><Label text=a color=#102030 fontSize=48></><Node></></>"},
      {R"(<Loop/>)", "the part Loop holds itself"},
  };
  for (const Case& c : CASES) EXPECT_EQ(Resolved(c.Source), c.Result) << c.Source;
}

TEST_F(StylesTest, AStyleCanChangeWhileTheScreenIsShown) {
  const ObjectRef screen = Instantiate(*Template::FromXml("S", R"(
      <Screen><Label name="L" text="a"/><Button name="B"><Label name="Text"/></Button></Screen>)"));
  Ref<Label> label, text;
  Ref<Button> button;
  Bind(screen, "L", label);
  Bind(screen, "B", button);
  Bind(screen, "B/Text", text);
  Ui::SetStyle(*label, "Title");
  EXPECT_EQ(label->FontSize(), 72);
  // The style sets textColor on the button, but what changes is the tint of the child label called
  // Text.
  Ui::SetStyle(*button, "Main");
  EXPECT_EQ(text->Tint(), Color(1, 0, 0));
  // On a live widget an unknown style is logged, whereas Resolve throws the same message. The
  // expectation has to exist before the call that logs.
  Testing::ExpectedLog log("There is no style None of <Label>");
  Ui::SetStyle(*label, "None");
}

}  // namespace
}  // namespace Qel::Engine
