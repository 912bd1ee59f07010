#pragma once

#include "proto/begin_records.inc"
#include "proto/records/role.records"
#include "proto/end_records.inc"
