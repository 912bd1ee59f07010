#pragma once

#include "proto/begin_records.inc"
#include "proto/records/account.records"
#include "proto/end_records.inc"
