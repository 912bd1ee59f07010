#pragma once

#include "proto/begin_records.inc"
#include "proto/records/friend.records"
#include "proto/end_records.inc"
