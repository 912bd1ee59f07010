/*
 * Removes listeners from their nodes, and supplies a screen size where the device reports 0.
 */
#include "core/framework/ui_event_listeners.h"

#include "platform/device.h"

void PointerEventListener::RemoveEventCBFunc(const Callback& callback) {
  // If Remove() returns false, the listener stays, even with an empty list.
  if (_eventFuncs.Remove(callback) && _eventFuncs.Empty()) Destroy();
}

int UIEventListenerMgr::ScreenWidth() { return Screen::width ? Screen::width : 1920; }
int UIEventListenerMgr::ScreenHeight() { return Screen::height ? Screen::height : 1080; }

void UIEventListenerMgr::ClearAllEventListener(Node* node) {
  if (!node) return;
  for (PointerEventListener* const listener : node->GetAll<PointerEventListener>()) listener->Destroy();
}
