// From map to map until the run is won.
//
//   GotoNextMap()          lets the heroes vanish
//   GotoNextMapInternal()  ends the run after the last map. Otherwise shows the loading screen
//   ResetMap()             chooses the next map and its theme
//   FrameTick()            waits for the end of the logic frame
//   OnGotoNextRoom()       replaces the old map by the new one. "Room" in this name, and in GotoNextRoom, is a map
//
// The first map of a run is built at once, without the first and the fourth step.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/objects/pickups.h"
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

static constexpr const char *LobbyMapName = "Level1_M_3_0000", *TutorialMapName = "Level1_M_1_0000";  // Lobby: the town
static constexpr int mapsPerStage = 5;

int CMapMgr::CurStage() const { return (CurMapIndex - 1) / mapsPerStage + 1; }
int CMapMgr::CurLayer() const { return CurMapIndex % mapsPerStage != 0 ? CurMapIndex % mapsPerStage : mapsPerStage; }

// The title of a level. Its row has one for each of its themes. A theme that the row lacks gets the first title. Empty:
// the row has fewer titles than themes.
static std::string TitleOf(const TStage_Level_chapter1& level, int themeID) {
  const auto titles = CDTMgr::SpliteStrToString(level.sNotes, '|');
  const auto themes = CellNumbers(level.sTheme, '|');
  const auto theme = std::ranges::find(themes, themeID);
  const std::size_t index = theme != themes.end() ? std::size_t(theme - themes.begin()) : 0;
  return index < titles.size() ? titles[index] : "";
}

// Draws the map for CurMapIndex by chance. The first map of a stage also draws the theme for the whole stage.
void CMapMgr::ResetMap() {
  if (BattleContext::Get().isTutorial && !IsTutorialFinished) {
    constexpr int tutorialTheme = 1;
    MapName = TutorialMapName;
    return X2MBridge::Send_LMEvent_MapChangeTheme(tutorialTheme);
  }
  const auto row = CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(CurMapIndex);
  RandomMgr& random = RandomMgr::Get();

  // The maps from which to choose. The tables may come from a newer version, with maps that this client doesn't have.
  // If none is left, MapName stays, and the heroes play the last map again.
  auto names = row ? MapNames(row->sRoomIDs) : std::vector<std::string>();
  std::erase_if(names, [](const std::string& name) {
    return ConfigMgr::Get().LoadTmxStr(GetMapPath(name, GameMgr::Get()->GameData().ChapterStage())).empty();
  });
  if (onlyMap) names = {*onlyMap};

  // The map. Each one comes once in a run, unless all of them have been played.
  const auto isPassed = [this](const std::string& name) {
    return std::ranges::find(PassedMapNames, name) != PassedMapNames.end();
  };
  if (!names.empty()) {
    const bool mayRepeat = std::ranges::all_of(names, isPassed);
    do { MapName = names[std::size_t(random.Range(0, int(names.size())))]; } while (!mayRepeat && isPassed(MapName));
    PassedMapNames.push_back(MapName);
  }
  if (!BattleContext::Get().InBattle()) MapName = LobbyMapName;  // nothing here calls this in the town

  // The theme.
  const bool isFirstOfStage = CurMapIndex % mapsPerStage == 1;
  if (!isFirstOfStage || !row) return;
  const auto themes = CellNumbers(row->sTheme, '|');
  if (themes.empty()) return;
  ThemeID = themes[std::size_t(random.Range(0, int(themes.size())))];
  X2MBridge::Send_LMEvent_MapChangeTheme(ThemeID);
}

// Pickups need some seconds to reach a hero, and wait for a dead one until he lives again. But they end with this map,
// so the heroes get them now.
static void GiveLootToHeroes() {
  WorldMgr::Get()->ForEachEntity([](BaseEntity& entity) {
    if (auto* const pickup = dynamic_cast<PickupBase*>(&entity)) pickup->GiveToReceiver();
  });
}

// bInitGame: builds the map at once, as for the first map of a run. Otherwise the heroes vanish first.
void CMapMgr::GotoNextMap(bool bInitGame) {
  if (bInitGame || !BattleContext::Get().InBattle()) return GotoNextMapInternal(bInitGame);
  GiveLootToHeroes();                // not later: in a team, it takes some frames to arrive
  constexpr FP vanishTime = 0.7_fp;  // s
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    player->SetFlashShow(false, vanishTime);
    player->DataEntity->UpdateInvincible(true);  // spikes still come out after the fight
    if (CWeaponComp* const arms = player->WeaponComp.Get()) arms->ExitAttack(arms->GetCurWeaponData().Get());
    if (player->AnimComp->IsAttacking()) player->AnimComp->ForceState("Idle");
  }
  // A timer of the world, and not of a hero: he may leave the game meanwhile, and the others still have to get on.
  TimerSystem::Get()->AddDelayToTrrgger(
      [this](FP) {
        if (BattleContext::Get().isTeamBattle && WorldMgr::Get()->AllPlayerIsDead()) return;  // they have just lost
        GotoNextMapInternal(false);
        if (!GotoNextRoom) return;  // the run is won, and nothing can hurt its heroes any more
        for (Player* const player : WorldMgr::Get()->GetPlayers()) player->DataEntity->UpdateInvincible(false);
      },
      vanishTime);
}

void CMapMgr::GotoNextMapInternal(bool bInitGame) {
  const bool isLast = CurMapIndex == CDTMgr::Instance().DT_Stage_Level_Chapter1.Max_Level;
  const bool wasOnlyMap = onlyMap && CurMapIndex > 0;
  if (isLast || wasOnlyMap) {
    // If there is no first map, the tables have no levels. The run must not be won before it begins.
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
  LMEvent_GotoNextMap event{.MapTitle = ""};  // without a row of the tables, the player sees no title
  if (const auto level = CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(CurMapIndex)) {
    event.MapName = level->sRoomID;  // the player sees this number, such as "2-1"
    event.MapTitle = TitleOf(*level, ThemeID);
  }
  X2MBridge::Post(std::move(event));
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (player->WeaponComp) player->WeaponComp->OnGotoNextMap();
  }
  CreateMap();
}

void CMapMgr::OnRunWon() {
  constexpr bool showWindow = true;
  LMEvent_OnGameOver event;
  if (Player* const host = WorldMgr::Get()->EntHost()) event = host->BuildGameOverEvent(showWindow);
  event.bWin = true;
  X2MBridge::Post(std::move(event));
}
