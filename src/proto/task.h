#pragma once

#include "proto/begin_records.inc"
#include "proto/records/task.records"
#include "proto/end_records.inc"
