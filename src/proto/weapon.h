#pragma once

#include "proto/begin_records.inc"
#include "proto/records/weapon.records"
#include "proto/end_records.inc"
