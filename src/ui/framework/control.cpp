/*
 * Builds a window's nodes at its first opening, then only hides and shows them. They stay in
 * mCacheUIPanel under the control's name, where the next control of that window finds them.
 * OnInit() gets the nodes first, since ctrl() looks for the panel among them. Notifications, a
 * change of language and the closing reach the panel through ctrl() too, and are dropped if it
 * returns null.
 */
#include "ui/framework/control.h"

#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/window_table.h"

std::vector<std::string> CControlBase::GetNotifyStr() const {
  std::vector<std::string> names = window.notificationNames;
  names.insert(names.end(), {PUB_LANGUAGE_UPDATE, PUB_NOTIFICATION});
  return names;
}

void CControlBase::Notify(const Notification& notification) {
  OnControlNotify(notification);
  if (notification.Name == PUB_LANGUAGE_UPDATE) SwitchLanguage();
}

static void MoveToFront(Node& window) {
  window.SetSiblingIndex(std::size_t(-1));  // the last child is in front
}

void CControlBase::OnInit() {
  OnRegisterBefore();
  WindowCacheData& cached = mCacheUIPanel[ControlerName];
  // App_Panel::OnUpdate() counts from the opening, not the closing: a window closed after 150 s is
  // already past its 100 s.
  cached.lasttime = Time::RealNow();
  if (cached.obj) {  // left from an earlier opening
    ViewObj = cached.obj;
    ViewObj->SetActive(true);
    MoveToFront(*ViewObj);
  } else {
    cached.panel = {};
    const Node* const model = ResourceMgr::LoadGameObj("Prefab/UI/" + window.UI_Prefab_Path);
    if (!model) return;
    ViewObj = cached.obj = &model->Clone(GetParent(ControlerName));
    OnCreateOnce();
  }
  // Questions stay in front: a late reply may open this window while the player reads one.
  for (const auto& [name, other] : mCacheUIPanel) {
    if (other.panel && other.panel->bOpen && other.panel->staysInFront) MoveToFront(*other.obj);
  }
  // The panel may close its window in OnInitialize(), which ctrl() calls, or in OnOpen().
  const auto isOpen = [this] { return CUIFrame::Instance().GetControl(ControlerName) == this; };
  // Compared with this control, since the window may have been closed and opened again with
  // another one.
  if (ctrl() && isOpen()) OnCreateEvery();
  if (isOpen()) SwitchLanguage();
}

void CControlBase::OnDispose() {
  if (ViewObj) ViewObj->SetActive(false);
  OnDeleteAfter();
}

void CControlBase::OnShowAgain() {
  CPanelBase* const panel = ctrl();
  if (!panel) return;
  // The filling waits for the end of the frame, so OnFill() sees what OnShowAgain() changes.
  panel->FillLater();
  panel->OnShowAgain();
}

CPanelBase* CControlBase::ctrl() {
  if (!ViewObj) {
    Diagnostic::Error("error in get panel base");
    return nullptr;
  }
  Weak<CPanelBase>& panel = mCacheUIPanel[ControlerName].panel;
  if (!panel) {
    constexpr bool inactiveToo = true;
    // Stored before Initialize(), so that a call of ctrl() from there doesn't initialise the panel
    // twice.
    panel = ViewObj->GetAllBelow<CPanelBase>(inactiveToo).at(0);  // art may have renamed or moved its node
    panel->Initialize();
  }
  return panel.Get();
}

void CControlBase::OnCreateEvery() {
  if (CPanelBase* const panel = ctrl()) panel->Open();
}
void CControlBase::OnDeleteAfter() {
  if (CPanelBase* const panel = ctrl()) panel->Close();
}
void CControlBase::OnControlNotify(const Notification& notification) {
  CPanelBase* const panel = ctrl();
  if (!panel) return;
  panel->FillLater();
  panel->OnControlNotify(notification);
}
void CControlBase::SwitchLanguage() {
  if (CPanelBase* const panel = ctrl()) panel->SwitchLanguage();
}

Node* CControlBase::GetParent(std::string_view controlName) {
  const bool isTopMost = GamePanelList::GetWindowLayerType(controlName) == LayerType::eFrontTopMost;
  return Node::Find(isTopMost ? "PanelTop" : "UIRoot");
}

void CControlBase::Remove(std::string_view controlName) {
  const auto found = mCacheUIPanel.find(controlName);
  if (found != mCacheUIPanel.end()) found->second.panel = {};
}

void CControlBase::RemoveCache(std::string_view controlName) {
  const auto found = mCacheUIPanel.find(controlName);
  if (found == mCacheUIPanel.end()) return;
  // Copied, since erase() destroys the entry. controlName may refer to the erased key, as in
  // App_Panel::OnUpdate(), so it can't be used afterwards.
  const Weak<Node> window = found->second.obj;
  mCacheUIPanel.erase(found);
  if (window) window->Destroy();
}
