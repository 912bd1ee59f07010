// Makes config blobs from readable text: the sample game's, and those of two or three rows that tests need.
//
//   [Global]
//   iID   sParam1
//   1002  2
//
// A section for each sheet, the columns that matter, tab or blanks between the cells. A cell in double quotes may hold
// blanks; "" is the empty text. Lines that begin with # are remarks.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// What several texts hold together.
struct ConfigRows {
  // Their sheets and keys, and in which text each stands. Of two with one key the client would find the first by
  // chance.
  std::map<std::pair<std::string_view, int>, std::string> texts;

  // A cell that names a row of another sheet, or of one of several.
  struct Name {
    std::string text, cell;  // "line 50: iItemId names 5115"
    int id;
    std::span<const std::string_view> sheets;
  };
  std::vector<Name> names;

  struct Fault {
    std::string text, what;
  };
  std::vector<Fault> Missing() const;  // who is named and in none of the texts, once they are all written
};

// A Failure names the line that is wrong; so is a row whose key is known already.
std::string WriteConfigBlob(std::string_view text, ConfigRows* known = nullptr, const std::string& name = "the text");
