#pragma once

#include "proto/begin_records.inc"
#include "proto/records/activity.records"
#include "proto/end_records.inc"
