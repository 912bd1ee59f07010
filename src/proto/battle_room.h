#pragma once

#include "proto/begin_records.inc"
#include "proto/records/battle_room.records"
#include "proto/end_records.inc"
