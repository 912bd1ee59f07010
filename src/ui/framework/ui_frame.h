// Knows the open windows, and sends them notifications. Main thread: the battle posts LMEvent_SendNotification instead.
#pragma once

#include <map>
#include <vector>

#include "core/framework/pools.h"
#include "ui/framework/notification.h"

class CControlBase;

class CUIFrame : public Singleton<CUIFrame> {
 public:
  static CUIFrame& Instance() { return *GetInstance(); }
  // Tells the open windows that want this notification, in the order of their opening. A window that closes meanwhile
  // still gets it, and one that opens doesn't. If a window throws, that is reported, and the others get their turn.
  static void SendNotification(std::string name, NotificationBody body = {});

  void CreateControl(Ref<CControlBase> control);  // opens the window, unless it is open already
  CControlBase* GetControl(std::string_view name) const;
  Ref<CControlBase> DeleteControl(std::string_view name);  // closes the window. Null: it was not open
  void NotifyObservers(const Notification& notification);

  HandlerList<const Notification&> onNotification;  // all notifications, for listeners that are no windows

 private:
  friend class Singleton<CUIFrame>;
  void Init() override;
  std::map<std::string, Ref<CControlBase>, std::less<>> controls;
  std::map<std::string, std::vector<Ref<CControlBase>>, std::less<>> observers;  // by the name of the notification
};
