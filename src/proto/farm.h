#pragma once

#include "proto/begin_records.inc"
#include "proto/records/farm.records"
#include "proto/end_records.inc"
