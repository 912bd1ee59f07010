#pragma once

#include "proto/begin_records.inc"
#include "proto/records/battle_items.records"
#include "proto/end_records.inc"
