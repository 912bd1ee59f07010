#pragma once

#include "proto/begin_records.inc"
#include "proto/records/single_play.records"
#include "proto/end_records.inc"
