/*
 * Shows a person with model, task mark, name and speech, and reacts when the player presses the
 * button there. BindView() creates these parts and then listens for events, which HandleEvent()
 * hands to the method for each. LMEvent_NPCHintStateChange stores the task that a later press
 * opens. Speech runs from OnShowTalk() to HideTip(), which reports its end so that the next person
 * can speak; UnbindView() and SetActive() therefore also go through HideTip(). Animals use the
 * same parts, but with their own label and reaction to a press.
 */
#include "lobby/town/people_views.h"

#include <cmath>

#include "battle/entity/player.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/town.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/services/analytics.h"
#include "lobby/team/battle_module.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "shell/app/common_function.h"
#include "shell/app/game_boot.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/event_npc_module.h"

// --- binding

std::string NPCView::LabelPath() const {
  return Format("Prefab/Map/Goods/{0}", CGameBoot::IsBattleState() ? "Event_Name" : "Event_NpcName");
}

void NPCView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  const int id = entity->IDType;
  const auto character = CDTMgr::Instance().DT_Character_Char.GetItemByID(id);
  const float scale = character ? ParseFloat(character->sBodyScale).value_or(1) : 1;
  // Without a model, the person gets no labels and listens for no events.
  if (!MakeModel(Format("ModelPrefab/Npc/{0}_01", id), scale, "NPCView")) return;
  NotifyBound();
  CreateTaskMark();
  CreateNameAndSpeech(character ? std::string(character->sName) : "");
  Listen({LMEvent_MapItemShowName::Key, LMEvent_OnPlalyerOprate::Key, LMEvent_NPCShowTalk::Key,
          LMEvent_NPCHintStateChange::Key, LMEvent_NPCInfoChange::Key});
}

void NPCView::CreateTaskMark() {
  if (Node* const mark = AddObject("ModelPrefab/Task/NpcHint", *MarlGameViewMgr::Get().EffectPoolRoot())) {
    NPCHint = mark->Get<NpcHintView>();
  }
  if (!NPCHint) return;
  // The mark lies under the root of the effect pool, not under the person, so it needs the
  // person's node to follow him.
  NPCHint->SetTarget(&GetNode());
  NPCHint->SetNpcID(BaseEntSelf->IDType);
  NPCHint->GetNode().SetActive(false);
}

void NPCView::CreateNameAndSpeech(const std::string& name) {
  mNameCtrl = AddLabel<ObjectNameLabel>(LabelPath());
  if (mNameCtrl) mNameCtrl->Init(name, *this);
  SetNameShow(false);
  mTips = AddLabel<SpeechBubble>("Prefab/Map/Goods/Event_NpcTips");
  if (mTips) mTips->GetNode().SetActive(false);
}

void NPCView::UnbindView() {
  // This comes first, while the label still exists and the entity is still bound.
  HideTip();
  ReleaseResources();
  task = nullptr;
  EntityView::UnbindView();
}

void NPCView::SetActive(bool isActive) {
  EntityView::SetActive(isActive);
  // A person who vanishes in mid-sentence must still report the end, or the others would stay
  // silent.
  if (!isActive) HideTip();
}

bool NPCView::HandleEvent(BaseEvent& event) {
  switch (event.EventKey()) {
    // Not filtered by EntID: an event about another entity must hide this name.
    case LMEvent_MapItemShowName::Key: OnShowName(event.As<LMEvent_MapItemShowName>()); return eventPassedOn;
    case LMEvent_OnPlalyerOprate::Key: {
      const auto& press = event.As<LMEvent_OnPlalyerOprate>();
      if (press.nEntityID != EntID || TownContext::Get().isVisitingFriend) return eventPassedOn;
      return OnPlayerOprate(press);
    }
    case LMEvent_NPCShowTalk::Key:
      if (event.As<LMEvent_NPCShowTalk>().EntityID == EntID) OnShowTalk();
      return eventPassedOn;
    case LMEvent_NPCHintStateChange::Key:
      if (event.As<LMEvent_NPCHintStateChange>().EntityID == EntID) OnHint(event.As<LMEvent_NPCHintStateChange>());
      return eventPassedOn;
    case LMEvent_NPCInfoChange::Key:
      if (event.As<LMEvent_NPCInfoChange>().EntityID == EntID) OnInfo(event.As<LMEvent_NPCInfoChange>());
      return eventPassedOn;
    default: return eventPassedOn;
  }
}

// --- name and task

void NPCView::SetNameShow(bool isShown) {
  if (mNameCtrl) mNameCtrl->GetNode().SetActive(isShown);
}

void NPCView::OnShowName(const LMEvent_MapItemShowName& event) { SetNameShow(event.entityID == EntID && event.bShow); }

void NPCView::OnHint(const LMEvent_NPCHintStateChange& event) {
  // Stored before the check for the mark, because a press needs the task even if there is no mark.
  task = event.TaskInfo;
  if (!NPCHint) return;
  NPCHint->GetNode().SetActive(event.HintState != NPCHintState::None);
  NPCHint->SetHintState(int(event.HintState));
}

void NPCView::OnInfo(const LMEvent_NPCInfoChange& event) {
  auto* const label = dynamic_cast<PersonNameLabel*>(mNameCtrl.Get());  // null: see LabelPath()
  if (label && event.Info) label->SetData(event.Info->iNpcID, event.Info->iLvl, event.Info->iFavor);
}

// --- what a person calls out

// 1 s for a line that fits into the speech bubble. A longer line needs more time, because it scrolls.
float NPCView::GetTipShowTime(int characterCount) {
  constexpr float timePerCharacter = 0.44f;  // s
  const int hiddenCharacters = characterCount - SpeechBubble::maxCharacters;
  if (hiddenCharacters <= 0) return 1;
  // With 20 characters, 8 are hidden: 8 * 0.44 = 3.52 is rounded up to 4, and the result is 4.44
  // s.
  return std::max(1.0f, std::ceil(float(hiddenCharacters) * timePerCharacter) + timePerCharacter);
}

int NPCView::ChooseLine(std::string_view cell, int roll) {
  int percentSoFar = 0;
  for (const auto& entry : CellEntries(cell, 2)) {
    const int lineId = entry[0], weight = entry[1];
    percentSoFar += weight / 100;  // a weight of 10000 is 100 %
    if (percentSoFar > roll) return lineId;
  }
  return 0;
}

void NPCView::OnShowTalk() {
  const auto& tables = CDTMgr::Instance();
  const auto row = tables.DT_NPC.GetItemByID(BaseEntSelf->IDType);
  const int lineId = row ? ChooseLine(row->sDialogue, CGameBoot::Randoms().Next(0, 100)) : 0;
  const auto line = lineId != 0 ? tables.DT_NPCDialog.GetItemByID(lineId) : nullptr;
  // Set even if there is no line to say: HideTip() then posts the end at once, and the next person
  // gets his turn.
  isTalking = true;
  if (!line || !mTips) return HideTip();
  const std::string text(line->sContent);
  mTips->GetNode().SetActive(true);
  mTips->Say(text, *this);
  // Otherwise the timer of an earlier line would hide this one too soon.
  CancelCalls("talk");
  CallLater("talk", GetTipShowTime(CommonFunction::GetStringLen(text)), [this] { HideTip(); });
}

// MLEvent_NpcTalkEnd lets the next person speak.
void NPCView::HideTip() {
  if (mTips) mTips->GetNode().SetActive(false);
  // HideTip() also runs when the person isn't talking, for example from UnbindView(). The exchange
  // makes sure that a speech posts its end only once.
  const bool wasTalking = std::exchange(isTalking, false);
  if (wasTalking) X2LBridge::Post(MLEvent_NpcTalkEnd{.NpcID = EntID});
}

// --- the player talks to the person

bool NPCView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  return CGameBoot::IsBattleState() ? TalkInBattle(press.PlayerUin) : TalkInTown();
}

// In a team, only the player whose task it is can talk to this person.
bool NPCView::TalkInBattle(int64_t playerUin) {
  const auto* const npc = dynamic_cast<const NPCEntity*>(BaseEntSelf.Get());
  // A negative OwnerPlayerID stands for no owner. Without an owner, or outside team mode, both
  // checks below are skipped.
  const bool hasOwner = npc && Battle_Module::IsTeamMode() && npc->OwnerPlayerID >= 0;
  if (hasOwner && !IsOwnHero(playerUin)) return eventConsumed;  // the press of another player
  if (hasOwner && playerUin != npc->OwnerPlayerID) {
    FloatTipsManager::Show("不可操作");  // "You can't do this"
    return eventPassedOn;
  }
  if (task) OpenTask();
  return eventConsumed;
}

bool NPCView::TalkInTown() {
  if (!task) return eventPassedOn;
  // Statistics count how often players talk to each person.
  static const std::map<int, QVTrackUITypeEnum> clicks = {
      {2001, QVTrackUITypeEnum::Tumeimei}, {2002, QVTrackUITypeEnum::Pangda}, {2003, QVTrackUITypeEnum::Razeze},
      {2004, QVTrackUITypeEnum::Musi},     {2005, QVTrackUITypeEnum::Diqi},   {2006, QVTrackUITypeEnum::Xiaofei}};
  if (const auto click = clicks.find(BaseEntSelf->IDType); click != clicks.end()) {
    VUDEVIzorazo::TrackUIClick(click->second);
  }
  // The stored task may be out of date. The module can also return null, so the check is repeated.
  task = NPCTask_Module::GetModule().GetTaskByID(task->iTaskId);  // its newest state
  if (!task) return eventPassedOn;
  if (task->bTaskState == E_TASK_STATE_PROGRESS) FloatTipsManager::Show("任务进行中");  // "The task is in progress"
  // A task in another state, such as one that has been paid, opens nothing.
  if (task->bTaskState == E_TASK_STATE_INITIALIZE || task->bTaskState == E_TASK_STATE_FINISHED) OpenTask();
  return eventPassedOn;
}

void NPCView::OpenTask() const {
  // The window gets only its type when it is opened, so person and task are set before.
  NPCTask_Module::SetCurNpcID(BaseEntSelf->IDType, task);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_NpcTaskPanel);
}

// --- animals

std::string NPCAnimalView::LabelPath() const { return "Prefab/Map/Goods/Event_Name"; }

bool NPCAnimalView::OnPlayerOprate(const LMEvent_OnPlalyerOprate&) {
  if (!CGameBoot::IsLobbyState()) return eventPassedOn;
  // As in OpenTask(), what the window needs is set before it opens.
  GameEventNpc_Module::GetModule().GetModuleData().panel_OpenType = E_TAnimalTask;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_GameEventNpcPanel);
  return eventConsumed;
}
