#pragma once

#include "proto/begin_records.inc"
#include "proto/records/shop.records"
#include "proto/end_records.inc"
