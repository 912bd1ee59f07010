// From map to map until the run is won: chooses the next map and its theme, and takes the heroes there.
#include <algorithm>

#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/game_mgr.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/levels.h"
#include "core/log/diagnostic.h"
#include "shell/events/battle.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

static constexpr const char *LobbyMapName = "Level1_M_3_0000", *TutorialMapName = "Level1_M_1_0000";
static constexpr int mapsPerStage = 5;

int CMapMgr::CurStage() const { return (CurMapIndex - 1) / mapsPerStage + 1; }
int CMapMgr::CurLayer() const { return CurMapIndex % mapsPerStage != 0 ? CurMapIndex % mapsPerStage : mapsPerStage; }

// Draws the map for CurMapIndex by chance. The first map of a stage also draws the theme for the whole stage.
void CMapMgr::ResetMap() {
  if (BattleContext::Get().isTutorial && !IsTutorialFinished) {
    MapName = TutorialMapName;
    return X2MBridge::Send_LMEvent_MapChangeTheme(1);
  }
  const auto row = CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(CurMapIndex);
  RandomMgr& random = RandomMgr::Get();
  auto names = row ? MapNames(row->sRoomIDs) : std::vector<std::string>();
  // The tables may come from a newer version, with maps that this client doesn't have. If none is left, MapName stays,
  // and the heroes play the last map again.
  std::erase_if(names, [](const std::string& name) {
    return ConfigMgr::Get().LoadTmxStr(GetMapPath(name, GameMgr::Get()->GameData().ChapterStage())).empty();
  });
  if (onlyMap) names = {*onlyMap};
  const auto isPassed = [this](const std::string& name) {
    return std::ranges::find(PassedMapNames, name) != PassedMapNames.end();
  };
  if (!names.empty()) {
    const bool mayRepeat = std::ranges::all_of(names, isPassed);
    do { MapName = names[std::size_t(random.Range(0, int(names.size())))]; } while (!mayRepeat && isPassed(MapName));
    PassedMapNames.push_back(MapName);
  }
  if (!BattleContext::Get().InBattle()) MapName = LobbyMapName;  // the town
  if (CurMapIndex % mapsPerStage != 1 || !row) return;           // not the first map of a stage
  const auto themes = CellNumbers(row->sTheme, '|');
  if (themes.empty()) return;
  ThemeID = themes[std::size_t(random.Range(0, int(themes.size())))];
  X2MBridge::Send_LMEvent_MapChangeTheme(ThemeID);
}

void CMapMgr::GotoNextMap(bool bInitGame) {
  if (bInitGame || !BattleContext::Get().InBattle()) return GotoNextMapInternal(bInitGame);
  constexpr FP vanishing = 0.7_fp;  // s
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    player->SetFlashShow(false, vanishing);
    if (CWeaponComp* const arms = player->WeaponComp.Get()) arms->ExitAttack(arms->GetCurWeaponData().Get());
    if (player->AnimComp->IsAttacking()) player->AnimComp->ForceState("Idle");
  }
  // A timer of the world, and not of a hero: he may leave the game meanwhile, and the others still have to get on.
  TimerSystem::Get()->AddDelayToTrrgger(
      [this](FP) {
        if (BattleContext::Get().isTeamBattle && WorldMgr::Get()->AllPlayerIsDead()) return;  // they have just lost
        GotoNextMapInternal(false);
      },
      vanishing);
}

void CMapMgr::GotoNextMapInternal(bool bInitGame) {
  const bool isLast = CurMapIndex == CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;
  if (isLast || (onlyMap && CurMapIndex > 0)) {
    // The tables have no levels. Without this test, the run would be won before it begins.
    if (bInitGame) return Diagnostic::Error("GotoNextMap: there is no level {0}", CurMapIndex + 1);
    return OnRunWon();
  }
  X2MBridge::Send_LMEvent_ShowLoading(true);
  ++CurMapIndex;
  ResetMap();
  if (bInitGame) {
    OnGotoNextRoom();
  } else {
    GotoNextRoom = true;  // FrameTick builds it
  }
}

void CMapMgr::FrameTick() {
  if (std::exchange(GotoNextRoom, false)) OnGotoNextRoom();
}

void CMapMgr::OnGotoNextRoom() {
  ClearMap();
  LMEvent_GotoNextMap event{.MapTitle = ""};
  if (const auto row = CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(CurMapIndex)) {
    event.MapName = row->sRoomID;  // for the screen, such as "2-1". The title below depends on the theme
    const auto notes = CDTMgr::SpliteStrToString(row->sNotes, '|');
    const auto themes = CellNumbers(row->sTheme, '|');
    const auto theme = std::ranges::find(themes, ThemeID);
    const std::size_t note = theme != themes.end() ? std::size_t(theme - themes.begin()) : 0;
    if (note < notes.size()) event.MapTitle = notes[note];
  }
  X2MBridge::Post(std::move(event));
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) {  // on all devices alike
    if (player->WeaponComp) player->WeaponComp->OnGotoNextMap();
  }
  CreateMap();
}

void CMapMgr::OnRunWon() {
  LMEvent_OnGameOver event;
  if (Player* const host = WorldMgr::Get()->EntHost()) {
    event = host->BuildGameOverEvent(true);
    event.Items = host->BattleData().WithUnconfirmedItems().GainedItems(true);
  }
  event.bWin = true;
  X2MBridge::Post(std::move(event));
}
