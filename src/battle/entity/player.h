// The hero. In each logic frame he does what his player's input (PlayerInput) says, on all devices of the team alike.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/entity/entity.h"
#include "proto/tars.h"
#include "shell/events/player_input.h"
#include "shell/events/prop_data.h"

struct TPlayerInputData;
struct TUserTaskInfo;
struct LMEvent_OnGameOver;

enum class SkillBtnState {  // what the context button does
  eNull,                    // nothing
  ePick,                    // picks up an item
  eFell,                    // fells a tree or breaks an ore
  eTalk,                    // talks to somebody, operates a thing, or revives a friend
  ePortal,                  // uses the portal
  eDocile,                  // tames a creature
  eRangelandAnimal,         // on the ranch: reaps a grown animal, or picks up a dropping
  eGraze                    // on the ranch: hatches an egg
};
// Where a hero walks: for Player::GetMoveDir() seen from the way to his target, and for MoveComp::TurnLegs() from where
// he faces. None: he stands. For TurnLegs(), it also means sideways.
enum class MoveDirType { None, Foward, Back };

// An attribute, and how much a new level has added to it. Nothing here makes one.
struct LevelUpData {
  std::string name;
  int64_t value = 0;
};

class Player : public Entity {
 public:
  Player();
  ~Player() override;

  int64_t PlayerUinID = 0;  // the player's account
  std::string Name;
  PlayerInput Input;                                    // of this logic frame
  int StrengthenLevel = 0;                              // the hero's stars: see hero_strength.cpp
  int16_t nMaxCupID = 1;                                // the player's highest cup, shown at the hero's bar. 0: none
  SkillBtnState skill1BtnState = SkillBtnState::ePick;  // what the context button does now
  Ref<BaseEntity> OptTarget;                            // the thing for which the context button is. null: none
  ContextButton contextButton{*this};                   // sets skill1BtnState and OptTarget
  Ref<CReviveComp> ReviveComp;                          // null: he lives, or has no team
  Ref<PlayerView> mPlayerView;                          // null until the view is bound
  int CurRoomIndex = 0;                                 // the room that he has entered last
  static constexpr int FX_ID_LEVUP = 3000012;
  std::vector<LevelUpData> mLevelUps;  // nothing here fills this

  CBattleData& BattleData();  // his bag, gold and kills in this run
  using Entity::InitWeapon;
  void InitWeapon();                         // gives him his first weapons (weapon/starting_weapons.cpp)
  void ExcludeSkillInRandList(int skillid);  // the player isn't offered this skill again

  // --- the context button
  SkillBtnState GetSkillBtnState() const { return skill1BtnState; }
  void SetSkillBtnState(SkillBtnState nState);

  // --- trees and ores (tree_felling.cpp)
  bool IsCanFell() const { return skill1BtnState == SkillBtnState::eFell && OptTarget; }
  // Whether he has a tool for OptTarget, which the next stroke then uses. 0: yes, or none is needed. 3: he can't use
  // one at all. Another number is the id of the tool that he lacks.
  int IsCanHitBreak();
  void FellDown();            // starts the clip of a stroke. If he walks, the stroke waits until he stands
  void FellDownToBeak();      // the clip has ended: the tool hits the tree or ore
  void StartWaitingStroke();  // he stands. Does nothing if no stroke waits

  // --- stars (hero_strength.cpp)
  void SetStrengthenLevel(int nLv);
  void SetAttrOnStrenthen(int nLevel);  // adds what this level brings

  // --- input
  bool IsTriggerFire() const;  // fire is pressed or held
  // Compares his stick with the way to his target. Exactly sideways is Back, and without a target, each step is Foward.
  // None: he stands.
  MoveDirType GetMoveDir();
  std::string GetMoveAttackStateName();  // the animation state for an attack while he walks as he does now
  // A free place of the bag for an item of this sort. takenPlaces: by place. 0: the first place, or none is free.
  static int PropPos(int sortType, const std::map<int, int>& takenPlaces);

  // --- changes that one device has decided earlier, such as an item that was found or a skill that was chosen. They
  // come back with a frame's input, and now happen on all devices of the team
  void SyncFrameDataItem(const TPlayerInputData* inputData);
  void SyncFrameDataSkill(const TPlayerInputData* inputData);
  void SyncFrameDataBuff(const TPlayerInputData* inputData);
  void SyncFrameDataAttr(const TPlayerInputData* inputData);

  // --- death and revival (hero_death.cpp)
  void OnDead() override;
  void DeadToSendGameOver();                                  // the run is lost: the window with the result opens
  LMEvent_OnGameOver BuildGameOverEvent(bool showOverPanel);  // the result of this device's player
  void OnRevive();          // a friend has revived him, or the team goes to the next map
  void ProtectRevived();    // nothing can hurt him for the next 3 s (invincibleTime)
  void ReviveInAlone();     // a player without a team has chosen to go on
  void OnRoleReviveSucc();  // the effects of his secondary weapons appear again

  // --- where the own hero is drawn (view/hero/player_view.cpp). While he walks, the view is ahead of the logic. While
  // he stands, it may go to his real place
  bool IsSelfViewFollowEnt() const { return isSelfViewCanFollowEnt; }  // true: to the real place
  void SetSelfViewFollowEnt(bool follow);
  void ForceSelfViewFollowEnt();  // the level has moved him: the view shows his real place for 3 s, even if he walks
  bool IsViewMustFollowEnt() const { return timeMustFollow > 0; }  // true during these 3 s

  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void ReleaseRefs() override;
  void AddTo(StateHasher& hash) const override;
  void FillViewState(EntityViewState& shown) const override;
  bool StaysListed() const override { return IsDead(); }  // a dead hero counts for AllPlayerIsDead()
  void PlayAttack() override {}                           // his weapons fire by themselves

  // --- nothing here calls these
  void ExcuteLevelUpAttributes(std::string_view name, int64_t value) {
    mLevelUps.push_back({std::string(name), value});
  }

 protected:
  void OnBindComps() override;
  void OnBindPhysics(int id) override;
  void ClearView() override;

 private:
  // kill_rewards.cpp
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
  void OnMonsterBeHitBeHit(const std::string& eventString, int nType, const EventArgs& args);
  void CheckReportKillTask(const std::vector<Ref<TUserTaskInfo>>& tasks, int deadID);

  // combat/experience.cpp
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);
  void OnLevelUpEvent(const std::string& eventString, int nType, const EventArgs& args);

  void ReviveWithHP(int64_t hp);
  void ShowRevived();

  void DelayEarlyPress();  // a press of fire, by one logic frame
  bool isPressDelayed = false;

  std::unique_ptr<CBattleData> _BattleData;  // null before the first BattleData()
  PropData curFellTool;                      // the tool that IsCanHitBreak() has chosen last. Id 0: none
  Ref<TreeOrOre> fellTarget;                 // the tree or ore of the stroke that runs or waits. null: none
  FP strokeWaitEnd;                          // s, of WorldMgr::CurTime(). 0: no stroke waits
  bool isSelfViewCanFollowEnt = true;
  FP timeMustFollow;          // ms that are left of ForceSelfViewFollowEnt()
  bool isPrevAttack = false;  // he attacks, and his weapon hasn't been told to stop
  int m_ReviveCount = 0;      // revivals that are left to a player without a team
  bool gameOverSent = false;  // the run is lost
  FP DelaySendGameOver;       // s from his death to the window with the result. 0: at once
};
