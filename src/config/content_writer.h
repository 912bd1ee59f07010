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

// The rows of several texts, and the cells that name rows. With it, the writer of a game finds names without a row.
struct ConfigRows {
  // The text in which each row stands, by its sheet and key. No key may be there twice, since the client would only
  // find one of the rows.
  std::map<std::pair<std::string_view, int>, std::string> texts;

  // A cell with the key of a row of another sheet.
  struct RowReference {
    std::string text, cell;                    // "line 50: iItemId names 5115"
    int id;                                    // of the named row
    std::span<const std::string_view> sheets;  // it has to be in one of them
  };
  std::vector<RowReference> rowReferences;

  struct Fault {
    std::string text, what;
  };
  std::vector<Fault> FindMissingRows() const;  // names without a row. Call it after all texts
};

// Throws a Failure that names the wrong line. `known` gets the rows of this text, and a row that it has already is
// wrong.
std::string WriteConfigBlob(std::string_view text, ConfigRows* known = nullptr, const std::string& name = "the text");
