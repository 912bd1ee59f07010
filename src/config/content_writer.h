// Writes config blobs from readable text: for the sample game, and for tests that need a few rows.
//
//   [Global]
//   iID   sParam1
//   1002  2
//
// Each sheet is a section. Its first line names the columns, and columns that are left out stay empty. Cells are
// separated by blanks or tabs. A cell with blanks stands in double quotes, and "" is an empty one. Lines that begin
// with # are comments.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Checks a game whose data are in several files: no key may be there twice, and each row that a cell refers to has to
// exist. Pass the same object to WriteConfigBlob() for each file, and then call FindMissingRows().
struct ConfigRows {
  // The file of each row, by the row's sheet and key.
  std::map<std::pair<std::string_view, int>, std::string> fileOfRow;

  // A cell with the key of a row of another sheet.
  struct RowReference {
    std::string file, description;             // "line 50: iItemId names 5115"
    int id;                                    // the key of the other row
    std::span<const std::string_view> sheets;  // the other row has to be in one of them
  };
  std::vector<RowReference> rowReferences;

  struct Fault {
    std::string file, description;
  };
  std::vector<Fault> FindMissingRows() const;  // the references to rows that don't exist
};

// Returns the blob. Throws a Failure that names the wrong line. `allRows` gets the rows of this text; null: the keys
// and references aren't checked. `fileName` is for errors.
std::string WriteConfigBlob(std::string_view text, ConfigRows* allRows = nullptr,
                            const std::string& fileName = "the text");
