#pragma once

#include "proto/begin_records.inc"
#include "proto/records/frame_sync.records"
#include "proto/end_records.inc"
