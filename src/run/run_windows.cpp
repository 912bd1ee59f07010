/*
 * Registers four windows by control name and path, two of them with notifications.
 */
#include "run/run_windows.h"

#include "run/event_npc_panel.h"
#include "run/game_over.h"
#include "run/game_pause.h"
#include "run/skill_select.h"
#include "ui/framework/windows.h"

void RegisterRunWindows(Windows& windows) {
  windows.Add<GameOver_Panel>("GameOver_Control", "GameOver/GameOver_Panel");
  windows.Add<GamePause_Panel>("GamePause_Control", "GamePause/GamePause_Panel",
                               {N::Battle_GamePause::Battle_GamePause_SlectSkill});
  // SkillSelectPanel sends both itself: the first when its last column stops, which unblocks
  // clicks, the second with the chosen skill in its body.
  windows.Add<SkillSelectPanel>(
      "SkillSelect_Control", "SkillSelect/SkillSelect_Control",
      {N::BattleUI::BATTLE_CHOOSESKILL_ACTION_END, N::BattleUI::BATTLE_CHOOSESKILL_SKILL_CHOOSE});
  windows.Add<GameEventNpc_Panel>("GameEventNpc_Control", "Event/GameEventNpc_Panel");
}
