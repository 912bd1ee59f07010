#pragma once

#include "proto/begin_records.inc"
#include "proto/records/zone.records"
#include "proto/end_records.inc"
