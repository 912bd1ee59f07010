// Carries news by name to the windows that are open. Main thread: the battle posts LMEvent_SendNotification instead.
#pragma once

#include <map>
#include <vector>

#include "core/framework/pools.h"
#include "ui/framework/notification.h"

class CControlBase;

class CUIFrame : public Singleton<CUIFrame> {
 public:
  static CUIFrame& Instance() { return *GetInstance(); }
  // To those that were open when it began, in the order in which they were opened. One that fails is reported.
  static void SendNotification(std::string name, NewsBody body = {});

  void CreateControl(Ref<CControlBase> control);  // opens its window; nothing when one of its name is open
  CControlBase* GetControl(std::string_view name) const;
  Ref<CControlBase> DeleteControl(std::string_view name);  // closes the window; none when it is not open
  void NotifyObservers(const Notification& news);

  HandlerList<const Notification&> onNotification;  // for who wants to hear all

 private:
  friend class Singleton<CUIFrame>;
  void Init() override;
  std::map<std::string, Ref<CControlBase>, std::less<>> controls;
  std::map<std::string, std::vector<Ref<CControlBase>>, std::less<>> observers;  // by what they want to hear
};
