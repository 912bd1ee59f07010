/*
 * Fills the window at the end of a run from the event that GameOver_Module keeps, animates it and
 * hands over the reward. OnOpen() resets the state, computes and stores the reward, starts the
 * icons' routines and notes the time; Update() derives the flag's place from that time. Both
 * buttons end in OnBtnDraw(), which sends the items and leaves the battle, with isCollected as the
 * guard against sending them twice. OnClose() claims the stored reward and ends the pause that
 * OnOpen() began.
 */
#include "run/game_over.h"

#include <algorithm>

#include "battle/world/game_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/services/ads.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "resources/resource_manager.h"
#include "run/leave_battle.h"
#include "run/run_earnings.h"
#include "shell/app/common_function.h"
#include "shell/app/sound_mgr.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"

// An id without a row hides the picture, but a count is still written. Show(id, 3) writes "x3";
// Show(id) writes nothing.
void GameOverIcon::Show(int id, int count) {
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(id);
  itemIcon->GetNode().SetActive(bool(item));
  const bool hasCount = count > 0;
  txtCount->text = hasCount ? Format("x{0}", count) : "";
  if (!item) return;
  // Without a count, as for weapons, the background stays as the template has it.
  if (hasCount) MarlGameViewMgr::SetQualityFrame(itemIconBG.Get(), item->iQuality);
  // If no sprite is found, the picture that was there before stays.
  if (const auto sprite = MarlGameViewMgr::GetItemIcon(item->sIcon)) itemIcon->sprite = sprite;
}

// --- the window

void GameOver_Panel::OnInitialize() {
  modelCtrl->viewType = ModelViewType::ShowByRenderTexture;
  for (const auto* const counter : {&KillCountCtrl, &GoldCountCtrl, &GCoinCountCtrl}) (*counter)->Init();
  btnDraw->onClick = [this] { OnBtnDraw(); };
  btnDoubleDraw->onClick = [this] { OnBtnDoubleDraw(); };
  roleRotation->DragCallback.Add({this, &GameOver_Panel::OnDrag});
  for (const auto* const list : {&transWeapons, &transItems}) UseGridLayout(**list);
  InitStageGrids();
}

// The weapon in the hero's hand comes first. If he carries another one of its kind, that is shown, too.
static std::vector<int> WeaponsToShow(const LMEvent_OnGameOver& run) {
  std::vector<int> weapons;
  for (const WeaponViewData& weapon : run.weapons) weapons.push_back(weapon.ID);
  // Erases one entry at most, so a second weapon with the same ID survives: 7, 9, 7 with 7 in hand
  // becomes 7, 7, 9. A weapon in hand that the list lacks is still put first.
  const auto inHand = std::ranges::find(weapons, run.curWeapon.ID);
  if (inHand != weapons.end()) weapons.erase(inHand);
  weapons.insert(weapons.begin(), run.curWeapon.ID);
  return weapons;
}

void GameOver_Panel::OnOpen() {
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // the ad for btnDoubleDraw

  // The battle stands still behind the window. The camera shows the figure of the hero.
  CSoundMgr::Instance().MPauseMusic();
  if (UIModelMgr* const figures = UIModelMgr::Instance()) figures->SetCameraActive(true, this);
  GameMgr::SetPauseGame(true, this);

  // If the same panel is opened again, an isCollected left from the last run would block both
  // buttons, and beanTimes could still be 2.
  isCollected = false;
  earnedBeans = 0;
  beanTimes = 1;
  const auto& run = GameOver_Module::gameoverEvt;
  if (!run) return Diagnostic::Error("[GameOver_Panel] gameoverEvt == null");
  OutBPItems = run->OutBPItems;
  gameover_Title->text = run->bWin ? "胜利" : "游戏结束";  // "victory", "game over"
  victoryEffect->SetActive(run->bWin);
  // Sets earnedBeans, which OnBtnDraw() sends later.
  UpdateStatusPanel(*run);
  UpdateRoleModel(run->bWin);
  // The two routines run side by side, so items and weapons fill their rows at the same time.
  Run(UpdateItemPanel(StacksOf(*run, GameOver_Module::Count)));  // Count: ad tickets
  Run(UpdateWeaponPanel(WeaponsToShow(*run)));
  // Starts the clock of the track: Update() measures from here how far the flag has come.
  openedAt = Time::Now();
  reachedStage = battleStatus.curMapIndex;
  // Differs from a count of 0 passed stages, so the first ShowTrack() sets colors and text even if
  // the flag has passed none.
  shownStages = -1;
}

void GameOver_Panel::OnClose() {
  Earnings_Module::GetModule().ClaimStoredReward();  // if the player hasn't collected it
  weapons.Clear();
  items.Clear();
  for (const auto* const counter : {&KillCountCtrl, &GoldCountCtrl, &GCoinCountCtrl}) (*counter)->OnClose();
  modelCtrl->Reset();
  GameMgr::SetPauseGame(false, this);
  // Comes last because the return skips the rest: without a manager of figures, the reward, the
  // lists and the pause are already dealt with.
  UIModelMgr* const figures = UIModelMgr::Instance();
  if (!figures) return;
  figures->HideAllModels();
  figures->SetCameraActive(false, this);
}

// aliveTime is the raw form of a fixed-point number; Floor() drops the started second, so 75.9 s
// is shown as 75 s.
void GameOver_Panel::UpdateStatusPanel(const LMEvent_OnGameOver& run) {
  txtTime->text = TimeUtil::ConvertSecsToTimeString(FP::FromRaw(battleStatus.aliveTime).Floor());
  GoldCountCtrl->StartAnimation(run.Golds);
  KillCountCtrl->StartAnimation(run.KillMonster);
  // Needs the stage as well as the event, because the beans depend on how far the run went.
  earnedBeans = BeansOf(run, battleStatus.curMapIndex);
  GCoinCountCtrl->StartAnimation(earnedBeans);
  // ClaimStoredReward() in OnClose() relies on this: it covers a player who closes the window
  // without collecting.
  StoreReward(run);
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_GAME_COUNT_GOLD, run.Golds);
}

void GameOver_Panel::UpdateRoleModel(bool bWin) {
  constexpr int defaultHero = 1001;
  // Without a selected role the figure is ModelPrefab/Hero/entity1001.
  const auto& role = RoleEditing_Module::GetModule().GetModuleData().currSelectRole;
  modelCtrl->Initialize(Format("ModelPrefab/Hero/entity{0}", role ? role->iRoleID : defaultHero));
  modelCtrl->SetRoleAnimation(bWin ? "Victory" : "Defeat");
}

static constexpr double iconDelaySeconds = 0.15;

// Takes the list by value: the routine goes on after OnOpen() has returned, when a reference to
// its temporary list would dangle. The icons appear at about 0, 0.15 and 0.3 s and so on.
Routine GameOver_Panel::UpdateItemPanel(std::vector<PropData> stacks) {
  for (const PropData& item : stacks) {
    items.Add().Show(item.IiD, item.Numebr);
    co_await Seconds(iconDelaySeconds);
  }
}

Routine GameOver_Panel::UpdateWeaponPanel(std::vector<int> carried) {
  for (const int id : carried) {
    weapons.Add().Show(id);
    co_await Seconds(iconDelaySeconds);
  }
}

// --- the track with the stages of the run

// The place where the track begins, the step from stage to stage, and the flag's offset. The flag's height is counted
// from 0 and not from the track's -40, so the flag is 90 units above its stage.
static constexpr Vector2 m_stageGridPivot{-420, -40}, m_stageGridSize{60, 40}, m_stageFlagOffset{0, 50};

void GameOver_Panel::InitStageGrids() {
  constexpr int theme = 1, floorTile = 10101;
  const auto ground = ResourceManager::Load<Sprite>(CommonFunction::GetMapSpritePathById(theme, floorTile));
  for (std::size_t i = 0; i < bg.size(); ++i) bg[i].sprite = ground;
  for (int stage = 1; stage <= StageTrack::count; ++stage) {
    // Stage 1 has x = -420 + 0 * 60 = -420, stage 3 has x = -420 + 2 * 60 = -300. A height of 1
    // lifts a stage by 40, from y = -40 to 0.
    const Vector2 place = m_stageGridSize * Vector2{float(stage - 1), float(StageTrack::HeightOf(stage))};
    stageGrids[std::size_t(stage - 1)].GetNode().Require<Rectangle>().SetAnchoredPosition(m_stageGridPivot + place);
  }
}

// The track is computed anew from the time since opening and not moved step by step, so a slow
// frame can't make the flag lag behind.
void GameOver_Panel::Update() { ShowTrack(StageTrack::At(Time::Now() - openedAt, reachedStage)); }

// Moves the flag. When it reaches a stage, that stage gets its colors, and the last one also gets a circle of light.
void GameOver_Panel::ShowTrack(const StageTrack& track) {
  const Vector2 flag = track.FlagPosition(m_stageGridSize) + Vector2{m_stageGridPivot.x, 0} + m_stageFlagOffset;
  flagObj->Require<Rectangle>().SetAnchoredPosition(flag);
  // The flag moves at each call, but colors, text and light change only with the number of passed
  // stages.
  if (shownStages == track.passedStages) return;
  shownStages = track.passedStages;
  // With 0 passed stages, the text and the light's place use stage 1; otherwise the index stage -
  // 1 below would be -1.
  const int stage = std::max(track.passedStages, 1);
  m_flagText->text = Format("{0}-{1}", StageTrack::Chapter(stage), StageTrack::Layer(stage));
  const Ref<Material> gray = CButtonVok::GrayMaterial();
  for (int i = 0; i < StageTrack::count; ++i)
    stageGrids[std::size_t(i)].material = i < track.passedStages ? nullptr : gray;
  // The light goes on at the last stage reached, or at the end of the track if the run went
  // further. The first condition keeps it off when both numbers are 0.
  circleLightObj->SetActive(track.passedStages > 0 && track.passedStages == std::min(reachedStage, StageTrack::count));
  // Local positions can be copied here because the light and the stages have the same parent,
  // transProgess.
  circleLightObj->local.position = stageGrids[std::size_t(stage - 1)].GetNode().local.position;
}

// --- collecting

void GameOver_Panel::OnBtnDraw() {
  if (isCollected) return;
  isCollected = true;
  BackPack_Module::GetModule().SendChangeItemReq(CollectedItems(OutBPItems, earnedBeans, beanTimes), OrginType::Battle);
  LeaveBattle();
}

// Doesn't set isCollected, so btnDraw still works until the reward of the ad arrives; whichever
// comes first collects.
void GameOver_Panel::OnBtnDoubleDraw() {
  if (isCollected) return;
  constexpr bool showsTickets = true;
  const auto collectTwice = WhileOpen([this] {
    if (isCollected) return;  // before the ad ended
    // Has to be set before OnBtnDraw(), which reads it. It multiplies the beans, so 30 become 60;
    // OutBPItems stays as it is.
    beanTimes = 2;
    OnBtnDraw();
  });
  ClaimAfterAd(AdSituationEnum::GameOver, collectTwice, showsTickets);
}
