#pragma once

#include "proto/begin_records.inc"
#include "proto/records/counts.records"
#include "proto/end_records.inc"
