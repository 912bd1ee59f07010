// The hero. In each logic frame he does what the input record of his player says, on all devices of the team alike.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/entity/entity.h"
#include "proto/tars.h"
#include "shell/events/player_input.h"
#include "shell/events/prop_data.h"

struct TPlayerInputData;
struct TUserTaskInfo;
struct LMEvent_OnGameOver;

// What the context button does. eFell: fells trees and breaks ores. eTalk: also operates things, and revives friends.
// eDocile: tames a creature. eRangelandAnimal, eGraze: on the ranch.
enum class SkillBtnState { eNull, ePick, eFell, eTalk, ePortal, eDocile, eRangelandAnimal, eGraze };
enum class MoveDirType { None, Foward, Back };  // seen from the way that the hero faces. None: he stands

// An attribute, and how much a new level has added to it.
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
  Ref<BaseEntity> OptTarget;                            // the thing that it does this to. null: none
  ContextButton contextButton{*this};                   // sets both
  Ref<CReviveComp> ReviveComp;                          // null, unless he lies dead in a team
  Ref<PlayerView> mPlayerView;                          // null until the view is bound
  int CurRoomIndex = 0;
  static constexpr int FX_ID_LEVUP = 3000012;
  std::vector<LevelUpData> mLevelUps;  // nothing here fills this

  CBattleData& BattleData();  // his bag, gold and kills in this run
  using Entity::InitWeapon;
  void InitWeapon();                         // with which he begins (weapon/starting_weapons.cpp)
  void ExcludeSkillInRandList(int skillid);  // he won't be offered this skill again

  // --- the context button, felling (tree_felling.cpp), strengthening (hero_strength.cpp)
  SkillBtnState GetSkillBtnState() const { return skill1BtnState; }
  void SetSkillBtnState(SkillBtnState nState);
  bool IsCanFell() const { return skill1BtnState == SkillBtnState::eFell && OptTarget; }
  int IsCanHitBreak();  // 0: he can fell the tree or break the ore. 3: he can't. Else the id of the tool that he lacks
  void FellDown();      // starts the clip of a stroke
  void FellDownToBeak();  // the clip has ended: the tool hits the tree
  void SetStrengthenLevel(int nLv);
  void SetAttrOnStrenthen(int nLevel);  // adds what this level brings

  // --- input
  bool IsTriggerFire() const;            // fire is pressed or held
  MoveDirType GetMoveDir();              // from his stick, and his target
  std::string GetMoveAttackStateName();  // the state in which he attacks as he walks now
  // A free place of the bag for an item of this sort. Loca has the places that are taken as its keys. 0: the first
  // place, or none is free.
  static int PropPos(int Type, const std::map<int, int>& Loca);
  // What his device has decided earlier (an item found, a skill chosen, ...), and now happens on all devices.
  void SyncFrameDataItem(const TPlayerInputData* inputData);
  void SyncFrameDataSkill(const TPlayerInputData* inputData);
  void SyncFrameDataBuff(const TPlayerInputData* inputData);
  void SyncFrameDataAttr(const TPlayerInputData* inputData);

  // --- death and revival (hero_death.cpp)
  void OnDead() override;
  void DeadToSendGameOver();                                  // the run is lost: the window with the result opens
  LMEvent_OnGameOver BuildGameOverEvent(bool showOverPanel);  // the result of this device's player
  void OnRevive();                                            // by a friend, or since the team goes to the next map
  void ReviveInAlone();                                       // by the window that asks a player without a team
  void OnRoleReviveSucc();                                    // the effects of his secondary weapons appear again

  // --- where the own hero is drawn (view/hero/player_view.cpp): ahead of the logic, as long as he walks
  bool IsSelfViewFollowEnt() const { return isSelfViewCanFollowEnt; }  // he stands: the view may go to his real place
  void SetSelfViewFollowEnt(bool follow);
  void ForceSelfViewFollowEnt();  // he was moved: the view shows his real place for 3 s
  bool IsViewMustFollowEnt() const { return timeMustFollow > 0; }  // during these 3 s

  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void ReleaseRefs() override;
  void AddTo(StateHasher& hash) const override;
  void FillViewState(EntityViewState& shown) const override;
  bool StaysListed() const override { return IsDead(); }  // a dead hero counts for AllPlayerIsDead()
  void PlayAttack() override {}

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

  void ReviveWithHP(int64_t hp);  // alive again, with so many HP
  void ShowRevived();

  std::unique_ptr<CBattleData> _BattleData;
  PropData curFellTool;                         // the last choice of IsCanHitBreak(). Id 0: none yet
  Ref<CRoomObjGoodEntityBreakBase> fellTarget;  // the tree or ore that the running stroke is for. null: none runs
  bool isSelfViewCanFollowEnt = true;
  FP timeMustFollow;          // ms that are left of ForceSelfViewFollowEnt()
  bool isPrevAttack = false;  // he attacks, and his weapon hasn't been told to stop
  int m_ReviveCount = 0;      // revivals that are left to a player without a team
  bool gameOverSent = false;
  FP DelaySendGameOver;  // s from his death to the window with the result. 0: at once
};
