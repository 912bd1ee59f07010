#include "view/objects/event_views.h"

#include "battle/objects/room_events.h"
#include "battle/objects/traders.h"
#include "config/tables/events.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "shell/events/rooms.h"
#include "ui/framework/app_panel.h"
#include "view/objects/event_npc_module.h"

// --- the merchant

void CRoomObjGoodView10700::BindView(Ref<BaseEntity> entity) {
  CPlayerOprateViewBase::BindView(entity);
  const auto* const merchant = dynamic_cast<const CRoomObjGoodEntity10700*>(entity.Get());
  if (merchant && merchant->NpcCfg) AddModel(merchant->NpcCfg->sEventModel);
}

bool CRoomObjGoodView10700::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  const auto* const merchant = dynamic_cast<const CRoomObjGoodEntity10700*>(BaseEntSelf.Get());
  if (press.nEntityID != EntID || !merchant) return false;
  auto& data = GameEventNpc_Module::GetModule().GetModuleData();
  if (data.bargainedWith == EntID) return true;  // a friend has pressed, and this player has his bargain already
  data = {.NpcCfg = merchant->NpcCfg, .EventEntityID = EntID, .posEntity = merchant->Position()};
  App_Panel::Instance().ShowWindow(PanelType::WindowID_EventNpc);
  return true;
}

// --- events that answer a press

void RoomEventView::OnShowName(const LMEvent_MapItemShowName& event) {
  CPlayerOprateViewBase::OnShowName(event);
  if (event.entityID == EntID && event.bShow) SetTipsShow(false);
}

bool RoomEventView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return false;
  ShowTipsIfOwnPress(press);
  return true;
}

// --- booths

void CRoomObjGoodView10701::BindView(Ref<BaseEntity> entity) {
  CPlayerOprateViewBase::BindView(std::move(entity));
  CreateTips();
}

// The description of one of the sales, by chance. Next() excludes its upper bound, so the last one of several sales is
// never described.
std::string CRoomObjGoodView10701::GetTips() const {
  const auto* const booths = dynamic_cast<const CRoomObjGoodEntity10701*>(BaseEntSelf.Get());
  if (!booths || booths->event_Custom_Angels.empty()) return {};
  const auto& sales = booths->event_Custom_Angels;
  return std::string(sales[std::size_t(CGameBoot::Randoms().Next(0, int(sales.size()) - 1))]->sDesc);
}

bool CRoomObjGoodView10701::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID && IsNameShown()) SetTipsShow(false);
  return RoomEventView::OnPlayerOprate(press);
}

// --- turn events

namespace {
enum TurnEvent { Board = 10703, Wheel, Weapons, Well, Love, Express };  // iMapEntityID of their rows
}

void CRoomObjGoodView10703::BindView(Ref<BaseEntity> entity) {
  const auto* const event = dynamic_cast<const CRoomObjGoodEntity10703*>(entity.Get());
  if (event) event_Custom_Turn = event->event_Custom_Turn;  // before the base's BindView(), which shows the name
  CPlayerOprateViewBase::BindView(std::move(entity));
  CreateTips();
  Listen({LMEvent_SkillBtnPressTick::Key});
  if (!event_Custom_Turn) return;
  const Node* const model = AddModel(event_Custom_Turn->sEventModel);
  if (!model) {
    return Diagnostic::Error("[CRoomObjGoodView10703] BindView Error:{0}", event_Custom_Turn->sEventModel);
  }
  const auto animations = model->GetAllBelow<ClipPlayer>();
  if (animations.empty()) return;
  animation = animations[0];
  effect = animation->GetNode().Parent()->FindChild("Effect");
  ShowEffect(false);
  if (event_Custom_Turn->iMapEntityID != Express) return;
  animation->defaultClip = "Skill01";  // so that it also plays after a fight, which hides the room
  PlayClip("Skill01");
}

std::string CRoomObjGoodView10703::GetShowName() const {
  return event_Custom_Turn ? std::string(event_Custom_Turn->sTitle) : "";
}

std::string CRoomObjGoodView10703::GetTips() const {
  if (!event_Custom_Turn) return {};
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  if (row.iMapEntityID == Board || row.iPrices < 1) return std::string(row.sDes);
  return Format("{0} <color=#FFB600FF>{1}</color>", row.sDes, row.iPrices);
}

void CRoomObjGoodView10703::OnPressReply(int code) {
  if (code == 1) Say("金币数量不足！");  // 1: not enough gold
}

bool CRoomObjGoodView10703::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  constexpr int paid = 2;  // the second press. The first one only shows the price
  if (press.nEntityID == EntID && press.IndexOprate == paid) OnTriggerReward();
  return RoomEventView::OnPlayerOprate(press);
}

void CRoomObjGoodView10703::OnTriggerReward() {
  const int event = event_Custom_Turn ? event_Custom_Turn->iMapEntityID : Board;
  if (!animation || event == Board) return;
  event == Well ? PlayWell() : PlayAni(event);
}

// The later steps are delayed calls and not a routine, because routines end when a fight hides the room.
void CRoomObjGoodView10703::PlayWell() {
  ShowEffect(true);
  CallLater("rest", 2, [this] {
    ShowEffect(false);
    Node* const glow = animation ? animation->GetNode().Parent()->FindChild("Eff_Loop") : nullptr;
    if (glow) glow->SetActive(false);
  });
}

void CRoomObjGoodView10703::PlayAni(int event) {
  const double delay = event == Love ? 0.6 : 0;
  const double length = PlayClip(event == Wheel || event == Express ? "Skill02" : "Skill01");
  if (event == Love)
    CallLater("effect", delay, [this] { ShowEffect(true); });
  else
    ShowEffect(event != Express);
  CallLater("rest", delay + length, [=, this] {
    PlayClip(event == Express ? "Skill01" : "Idle");
    ShowEffect(false);
  });
}

double CRoomObjGoodView10703::PlayClip(const char* clip) {
  const auto* const found = animation ? animation->Find(clip) : nullptr;
  if (!found) return 0;
  animation->Play(clip);
  return found->Length();
}

void CRoomObjGoodView10703::ShowEffect(bool show) {
  if (effect) effect->SetActive(show);
}

// --- a challenge

void CRoomObjGoodView10705::BindView(Ref<BaseEntity> entity) {
  const auto* const event = dynamic_cast<const CRoomObjGoodEntity10705*>(entity.Get());
  const auto task = event ? event->event_Custom_Task : nullptr;
  const auto texts = Split(task ? task->sDesc : "", '|');  // "name|answer to a press"
  if (texts.size() > 1) sName = texts[0], sTips = texts[1];
  CPlayerOprateViewBase::BindView(std::move(entity));
  CreateTips();
  if (task) AddModel(task->sEventModel);
}
