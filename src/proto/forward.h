// All records of the protocol, declared. The build finds their names, as the list changes only when they do.
#pragma once

#include "proto/record_names.inc"
