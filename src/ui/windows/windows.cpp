/*
 * Adds the window for common questions to the given windows.
 */
#include "ui/windows/windows.h"

#include "ui/windows/questions.h"

void ListCommonWindows(Windows& windows) {
  windows.Add<CommonPopPanel_Panel>("CommonPopPanel_Control", "CommonPop/CommonPopPanel_Panel");
}
