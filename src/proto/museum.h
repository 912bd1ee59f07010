#pragma once

#include "proto/begin_records.inc"
#include "proto/records/museum.records"
#include "proto/end_records.inc"
