// Texts of the game's data that have sheets of their own, with a column for each language.
// Nothing here calls it: the game speaks Chinese alone. It is for the setting that will let players choose.
#pragma once

void OnLangueChange();  // reads them anew, in Chinese. Rows that somebody holds stay as they are
