/*
 * Shows a room's events and answers the button presses on them. BindView() takes texts and models
 * from the entity's config rows, and OnPlayerOprate() passes on presses that carry another
 * entity's id. The merchant fills the data of GameEventNpc_Module and opens a window, while the
 * other views show tips through RoomEventView. RandomEventView also plays a clip or an effect of
 * its model once a press reports that the offer was taken, and goes back to rest through delayed
 * calls.
 */
#include "view/objects/event_views.h"

#include "battle/objects/challenge.h"
#include "battle/objects/random_events.h"
#include "battle/objects/traders.h"
#include "config/tables/events.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "shell/events/rooms.h"
#include "ui/framework/app_panel.h"
#include "view/objects/event_npc_module.h"

// --- the merchant

void RoomMerchantView::BindView(Ref<BaseEntity> entity) {
  // The entity is copied and not moved, as the next line still reads it.
  UsableObjectView::BindView(entity);
  const auto* const merchant = dynamic_cast<const RoomMerchant*>(entity.Get());
  if (merchant && merchant->NpcCfg) AddModel(merchant->NpcCfg->sEventModel);
}

bool RoomMerchantView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  const auto* const merchant = dynamic_cast<const RoomMerchant*>(BaseEntSelf.Get());
  if (press.nEntityID != EntID || !merchant) return eventPassedOn;
  auto& data = GameEventNpc_Module::GetModule().GetModuleData();
  // The player's second press may have been on its way while he chose.
  const bool isDone = data.bargainedWith == EntID;
  // A press by another player's hero is consumed too, but opens nothing here.
  if (isDone || !IsOwnHero(press.PlayerUin)) return eventConsumed;
  // This replaces the whole data, so bargainedWith is 0 again and panel_OpenType is back to the
  // merchant. It has to come before ShowWindow(), so that the window finds this merchant's data.
  data = {.NpcCfg = merchant->NpcCfg, .EventEntityID = EntID, .posEntity = merchant->Position()};
  App_Panel::Instance().ShowWindow(PanelType::WindowID_EventNpc);
  return eventConsumed;
}

// --- events with tips

void RoomEventView::OnShowName(const LMEvent_MapItemShowName& event) {
  UsableObjectView::OnShowName(event);
  // Only an event that shows this entity's own name hides the tips.
  if (event.entityID == EntID && event.bShow) SetTipsShow(false);
}

bool RoomEventView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  if (press.nEntityID != EntID) return eventPassedOn;
  ShowTipsIfOwnPress(press);
  return eventConsumed;
}

// --- booths

void BoothSaleView::BindView(Ref<BaseEntity> entity) {
  UsableObjectView::BindView(std::move(entity));
  CreateTips();
}

// The description of one of the sales, by chance.
std::string BoothSaleView::GetTips() const {
  const auto* const booths = dynamic_cast<const BoothSale*>(BaseEntSelf.Get());
  // Without sales there is no index to draw, so the tips are empty.
  if (!booths || booths->event_Custom_Angels.empty()) return {};
  const auto& sales = booths->event_Custom_Angels;
  // Drawn anew in each call, so two calls may return different descriptions.
  const auto index = std::size_t(CGameBoot::Randoms().Next(0, int(sales.size())));
  return std::string(sales[index]->sDesc);
}

bool BoothSaleView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  const bool isForOtherObject = press.nEntityID != EntID;
  // A press on another object closes these tips while this name is shown. The base then passes the
  // press on, since the id differs.
  if (isForOtherObject && IsNameShown()) SetTipsShow(false);
  return RoomEventView::OnPlayerOprate(press);
}

// --- the wheel, the well and others

static constexpr const char* parcelAtRest = "Skill01";  // a clip

void RandomEventView::BindView(Ref<BaseEntity> entity) {
  const auto* const event = dynamic_cast<const RandomEvent*>(entity.Get());
  if (event) event_Custom_Turn = event->event_Custom_Turn;  // before the base's BindView(), which shows the name
  UsableObjectView::BindView(std::move(entity));
  CreateTips();
  Listen({LMEvent_SkillBtnPressTick::Key});
  // Without a row the view has neither model nor animation, and its name and tips are empty.
  if (!event_Custom_Turn) return;
  const Node* const model = AddModel(event_Custom_Turn->sEventModel);
  if (!model) {
    return Diagnostic::Error("[CRoomObjGoodView10703] BindView Error:{0}", event_Custom_Turn->sEventModel);
  }
  const auto animations = model->GetAllBelow<ClipPlayer>();
  if (animations.empty()) return;
  animation = animations[0];
  // The effect is looked up beside the animated node, below their common parent. It may be
  // missing, which ShowEffect() allows for.
  effect = animation->GetNode().Parent()->FindChild("Effect");
  ShowEffect(false);
  if (event_Custom_Turn->iMapEntityID != RandomEvent::Parcel) return;
  animation->defaultClip = parcelAtRest;  // it plays again when a fight that has hidden the room is over
  PlayClip(parcelAtRest);
}

std::string RandomEventView::GetShowName() const {
  return event_Custom_Turn ? std::string(event_Custom_Turn->sTitle) : "";
}

std::string RandomEventView::GetTips() const {
  if (!event_Custom_Turn) return {};
  const TEvent_Custom_Turn& row = *event_Custom_Turn;
  // Booths show no price, whatever iPrices holds. For the others, a price of 50 adds a coloured 50
  // after the description, and a price of 0 adds nothing.
  const bool isFree = row.iMapEntityID == RandomEvent::Booths || row.iPrices < 1;
  return isFree ? std::string(row.sDes) : Format("{0} <color=#FFB600FF>{1}</color>", row.sDes, row.iPrices);
}

void RandomEventView::OnPressReply(int code) {
  if (code == OfferingObject::NotEnoughGold) Say("金币数量不足！");  // "not enough gold!"
}

bool RandomEventView::OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) {
  const bool hasPaid = press.nEntityID == EntID && press.IndexOprate == OfferingObject::OfferTaken;
  // There is no check for the own hero here, so the model also gives its gift when another player
  // has paid.
  if (hasPaid) PlayGift();
  return RoomEventView::OnPlayerOprate(press);
}

void RandomEventView::PlayGift() {
  // This guards the row as well: BindView() sets the animation only after it has found a row.
  if (!animation) return;
  // Kinds without a case, such as Booths, play nothing.
  switch (event_Custom_Turn->iMapEntityID) {
    case RandomEvent::Wheel: return Play({.clip = "Skill02", .effectDelay = 0});
    case RandomEvent::Weapons: return Play({.clip = "Skill01", .effectDelay = 0});
    case RandomEvent::Well: return PlayWell();
    case RandomEvent::Shrine: return Play({.clip = "Skill01", .effectDelay = 0.6});
    case RandomEvent::Parcel: return Play({.clip = "Skill02", .effectDelay = {}, .clipAtRest = parcelAtRest});
  }
}

// The later steps here are delayed calls and not a routine, because routines end when a fight hides the room.
void RandomEventView::Play(const Gift& gift) {
  // The clip starts at once, also when the effect has to wait. If the Shrine's clip takes 2 s, the
  // effect appears after 0.6 s and both end after 2.6 s, so the effect is visible for 2 s. A
  // missing clip counts as 0 s.
  const double length = PlayClip(gift.clip), effectDelay = gift.effectDelay.value_or(0);
  if (effectDelay > 0) {
    CallLater("effect", effectDelay, [this] { ShowEffect(true); });
  } else if (gift.effectDelay.has_value()) {  // 0, and not empty
    ShowEffect(true);
  }
  // The gift is a temporary that is gone when this call runs, so the pointer to the clip's name is
  // captured by value. The names are literals, which stay valid.
  CallLater("rest", effectDelay + length, [this, clipAtRest = gift.clipAtRest] {
    PlayClip(clipAtRest);
    ShowEffect(false);
  });
}

void RandomEventView::PlayWell() {
  constexpr double duration = 2;  // s
  ShowEffect(true);
  CallLater("rest", duration, [this] {
    ShowEffect(false);
    // The animation is checked again, as the model may have gone during the delay.
    Node* const glow = animation ? animation->GetNode().Parent()->FindChild("Eff_Loop") : nullptr;
    if (glow) glow->SetActive(false);  // the well gives something only once
  });
}

double RandomEventView::PlayClip(const char* clip) {
  const auto* const state = animation ? animation->Find(clip) : nullptr;
  // If the clip is missing, the current one goes on, and Play() gets a length of 0.
  if (!state) return 0;
  animation->Play(clip);
  return state->Length();
}

void RandomEventView::ShowEffect(bool show) {
  if (effect) effect->SetActive(show);
}

// --- a challenge

void MonsterChallengeView::BindView(Ref<BaseEntity> entity) {
  const auto* const event = dynamic_cast<const MonsterChallenge*>(entity.Get());
  const auto task = event ? event->event_Custom_Task : nullptr;
  const auto texts = Split(task ? task->sDesc : "", '|');  // "name|answer to a press"
  // Both parts are needed: "Trial|Fight!" gives the name "Trial" and the tips "Fight!", while a
  // text without a separator leaves both empty. They are set before the base's BindView(), as that
  // shows the name.
  if (texts.size() > 1) sName = texts[0], sTips = texts[1];
  UsableObjectView::BindView(std::move(entity));
  CreateTips();
  if (task) AddModel(task->sEventModel);
}
