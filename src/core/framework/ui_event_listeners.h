// Listeners that call several callbacks when a widget is pressed. Main thread.
//
// Only tests use them. The client's own widgets have onClick, or override OnPointerDown().
#pragma once

#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/handler.h"

class PointerEventListener : public Component {
 public:
  using Callback = Handler<Node&, const PointerEvent&>;
  void AddEventCBFunc(const Callback& callback) { _eventFuncs.Add(callback); }
  void RemoveEventALLCBF() { _eventFuncs.Clear(); }
  void SetScrollRect(Weak<ScrollRect> scrollRect) { _scrollRect = scrollRect; }
  void NotifyEventCBFunc(const PointerEvent& event) { _eventFuncs(GetNode(), event); }

  // --- nothing here calls these
  void RemoveEventCBFunc(const Callback& callback);  // removes the listener with its last callback

 private:
  void OnDestroy() override { _eventFuncs.Clear(); }
  HandlerList<Node&, const PointerEvent&> _eventFuncs;
  Weak<ScrollRect> _scrollRect;  // the list in which the widget is
};

class PointerDownListener : public PointerEventListener {
  bool OnPointerDown(const PointerEvent& event) override {
    NotifyEventCBFunc(event);
    return eventConsumed;
  }
};

// Adds listeners to nodes and removes them. Does nothing if the node is null or has no such listener.
class UIEventListenerMgr {
 public:
  // A longer press, or one that moves farther, isn't a click: s, and shares of the screen's width and height.
  // Nothing here reads them.
  static constexpr float LimitClickTime = 1;
  static inline float LimitDragLenghtX = 1 / 96.f, LimitDragLenghtY = 1 / 72.f;

  template <class Listener>
  static Listener* AddEventListener(Node* node) {  // returns the one that the node has, if there is one
    if (!node) return nullptr;
    Listener* const existing = node->Get<Listener>();
    return existing ? existing : &node->Add<Listener>();
  }

  // --- nothing here calls these
  template <class Listener>
  static void RegisterEventListener(Node* node, const PointerEventListener::Callback& callback,
                                    Weak<ScrollRect> scrollRect = {}) {
    Listener* const listener = AddEventListener<Listener>(node);
    if (!listener) return;
    if (scrollRect) listener->SetScrollRect(scrollRect);
    listener->AddEventCBFunc(callback);
  }
  template <class Listener>
  static void ClearEventCallBack(Node* node) {
    if (Listener* const listener = Find<Listener>(node)) listener->RemoveEventALLCBF();
  }
  template <class Listener>
  static void RemoveEventListener(Node* node) {
    if (Listener* const listener = Find<Listener>(node)) listener->Destroy();
  }
  template <class Listener>
  static void SetEnableEventListener(Node* node, bool enable) {
    if (Listener* const listener = Find<Listener>(node)) listener->SetEnabled(enable);
  }
  static void ClearAllEventListener(Node* node);
  static int ScreenWidth();  // pixels; 1920 x 1080 if the device doesn't tell
  static int ScreenHeight();

 private:
  template <class Listener>
  static Listener* Find(Node* node) {
    return node ? node->Get<Listener>() : nullptr;
  }
};
