#pragma once

#include "proto/begin_records.inc"
#include "proto/records/mail.records"
#include "proto/end_records.inc"
