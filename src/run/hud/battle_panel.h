// The window that is always open during a run: gold, the stick, the buttons, the shortcut bar, the map of the rooms and
// the boss's bar. It gets all its data by events from the logic.
#pragma once

#include "lobby/bag/shortcut_bar.h"
#include "lobby/services/voice.h"
#include "platform/engine/children.h"
#include "run/hud/boss_hp.h"
#include "run/hud/mini_map.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "ui/framework/panel.h"
#include "view/controls/joy_stick.h"
#include "view/controls/skill_btns.h"
#include "view/hud/text_pool.h"

class Battle_Panel : public CPanelBase {
 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override { Shortcut->Fill(); }
  void OnClose() override { mHPCtrl->Hide(); }
  void OnControlNotify(const Notification& notification) override;
  void OnNewLevel(const LMEvent_MapRelationData& level) { MiniMap_Panel->SetRoomRelation(level); }
  void OnRoom(const LMEvent_MiniMapState& state) { MiniMap_Panel->SetRoomShow(state.CurName, state.hadBeenNames); }
  void OnTheme(const LMEvent_MapChangeTheme& theme) { MiniMap_Panel->OnMapChangeThemeID(theme.themeID); }
  void OnNextMap(const LMEvent_GotoNextMap& map) { MiniMap_Panel->ShowMapeName(map.MapName); }
  void OnBoss(const LMEvent_ShowBossHP& boss) { mHPCtrl->OnShowBossHP(boss.SetShow, boss.EntityID); }
  void OnBossHit(const LMEvent_BossHPChange& change) { mHPCtrl->OnBossHPChange(change.CurHP, change.MaxHP); }
  static void ToggleDPS();

  Child<QVJoyStick> joyStick{this, "joyStick"};
  Child<Rectangle> JoyPos{this, "JoyPos"};  // the place of the stick while no finger is on it
  Child<Text> Text_Gold{this, "Text_Gold"};
  Child<CButtonVok> Btn_Pause{this, "Btn_Pause", "暂停"};               // "pause"
  Child<CButtonVok> BtnDPS{this, "BtnDPS", "伤害排行"};                 // "damage ranking". Only in a team
  Child<Node> BackPack{this, "BackPack"};                               // hidden during a fight
  Child<CButtonVok> Button_Back{this, "BackPack/Button_Back", "背包"};  // "bag"
  Child<SkillBtns> Skills{this, "Skills"};
  Child<VoiceOpratePanel> voiceOprate{this, "voiceOprate"};  // only in a team
  Child<TextPool> texts{this};
  Child<MiniMapPanel> MiniMap_Panel{this, "MiniMap_Panel"};
  Child<ShortcutBar> Shortcut{this, "Shortcut/ShortcutBar"};
  Child<BattleBossHP_Panel> mHPCtrl{this, "mHPCtrl"};
};
