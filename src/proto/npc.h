#pragma once

#include "proto/begin_records.inc"
#include "proto/records/npc.records"
#include "proto/end_records.inc"
