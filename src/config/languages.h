// The texts of items, skills and so on also stand in sheets of their own, with a column for each language. Nothing here
// uses those sheets, since the game is only there in Chinese. They are for a setting of the language.
#pragma once

// Loads the data again, with the Chinese texts of these sheets. Old rows keep their texts.
void OnLangueChange();
