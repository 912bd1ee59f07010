/*
 * Builds the visible bodies of monsters, assists and traps, and lists which class each template
 * path gets. Loading a registered path gives a node, and the id at the end of its name decides
 * whether it gets a view or is destroyed. BindView() later ties an entity to that view, adds the
 * model and calls NotifyBound() after that. The view of an animal also borrows a label from a pool
 * and gives it back in UnbindView().
 */
#include "view/creatures/creature_views.h"

#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "platform/text.h"
#include "view/creatures/eco_monster_label.h"
#include "view/entity_templates.h"
#include "view/marl_game_view_mgr.h"

// Gives 1, the model's own size, if the row is missing or its cell can't be read as a number.
static float BodyScale(int id) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(id);
  return row ? ParseFloat(row->sBodyScale).value_or(1) : 1;
}

// --- monsters

void MonsterView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  // Entity 110001 gets "ModelPrefab/Monster/110001_01". The result is ignored: a monster without a
  // model is still bound.
  MakeModel(Format("ModelPrefab/Monster/{0}_01", entity->IDType), BodyScale(entity->IDType));
  NotifyBound();
}

void EcoMonsterView::BindView(Ref<BaseEntity> entity) {
  GetNode().local.scale = {1, 1, 1};  // the animal that had this view before may have shrunk when it was tamed
  MonsterView::BindView(entity);
  CreateEcoMonsterUICtrl();
  if (UICtrl) UICtrl->Init(*this, entity->IDType);
}

void EcoMonsterView::CreateEcoMonsterUICtrl() {
  MarlGameViewMgr& views = MarlGameViewMgr::Get();
  const Weak<PoolLease> label = views.ObjCache().Get("Prefab/Food/ecomonster_ui");
  if (!label) return;
  label->GetNode().SetParent(views.UIRoot_Common());
  // A pooled label may still have the place and size of its last use.
  label->GetNode().local = {};
  UICtrl = label->GetNode().Get<EcoMonsterUICtrl>();
}

void EcoMonsterView::UnbindView() {
  // The label outlives this view, so it has to go back to the pool. After that, SetUICtrl() does
  // nothing until the next binding.
  if (UICtrl) ViewPool::ReturnToPool(UICtrl->GetNode());
  UICtrl = nullptr;
  MonsterView::UnbindView();
}

void EcoMonsterView::SetUICtrl(int iOp, bool bShow) {
  if (UICtrl) UICtrl->SetUI(iOp, bShow);
}

// --- others

void AssistView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(entity->IDType);
  const bool hasModel = row && MakeModel(std::string(row->sModelID), BodyScale(entity->IDType), "FriendView");
  NotifyBound();
  // Without a model and its ModelMask there are no mounts to hang a weapon on.
  if (hasModel) ShowWeapon();
}

void NeutralTrapView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  MakeModel(Format("ModelPrefab/NeutralTrap/{0}_01", entity->IDType), BodyScale(entity->IDType));
  NotifyBound();
}

void WardenShieldView::OnHit() {
  constexpr double duration = 1;  // s
  Node& flash = hitEff->GetNode();
  flash.SetActive(false);  // a flash that is still running starts again
  flash.SetActive(true);
  // Otherwise a second hit after 0.6 s would lose its flash 0.4 s later.
  CancelCalls("flash");  // of an earlier hit
  CallLater("flash", duration, [&flash] { flash.SetActive(false); });
}

// --- the class of each view

static void MakeMonster(Node& root) {
  // The class depends on the id, which RegisterDefaultView() can't express.
  const int id = IdAtEnd(root.name);
  if (!HasCharacter(id))
    root.Destroy();  // there is no such monster
  else if (CMapMgr::GetGoodType(id) == ERoomObjType::MonsterEco)
    root.Add<EcoMonsterView>();
  else
    root.Add<MonsterView>();
}

void RegisterCreatureViews() {
  Assets::AddTemplate("Prefab/Monster/", MakeMonster);
  RegisterWidget<EcoMonsterUICtrl>("Prefab/Food/ecomonster_ui");
  RegisterDefaultView<AssistView, HasCharacter>("Prefab/Assist/");
  RegisterDefaultView<NeutralTrapView, HasCharacter>("Prefab/NeutralTrap/");
  RegisterDefaultView<EntityCompView>("Prefab/Comp/");
  constexpr int shieldOfWarden = 15000705;
  // This path also begins with "Prefab/Comp/", but a path listed by its id comes before the
  // default.
  RegisterView<WardenShieldView>("Prefab/Comp/EntityComp", shieldOfWarden);
}
