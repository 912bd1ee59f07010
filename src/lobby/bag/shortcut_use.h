// Uses items of the shortcut bar. What the hero can do with an item depends on what is next to him (neutral_module.h).
#pragma once

struct PropData;

const char* GetUseText(const PropData& item);  // the text on the item's button. Null: the item has no use here
void UseShortcut(PropData item);               // uses one item of the stack
