// All records of the protocol, declared.
#pragma once

#define RECORD(name, ...) struct name;
#include "proto/all_records.inc"
#undef RECORD
