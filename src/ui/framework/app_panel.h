// The window manager: every window is opened and closed here, by its id. A window belongs to the scene in which it was
// opened, and ends with it; what the window table puts in front of everything belongs to the client. Main thread.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "battle/world/event_mgr.h"
#include "core/framework/pools.h"
#include "platform/engine/node.h"
#include "ui/framework/window_table.h"

struct PropData;
class Tween;

class App_Panel : public Singleton<App_Panel> {
 public:
  static App_Panel& Instance() { return *GetInstance(); }
  void Init() override;        // from here on, the objects of windows that stay closed are destroyed after a while
  static void ForgetClient();  // which has ended: the next one in this process starts anew

  void ShowWindow(PanelType id);  // one that is open already stays as it is, and hears that it was asked for again
  void CloseWindow(PanelType id);
  bool IsWindowOpened(PanelType id) const;
  bool IsWindhwoShowing(PanelType id) const;  // open, and not hidden by anybody

  // Questions wait for each other. Who asked may take his back until it is answered.
  int ShowCommonPopPanel(std::string title, std::string content, std::function<void()> ok,
                         std::function<void()> cancel = {});
  int AskInScene(std::string title, std::string content, std::function<void()> ok,
                 std::function<void()> cancel = {});  // ends with the scene
  int ShowPopPanelConst(std::string title, std::vector<PropData> props, std::function<void()> ok,
                        std::function<void()> cancel = {});  // with what it costs: in its scene, too
  void TakeBack(int question);
  bool IsAsked(int question) const;
  void TakeBackOfScene();  // all of them, without an answer
  void ShowFriendInvite();
  void CloseLoading();                          // as soon as it has been shown long enough
  static inline void (*onUncover)() = nullptr;  // the scene is seen from now on: its camera goes where it belongs
  void HideLoadingUI();

  void LeaveScene();    // for CGameBoot: nobody else closes a window because a scene changes
  void ComeHome();      // into the town, with what it has given him while he was away
  void ForgetPlayer();  // who has logged out
  void CloseGameOut();  // all that the town has open
  void CloseGameIn();   // or the battle
  void GameOver() { CloseGameIn(); }
  void TempCloseAllWindow();  // but for what belongs to the client, and questions

  // The steps of the above.
  void ShowWindowPanel(PanelType id);
  void CloseWindowPanel(PanelType id);
  void AddOpenWindow(PanelType id);
  void AddCloseWindow(PanelType id);
  void CreateControl(std::string_view className);

  // One window with the player's currencies, and the one that it replaced.
  void ShowCurrency(PanelType id);
  void CloseCurrencyInternal();
  void OpenBeforeCurrency();

  // A bus for the sights on this thread.
  void AddEvent(std::string_view key, EventHandle handler) { eventMgr.AddEvent(key, handler); }
  void RemoveEvent(std::string_view key, const EventHandle& handler) { eventMgr.RemoveEvent(key, handler); }
  void RemoveEvent(std::string_view key) { eventMgr.RemoveEvent(key); }
  void RemoveAllEvent() { eventMgr.RemoveAllEvent(); }
  void DispatchEvent(std::string_view key, int type, const EventArgs& args) { eventMgr.DispatchEvent(key, type, args); }

  using WindowIds = std::vector<PanelType>;
  HandlerList<PanelType, const WindowIds&> OnInGameWindowOpen, OnInGameWindowClose;  // with all that are open
  Weak<Node> mLoadingUI;

  // --- nothing here calls these
  void GameBegin() { CloseGameOut(); }
  void CloseAllWindows();
  void CloseCurrency();
  void ShowMask(bool show);  // each wish counts
  void ClearGuideTip(std::string_view) {}
  void InteractableUI(bool) {}

 private:
  void CloseAll(WindowIds& ids);
  void OnUpdate();

  PanelType mCurrentCurrencyID = PanelType::WindowID_Invaild, mBeforeCurrencyID = PanelType::WindowID_Invaild;
  int mMaskCount = 0;
  WindowIds mInGameList, mOutGameList, mAllList;  // of the battle, of the town, of both and either
  std::deque<PanelType> mCacheQueue;              // of the rewards; the first one is shown
  WindowIds mAtHome;                              // rewards that he has not seen yet
  EventMgr eventMgr;
  Weak<Tween> purge;
};
