/*
 * Shows trees and ores, the blows they take, and what the hero says when he can't gather them.
 * TreeOrOreView sets up the events, the shaking and the label, and its subclasses choose the
 * models and effects. A blow comes through HandleEvent() to OnToolHit(), which calls ShowBlow() or
 * ShowLastBlow() of the subclass. The refusal of a press ends in OnPressReply().
 */
#include "view/objects/tree_views.h"

#include "battle/objects/trees_and_ores.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "core/framework/resource_mgr.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "view/marl_game_view_mgr.h"

void TreeOrOreLabel::Init(const std::string& name, BaseEntityView& view) {
  objShow = &view;
  Text_Name->text = name;
}

// --- trees and ores

void TreeOrOreView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  Listen({LMEvent_GoodBreakStateChange::Key, LMEvent_MapItemShowName::Key, LMEvent_SkillBtnPressTick::Key});
  shaker->SetController(ResourceMgr::LoadRes<AnimationController>("animator/FellGoodCtrl"));
  // The animator stays off until OnToolHit() needs it for the first blow.
  shaker->SetEnabled(false);
  auto* const label = AddLabel<TreeOrOreLabel>("Prefab/Map/Goods/Fell_Name");
  // The events are registered above, so a tree without a label still reacts to blows.
  if (!label) return Diagnostic::Error("{0} has no name label", entity->IDType);
  const auto* const resource = dynamic_cast<const TreeOrOre*>(entity.Get());
  if (resource && resource->good_cfg) label->Init(std::string(resource->good_cfg->sNotes), *this);
  mNameCtrl = label;
  SetNameShow(false);
}

bool TreeOrOreView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() == LMEvent_GoodBreakStateChange::Key) return OnToolHit(event.As<LMEvent_GoodBreakStateChange>());
  return ObjectView::HandleEvent(event);
}

bool TreeOrOreView::OnToolHit(const LMEvent_GoodBreakStateChange& event) {
  // The event names one entity, so views of others pass it on until the right one consumes it.
  if (event.entityID != EntID) return eventPassedOn;
  const int blowsLeft = event.curBlood;
  // With 2 or 1 left, the model shakes. At 0 or below it breaks, without the shaking.
  if (blowsLeft < 1) {
    ShowLastBlow();
  } else {
    shaker->SetEnabled(true);
    shaker->Play("tree_ani");
    ShowBlow();
  }
  return eventConsumed;
}

// The fixed codes are compared before the table is asked, so 1, 3 and 4 are never taken as ids of
// items. A code that the table doesn't know makes the hero say nothing.
void TreeOrOreView::OnPressReply(int code) {
  enum { NeedsAxe = 1, CannotBeTaken = 3, NeedsPickaxe = 4 };   // other codes are the id of the tool that is needed
  constexpr const char* needs = "我可能需要一把{0}才行！";      // "I may need a …!"
  if (code == NeedsAxe) return Say(Format(needs, "斧头"));      // "axe"
  if (code == NeedsPickaxe) return Say(Format(needs, "稿子"));  // "pickaxe"
  if (code == CannotBeTaken) return Say("无法采集");            // "this can't be gathered"
  const auto tool = CDTMgr::Instance().DT_Item.GetItemByID(code);
  if (tool) Say(Format(needs, tool->sName));
}

// --- a tree

void FellableTreeView::BindView(Ref<BaseEntity> entity) {
  TreeOrOreView::BindView(std::move(entity));
  SetBroken(false);
}

// Both models are switched in each call, so the result doesn't depend on what was visible before.
void FellableTreeView::SetBroken(bool isBroken) {
  ObjTree->SetActive(!isBroken);
  ObjTree_Dead->SetActive(isBroken);
}

void FellableTreeView::ShowBlow() {
  MarlGameViewMgr::Get().EffPlayByPath("Effect/Prefab/Map/Goods/TreeHitted", GetNode().WorldTransform().position);
}

void FellableTreeView::ShowLastBlow() {
  SetBroken(true);
  MarlGameViewMgr::Get().EffPlayByPath("Effect/Prefab/Map/Goods/TreeDead", GetNode().WorldTransform().position);
}

// --- an ore

void MineableOreView::BindView(Ref<BaseEntity> entity) {
  // The entity is passed on without a move, because it is still needed below.
  TreeOrOreView::BindView(entity);
  const auto* const ore = dynamic_cast<const TreeOrOre*>(entity.Get());
  if (!ore || !ore->good_cfg) return Diagnostic::Error("CRoomObjGoodView10304 error");
  // The model is put below Obj, so SetBroken() hides it together with that node.
  AddObject(std::string(ore->good_cfg->sModelPath), *Obj);
  SetBroken(false);
}

void MineableOreView::SetBroken(bool isBroken) {
  Obj->SetActive(!isBroken);
  Obj_Dead->SetActive(isBroken);
}

// Unlike the effects of a tree, which get a path and a position, these are played by number and
// also take over the node's rotation.
static void PlayEffectAt(const Node& node, int effect) {
  constexpr float ownScale = 0;
  const Transform world = node.WorldTransform();
  MarlGameViewMgr::Get().EffPlay(effect, world.position, world.rotation, ownScale);
}

void MineableOreView::ShowBlow() {
  constexpr int hitEffect = 4000215;
  PlayEffectAt(GetNode(), hitEffect);
}

void MineableOreView::ShowLastBlow() {
  constexpr int breakEffect = 4000216;
  SetBroken(true);
  PlayEffectAt(GetNode(), breakEffect);
}
