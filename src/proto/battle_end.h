#pragma once

#include "proto/begin_records.inc"
#include "proto/records/battle_end.records"
#include "proto/end_records.inc"
