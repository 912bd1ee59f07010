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
#include <string>
#include <string_view>
#include <utility>

// The rows of several texts: their sheets and keys, and in which text each stands. Of two with one key the client would
// find the first by chance.
using ConfigKeys = std::map<std::pair<std::string_view, int>, std::string>;

// A Failure names the line that is wrong; so is a row whose key is known already.
std::string WriteConfigBlob(std::string_view text, ConfigKeys* known = nullptr, const std::string& name = "the text");
