#include "view/objects/npc_views.h"

#include "battle/entity/player.h"
#include "battle/objects/cage.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/townspeople.h"
#include "battle/objects/weighted_choice.h"
#include "config/cells.h"
#include "config/common_text.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/events.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "shell/app/common_function.h"
#include "shell/app/game_boot.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/box_model.h"

// --- people

static int NpcEventID(const BaseEntity* entity) {
  const auto* const person = dynamic_cast<const Townsperson*>(entity);
  return person ? person->NpcEventID() : 0;
}

void TownspersonView::BindView(Ref<BaseEntity> entity) {
  UsableObjectView::BindView(entity);
  CreateTips();
  Listen({LMEvent_SkillBtnPressTick::Key, LMEvent_L2M_CreateNPCView::Key});
  const auto figure = CDTMgr::Instance().DT_Character_Char.GetItemByID(NpcEventID(entity.Get()));
  if (figure && AddModel(figure->sModelID)) YellLater();
}

std::string TownspersonView::GetShowName() const {
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(NpcEventID(BaseEntSelf.Get()));
  return row ? std::string(row->sRoleName) : "";
}

// A delayed call and not a routine, which would end when a fight hides his room.
void TownspersonView::YellLater() {
  constexpr double pause = 10;  // s
  CallLater("yell", pause, [this] { Yell(); });
}

void TownspersonView::Yell() {
  const auto bodies = GetNode().GetAllBelow<ClipPlayer>(true);
  if (bodies.empty()) {
    Diagnostic::Error("没有动画组件{0}", GetNode().name);  // "no animation component"
    return YellLater();
  }
  constexpr const char* yell = "Skill01";  // a clip
  const Weak<ClipPlayer> body = bodies[0];
  const auto* const state = body->Find(yell);
  body->Play(yell);
  CallLater("yell", state ? state->Length() : 0, [=, this] {
    if (body) body->Play("Idle");
    YellLater();
  });
}

// One of the lines that belong to the offer, by chance.
std::string TownspersonView::GetTips() const {
  if (!event_Custom) return {};
  struct Line {
    int dialogID, weight;
  };
  std::vector<Line> lines;
  for (const auto& fields : CellEntries(event_Custom->sDialogID, 2)) lines.push_back({fields[0], fields[1]});
  const Line* const line = ChooseByWeight(lines, &Line::weight, CGameBoot::Randoms().Next(0, 10000));
  const auto row = DataTableMgr::Instance().Find<TNPCDialog>(line ? line->dialogID : 0);
  return row ? std::string(row->sContent) : "";
}

void TownspersonView::ResetTips() {
  if (mTips) mTips->Init(GetTips(), *this, price);
}

bool TownspersonView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() != LMEvent_L2M_CreateNPCView::Key) return UsableObjectView::HandleEvent(event);
  CreatePreview(event.As<LMEvent_L2M_CreateNPCView>());
  return eventPassedOn;  // the event may be for another person
}

void TownspersonView::OnShowName(const LMEvent_MapItemShowName& event) {
  UsableObjectView::OnShowName(event);
  if (event.entityID != EntID || !event.bShow) return;
  event_Custom = event.offer;
  price = event.price;
  ResetTips();
  SetTipsShow(false);
}

bool TownspersonView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return eventPassedOn;
  ShowTipsIfOwnPress(press);
  UpdatePreview();  // the person may have given away what he had
  return eventConsumed;
}

void TownspersonView::OnPressReply(int code) {
  switch (code) {
    case OfferingObject::NotEnoughGold: return Say("你的金币呢？");          // "where is your gold?"
    case OfferingObject::NotFriends: return Say("小伙伴未结识！");           // "we aren't friends yet!"
    case OfferingObject::PartIsInstalled: return Say("你的武器已经有配件");  // "your weapon has a part already"
    case OfferingObject::PartDoesNotFit: return Say("这把武器已经很强了");   // "this weapon is strong already"
    case OfferingObject::NoWeapon: return Say("你的武器呢？");               // "where is your weapon?"
    case OfferingObject::NoPart: return Say("高级武器无法改造！");           // "such a good weapon can't be changed!"
    case OfferingObject::Modified: return Say("改造完成！");                 // "done!"
  }
}

// --- the picture of his offer

void TownspersonView::CreatePreview(const LMEvent_L2M_CreateNPCView& event) {
  if (event.EntityID != EntID || RewardPreview) return;
  RewardPreview = AddLabel<OfferPictureLabel>("Prefab/Map/Goods/Event_Rwd_Preview");
  if (!RewardPreview) return;
  RewardPreview->Init(event.giftIcon, *this);
  UpdatePreview();
}

void TownspersonView::SetNameShow(bool show) {
  UsableObjectView::SetNameShow(show);
  UpdatePreview();
}

void TownspersonView::SetTipsShow(bool show) {
  UsableObjectView::SetTipsShow(show);
  UpdatePreview();
}

void TownspersonView::UpdatePreview() {
  if (!RewardPreview) return;
  const auto* const person = dynamic_cast<const UsableObject*>(BaseEntSelf.Get());
  const bool hasOffer = person && person->bEnableOprate;
  const bool isCovered = IsNameShown() || AreTipsShown();
  RewardPreview->GetNode().SetActive(hasOffer && !isCovered && GetNode().IsActive());
}

// A fight in another room hides this person. The picture isn't part of the room, so it has to be hidden, too.
void TownspersonView::SetActive(bool active) {
  UsableObjectView::SetActive(active);
  UpdatePreview();
}

// --- a box

static Row<TBoxItem> ContentOf(const BaseEntity* entity) {
  const auto* const box = dynamic_cast<const RewardBox*>(entity);
  return box ? box->boxItem : nullptr;
}

void RewardBoxView::BindView(Ref<BaseEntity> entity) {
  const auto content = ContentOf(entity.Get());
  if (!content) {
    BaseEntityView::BindView(std::move(entity));
    return Diagnostic::Error("[CRoomObjGoodView10800] boxItem == null");
  }
  UsableObjectView::BindView(std::move(entity));
  Animat = LidOf(AddObject(std::string(content->sBoxModel), *meshparent));
  GetNode().local.rotation = {};
}

std::string RewardBoxView::GetShowName() const {
  const auto content = ContentOf(BaseEntSelf.Get());
  return content ? std::string(content->sDesc) : "";
}

bool RewardBoxView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  constexpr int openingSound = 20029;
  if (press.nEntityID != EntID) return eventPassedOn;
  if (Animat) {
    CSoundMgr::Instance().MPlaySound(openingSound, GetNode().WorldTransform().position);
    Animat->Play("open");
  }
  return eventConsumed;
}

// --- a cage

void PrisonerCageView::BindView(Ref<BaseEntity> entity) {
  UsableObjectView::BindView(std::move(entity));
  meshparent->SetActive(true);
  effectparent->SetActive(false);
}

// In a team, a cage may belong to one player. Then only he may open it, and only his device shows the question.
bool PrisonerCageView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return eventPassedOn;
  const auto* const cage = dynamic_cast<const PrisonerCage*>(BaseEntSelf.Get());
  const bool hasOwner = cage && MarlGameViewMgr::Get().IsTeam && cage->OwnerPlayerID >= 0;
  if (hasOwner && !IsOwnHero(press.PlayerUin)) return eventPassedOn;
  if (hasOwner && press.PlayerUin != cage->OwnerPlayerID) {
    FloatTipsManager::Show("不可操作");  // "you can't do this"
    return eventConsumed;
  }
  AskPlayer();
  return eventConsumed;
}

// Closes the question if another player has opened the cage meanwhile.
void PrisonerCageView::OnDestroy() {
  App_Panel::Instance().RemoveQuestion(question);
  UsableObjectView::OnDestroy();
}

void PrisonerCageView::AskPlayer() {
  App_Panel& panels = App_Panel::Instance();
  panels.RemoveQuestion(question);
  question =
      panels.ShowSceneQuestion("", CommonText(ECommonText::eText_2200000), [cage = Weak<PrisonerCageView>(this)] {
        if (cage) cage->Open();
      });
}

void PrisonerCageView::Open() {
  X2LBridge::Post(MLEvent_ReleaseNPC{.ID = EntID});
  effectparent->SetActive(true);
  constexpr double delay = 1;  // s
  CallLater("vanish", delay, [this] { meshparent->SetActive(false); });
}
