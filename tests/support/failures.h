// Collects the exceptions that the client catches and reports (ReportFailure).
#pragma once

#include <string>
#include <vector>

void RecordFailures();  // from now on; otherwise they are printed
// Those since the last call: "handler: text". A test fails if it leaves some.
std::vector<std::string> TakeFailures();
