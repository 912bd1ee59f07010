// Lists the classes of all windows and of what views show, before the first one opens.
#pragma once

void ListWindows();
