#pragma once

#include "proto/begin_records.inc"
#include "proto/records/envelope.records"
#include "proto/end_records.inc"
