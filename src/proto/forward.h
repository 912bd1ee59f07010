// Declares all records of the protocol. The build collects their names from the .records files.
#pragma once

#include "proto/record_names.inc"
