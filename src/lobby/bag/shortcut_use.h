// What the hero can do with an item at hand. It depends on what he stands at (neutral_module.h).
#pragma once

struct PropData;

const char* ShortcutUse(const PropData& item);  // what a player reads on its button; null: nothing
void UseShortcut(PropData item);
