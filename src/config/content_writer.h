// Makes config blobs from readable text: the sample game's, and those of two or three rows that tests need.
//
//   [Global]
//   iID   sParam1
//   1002  2
//
// A section for each sheet, the columns that matter, tab or blanks between the cells. A cell in double quotes may hold
// blanks; "" is the empty text. Lines that begin with # are remarks.
#pragma once

#include <string>
#include <string_view>

std::string WriteConfigBlob(std::string_view text);  // a Failure names the line that is wrong
