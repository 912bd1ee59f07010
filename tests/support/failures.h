// The failures that were reported while a test runs.
#pragma once

#include <string>
#include <vector>

void RecordFailures();                    // from here on, in place of printing them
std::vector<std::string> TakeFailures();  // "boundary: text", oldest first; whoever takes them has expected them
