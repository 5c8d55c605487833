// The tables of recipes. Each is read once, in the order below, when the program starts.
#pragma once

namespace Qel::Quarvo {

void AddCraftingRecipes();
void AddEquipmentRecipes();
void AddFurnaceRecipes();
void AddBrewingRecipes();
void AddCampfireRecipes();

}  // namespace Qel::Quarvo
