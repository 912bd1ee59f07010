#pragma once

#include "proto/begin_records.inc"
#include "proto/records/bag.records"
#include "proto/end_records.inc"
