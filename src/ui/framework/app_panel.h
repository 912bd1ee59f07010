// The window manager: opens and closes all windows, by their ids. A window closes with its scene, unless it belongs to
// the client (GamePanelList::WindowData::OutlivesScene). Main thread.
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
  void Init() override;     // starts to destroy the objects of windows that have long been closed
  static void DestroyUI();  // after its end, so that another client can start in this process

  void ShowWindow(PanelType id);  // an open window stays as it is, and gets OnShowAgain()
  void CloseWindow(PanelType id);
  bool IsWindowOpened(PanelType id) const;
  bool IsWindhwoShowing(PanelType id) const;  // open, and not hidden

  // --- questions to the player. They are shown one after the other. Each call returns the question's number, for the
  // functions below. Only ShowPopPanelConst() shows the title.
  //
  // This one also pauses the battle, if the player has no team. The log gets the content, so it must not contain a
  // player's name or a secret.
  int ShowCommonPopPanel(std::string title, std::string content, std::function<void()> ok,
                         std::function<void()> cancel = {});
  // These two don't pause the battle, and disappear at the end of the scene. props: the price that the player is asked
  // to pay ("Const" stands for "cost").
  int ShowSceneQuestion(std::string title, std::string content, std::function<void()> ok,
                        std::function<void()> cancel = {});
  int ShowPopPanelConst(std::string title, std::vector<PropData> props, std::function<void()> ok,
                        std::function<void()> cancel = {});
  void RemoveQuestion(int question);           // removes it: neither ok nor cancel is called
  bool IsQuestionPending(int question) const;  // false: answered, or taken back
  void RemoveSceneQuestions();                 // all questions that end with the scene

  void ShowFriendInvite();  // the bar with friends and tasks; if it is shown, it is filled again
  void CloseLoading();      // closes the loading window, as soon as it has been shown long enough
  static inline void (*onCloseLoading)() = nullptr;  // called by CloseLoading(): the camera jumps to its target
  void HideLoadingUI();                              // does nothing, since nothing sets mLoadingUI

  // --- many windows at once
  void CloseSceneWindows();   // before the scene changes, and at a logout
  void ShowTownWindows();     // opens the town's window, and the rewards that the player has not seen yet
  void OnLogout();            // after a logout: also destroys closed windows, with what he typed there
  void CloseGameOut();        // closes the windows of the town
  void CloseGameIn();         // closes the windows of the battle
  void TempCloseAllWindow();  // closes all visible windows, except questions and windows of the client

  // --- the steps of ShowWindow() and CloseWindow()
  void ShowWindowPanel(PanelType id);
  void CloseWindowPanel(PanelType id);
  void AddOpenWindow(PanelType id);   // adds it to the lists of open windows
  void AddCloseWindow(PanelType id);  // removes it from the list of the town or of the battle
  void CreateControl(std::string_view className);

  // --- events within the main thread. The player's input comes this way (QVMonoEvent::PLAYER_INPUT_EVENT).
  void AddEvent(std::string_view key, EventHandle handler) { eventMgr.AddEvent(key, handler); }
  void RemoveEvent(std::string_view key, const EventHandle& handler) { eventMgr.RemoveEvent(key, handler); }
  void RemoveEvent(std::string_view key) { eventMgr.RemoveEvent(key); }
  void RemoveAllEvent() { eventMgr.RemoveAllEvent(); }
  void DispatchEvent(std::string_view key, int type, const EventArgs& args) { eventMgr.DispatchEvent(key, type, args); }

  using WindowIds = std::vector<PanelType>;
  HandlerList<PanelType, const WindowIds&> OnInGameWindowOpen, OnInGameWindowClose;  // the window, and all open ones
  Weak<Node> mLoadingUI;

  // --- nothing here calls these
  void GameBegin() { CloseGameOut(); }
  void GameOver() { CloseGameIn(); }
  void CloseAllWindows();
  // A slot for one window with the player's currencies. ShowCurrency() replaces the window that is in it, and
  // CloseCurrency() brings the replaced one back.
  void ShowCurrency(PanelType id);
  void CloseCurrency();
  void CloseCurrencyInternal();
  void OpenBeforeCurrency();
  void ShowMask(bool show);  // the mask stays open until each `true` was followed by a `false`
  void ClearGuideTip(std::string_view) {}
  void InteractableUI(bool) {}

 private:
  void CloseAll(WindowIds& ids);
  void OnUpdate();

  PanelType mCurrentCurrencyID = PanelType::WindowID_Invaild, mBeforeCurrencyID = PanelType::WindowID_Invaild;
  int mMaskCount = 0;
  // Open windows. An id is listed again each time that ShowWindow() is called for the open window.
  WindowIds mInGameList, mOutGameList;  // of the battle, of the town
  WindowIds mAllList;                   // these, and the windows that both have
  std::deque<PanelType> mCacheQueue;    // rewards from the town's people; the first one is open, the others wait
  WindowIds deferredRewards;            // rewards that the player sees when he is back in the town
  EventMgr eventMgr;
  Weak<Tween> purgeTween;
};
