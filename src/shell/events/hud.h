// Events about what the screen shows of a hero: his bars, buttons and weapons. And about the life bar of a boss.
// "Cumulate" in the names is the charge of a weapon, and "Transfor" its change to another form.
#pragma once

#include <string>

#include "battle/forward.h"
#include "shell/events/event.h"
#include "shell/events/weapon_view_data.h"

enum class SkillBtnState;

// clang-format off
namespace EventId {
inline constexpr eFakeEventIdDefs L2M_ChangeTransforWeaponView{65}, L2M_ChangeWeaponCostMpView{66},
    L2M_ChangeWeaponPart{67}, L2M_ExpAdd{71}, L2M_OnBuffAdd{73}, L2M_OnBuffRemove{74}, L2M_Battle_GetGold{78},
    L2M_MaxHpChange{81}, L2M_SkillBtnChangeState{88}, L2M_PlayerRevive{90},
    L2M_PlayerDead{91}, L2M_HpValueChange{106}, L2M_MPValueChange{107}, L2M_ShieldValueChange{108},
    L2M_AddActiveSkill{121}, L2M_CumulateStateChange{122}, L2M_CumulateNumChange{123}, L2M_CumulateWeaponChange{124},
    L2M_ShowBossHP{131}, L2M_BossHPChange{132}, L2M_SkillCDStart{137}, L2M_SkillStart{138}, L2M_SkillPlayAni{139},
    L2M_BuffShowTip{150}, M2L_OnContinousFoodBuffAdd{156}, M2L_OnContinousFoodBuffRemove{157};
}  // namespace EventId

// --- to the main core, X2MBridge
struct LMEvent_ChangeTransforWeaponView : EventKey<EventId::L2M_ChangeTransforWeaponView> {
  Ref<EntityView> View;
  bool IsShowTransforBtn = false;
};
struct LMEvent_ChangeWeaponCostMpView : EventKey<EventId::L2M_ChangeWeaponCostMpView> { WeaponViewData weaponData; };
struct LMEvent_ChangeWeaponPart : EventKey<EventId::L2M_ChangeWeaponPart> { int weaponPrat = 0; };  // the part's id
struct LMEvent_UpdateExpAdd : EventKey<EventId::L2M_ExpAdd> {
  Ref<EntityView> View;
  FP originValue, curValue;           // experience, before and now
  int originLevel = 0, curLevel = 0;  // the same for his level
  FP curMax;                          // the experience that leads from originLevel to the next level
  bool IsSelf = false;
};
struct LMEvent_OnBuffAdd : EventKey<EventId::L2M_OnBuffAdd> { Ref<EntityView> View; int buffID = 0, Level = 0; };
struct LMEvent_OnBuffRemove : EventKey<EventId::L2M_OnBuffRemove> { Ref<EntityView> View; int buffID = 0, Level = 0; };
struct LMEvent_Battle_GetGold : EventKey<EventId::L2M_Battle_GetGold> {
  Ref<PlayerView> playerView;
  FP GoldAdd, GoldTotal;
  FP changeValue;  // the same as GoldAdd
  bool IsSelf = false;
};
struct LMEvent_EnityMaxHpChange : EventKey<EventId::L2M_MaxHpChange> {
  Ref<EntityView> View;
  int64_t BeforeNum = 0, AfterNum = 0;  // the highest life, before and after the change
  int64_t CurNum = 0;                   // the life itself
};
struct LMEvent_SkillBtnChangeState : EventKey<EventId::L2M_SkillBtnChangeState> { SkillBtnState state{}; };
struct LMEvent_PlayerRevive : EventKey<EventId::L2M_PlayerRevive> {
  int entityID = 0;
  FP progress;  // from 0 to 1
  bool bStart = false, bEnd = false;  // a teammate begins to revive him, or ends that
  bool isUp = false;                  // with bEnd: he is alive again; false: the teammate has broken off
};
struct LMEvent_PlayerDead : EventKey<EventId::L2M_PlayerDead> {
  int entityID = 0;
  bool bDead = false;
  bool allDead = false;  // no teammate is left who could revive him
};
struct LMEvent_HpValueChange : EventKey<EventId::L2M_HpValueChange> {
  Ref<PlayerView> View;
  int HpValue = 0, HpValueMax = 0;
};
struct LMEvent_MPValueChange : EventKey<EventId::L2M_MPValueChange> {
  Ref<PlayerView> View;
  int MPValue = 0, MPMaxValue = 0, MPChangeValue = 0;
};
struct LMEvent_ShieldValueChange : EventKey<EventId::L2M_ShieldValueChange> {
  Ref<PlayerView> View;
  int ShieldValue = 0;
};
struct LMEvent_ChangeActiveSkill : EventKey<EventId::L2M_AddActiveSkill> { int skillID = 0; };
struct LMEvent_CumulateStateChange : EventKey<EventId::L2M_CumulateStateChange> {  // a weapon's charge
  Ref<EntityView> View;
  bool IsEnter = false;  // true: it begins; false: it ends
  FP EachTime;           // s, for each step of the charge
  int GridNum = 0;       // steps
  bool IsShow = false, ForceSet = false;  // both true: the row of cells is visible
  int CurGridNum = 0;    // steps that are done
};
struct LMEvent_CumulateNumChange : EventKey<EventId::L2M_CumulateNumChange> {
  Ref<EntityView> View;
  int GridNum = 0, MaxGridNum = 0;  // steps of the charge that are done; all steps
  bool IsShow = false;
};
struct LMEvent_CumulateWeaponChange : EventKey<EventId::L2M_CumulateWeaponChange> { Ref<EntityView> View; };
struct LMEvent_ShowBossHP : EventKey<EventId::L2M_ShowBossHP> {
  int64_t CurHP = 0, MaxHP = 0;
  bool SetShow = false;  // true: the bar appears; false: it goes
  int EntityID = 0;
};
struct LMEvent_BossHPChange : EventKey<EventId::L2M_BossHPChange> {
  int64_t HPChange = 0, MaxHPChange = 0, CurHP = 0, MaxHP = 0;
};
struct LMEvent_SkillCDStart : EventKey<EventId::L2M_SkillCDStart> {
  float CDTime = 0;   // s: the whole cooldown
  float CurTime = 0;  // s of it that have passed already
};
struct LMEvent_SkillStart : EventKey<EventId::L2M_SkillStart> { float Time = 0; };  // s for which the skill works
struct LMEvent_SkillPlayAni : EventKey<EventId::L2M_SkillPlayAni> { std::string Ani; };  // nothing posts it
struct LMEvent_OnBuffShowTip : EventKey<EventId::L2M_BuffShowTip> {
  Ref<PlayerView> View;
  std::string Tip;
  FP Duration;
};
struct LMEvent_OnContinousFoodBuffAdd : EventKey<EventId::M2L_OnContinousFoodBuffAdd> {
  Ref<PlayerView> View;
  int buffID = 0, countdown = 0;
};
struct LMEvent_OnContinousFoodBuffRemove : EventKey<EventId::M2L_OnContinousFoodBuffRemove> {
  Ref<PlayerView> View;
  int buffID = 0;
};
// clang-format on
