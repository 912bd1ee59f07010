#pragma once

#define TSaleItem TUnsentSaleItem  // no message has this record, and TSaleItem is a row of the game's data
#include "proto/begin_records.inc"
#include "proto/records/shop.records"
#include "proto/end_records.inc"
#undef TSaleItem
