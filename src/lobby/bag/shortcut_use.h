// Uses items of the shortcut bar. What the hero can do with one depends on what he stands at (neutral_module.h).
#pragma once

struct PropData;

const char* GetUseText(const PropData& item);  // the text for its button. Null: it has no use here
void UseShortcut(PropData item);               // uses one of it
