// Texts of the game's data that have sheets of their own, with a column for each language.
#pragma once

void OnLangueChange();  // reads them anew, in Chinese. Rows that somebody holds stay as they are
