#pragma once

#define TSaleItem TUnsentSaleItem  // no message brings it, and the game's data have rows of its name
#include "proto/begin_records.inc"
#include "proto/records/shop.records"
#include "proto/end_records.inc"
#undef TSaleItem
