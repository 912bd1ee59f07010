// Collects the exceptions that the client catches and reports (ReportFailure).
#pragma once

#include <string>
#include <vector>

void RecordFailures();  // from now on. Without this call, they are printed
// The exceptions since the last call, such as "connect: no address". A test fails if it leaves some.
std::vector<std::string> TakeFailures();
