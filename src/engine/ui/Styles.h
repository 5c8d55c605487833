// How screens look, said once: UI/Styles.xml gives attributes to the elements of all templates, and the files in
// UI/Parts are elements made of others. Resolved when a template is first used. Main thread.
//
//   <Styles>
//     <Value name="Ink" value="#35241F"/>          $Ink in any attribute of styles and parts
//     <Label color="$Ink" fontSize="48"/>          what every <Label> has, unless it says otherwise
//     <Label style="Title" fontSize="72"/>         and on top of it <Label style="Title">
//   </Styles>
//
//   <Part title="" back="true">                    UI/Parts/Window.xml, for <Window title="@GameMenu">...</Window>
//     <VerticalLayout>
//       <Label if="{title}" text="{title}"/>       made unless that attribute is empty or "false"; also unless="..."
//       <Node><Children/></Node>                   what stands inside <Window>
//     </VerticalLayout>
//   </Part>
//
// Attributes that a part does not declare go to its first element, so that every part takes a name, a place and a size.
// Inside Parts/Slider.xml, <Slider> is the engine's own element.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/scene/Template.h"

namespace Qel::Engine {

class Button;
class Label;

namespace Ui {

// The tree without styles, parts and values; std::runtime_error names what does not exist. A part can be made by
// itself, as if it were used without attributes.
TemplateNode Resolve(const Template& source);

// Gives a label or button a style while its screen is shown. An unknown style leaves a line in the log.
void SetStyle(Label& label, std::string_view style);
void SetStyle(Button& button, std::string_view style);

// All attributes of that style, and those that its element always has; null when there is no such style.
std::vector<std::pair<std::string, std::string>> StyleOf(std::string_view element, std::string_view style);

}  // namespace Ui
}  // namespace Qel::Engine
