#pragma once

#include "proto/begin_records.inc"
#include "proto/records/team_room.records"
#include "proto/end_records.inc"
