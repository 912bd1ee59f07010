#pragma once

#include "battle/forward.h"

void TickEntity(BaseEntity& entity);  // what fails in it is logged, and the others go on
