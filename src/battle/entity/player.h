// The hero: a living entity that each logic frame's input record drives.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/entity/entity.h"
#include "proto/tars.h"
#include "shell/events/player_input.h"
#include "shell/events/prop_data.h"

struct TPlayerInputData;
struct TUserTaskInfo;
struct LMEvent_OnGameOver;

enum class SkillBtnState { eNull, ePick, eFell, eTalk, ePortal, eDocile, eRangelandAnimal, eGraze };
enum class MoveDirType { None, Foward, Back };

// What a level brought to a hero: an attribute and its change.
struct LevelUpData {
  std::string name;
  int64_t value = 0;
};

class Player : public Entity {
 public:
  Player();
  ~Player() override;

  int64_t PlayerUinID = 0;  // the account that plays it
  std::string Name;
  PlayerInput Input;  // of this logic frame
  int StrengthenLevel = 0;
  int16_t nMaxCupID = 1;
  SkillBtnState skill1BtnState = SkillBtnState::ePick;  // what the context button does now
  Ref<BaseEntity> OptTarget;                            // and to whom
  ContextButton Button{*this};                          // decides both
  Ref<CReviveComp> ReviveComp;                          // while it lies dead in a team battle
  Ref<PlayerView> mPlayerView;
  int CurRoomIndex = 0;
  static constexpr int FX_ID_LEVUP = 3000012;
  std::vector<LevelUpData> mLevelUps;

  CBattleData& BattleData();
  using Entity::InitWeapon;
  void InitWeapon();  // weapon/starting_weapons.cpp
  void ExcludeSkillInRandList(int skillid);

  // --- the context button, felling (tree_felling.cpp), strengthening (hero_strength.cpp)
  SkillBtnState GetSkillBtnState() const { return skill1BtnState; }
  void SetSkillBtnState(SkillBtnState nState);
  bool IsCanFell() const { return skill1BtnState == SkillBtnState::eFell && OptTarget; }
  int IsCanHitBreak();    // 0: he may fell his target; 3: he can't; else the tool that he lacks
  void FellDown();        // begins a stroke
  void FellDownToBeak();  // its end: the blow
  void SetStrengthenLevel(int nLv);
  void SetAttrOnStrenthen(int nLevel);

  // --- input
  bool IsTriggerFire() const;
  MoveDirType GetMoveDir();
  std::string GetMoveAttackStateName();
  static int PropPos(int Type, const std::map<int, int>& Loca);  // a free place of the bag, by what lies at each; or 0
  void SyncFrameDataItem(const TPlayerInputData* inputData);
  void SyncFrameDataSkill(const TPlayerInputData* inputData);
  void SyncFrameDataBuff(const TPlayerInputData* inputData);
  void SyncFrameDataAttr(const TPlayerInputData* inputData);

  // --- death and revival (hero_death.cpp)
  void OnDead() override;
  void DeadToSendGameOver();
  LMEvent_OnGameOver BuildGameOverEvent(bool showOverPanel);
  void OnRevive();
  void ReviveInAlone();
  void OnRoleReviveSucc();

  // --- where the own hero is drawn (view/hero/player_view.cpp)
  bool IsSelfViewFollowEnt() const { return isSelfViewCanFollowEnt; }
  void SetSelfViewFollowEnt(bool follow);
  void MakeSelfViewFollowEnt();  // for the next 3 s, whatever he does
  bool IsViewMustFollowEnt() const { return timeMustFollow > 0; }

  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void LetGo() override;
  void AddTo(StateHasher& hash) const override;
  void FillShown(ShownEntity& shown) const override;
  bool StaysListed() const override { return IsDead(); }  // whether he fell decides how the battle ends
  void PlayAttack() override {}

  // --- nothing here calls these
  void ExcuteLevelUpAttributes(std::string_view name, int64_t value) {
    mLevelUps.push_back({std::string(name), value});
  }

 protected:
  void OnBindComps() override;
  void OnBindPhysics(int id) override;
  void ForgetView() override;

 private:
  // kill_rewards.cpp
  void OnBeKill(const std::string& eventString, int nType, const EventArgs& args);
  void OnMonsterBeHitBeHit(const std::string& eventString, int nType, const EventArgs& args);
  void CheckReportKillTask(const std::vector<Ref<TUserTaskInfo>>& tasks, int deadID);

  // combat/experience.cpp
  void OnPassRoom(const std::string& eventString, int nType, const EventArgs& args);
  void OnLevelUpEvent(const std::string& eventString, int nType, const EventArgs& args);

  void StandUp(int64_t hp);
  void ShowRevived();

  std::unique_ptr<CBattleData> _BattleData;
  PropData curFellTool;                      // none at first
  Ref<CRoomObjGoodEntityBreakBase> felling;  // by the stroke that runs
  bool isSelfViewCanFollowEnt = true;
  FP timeMustFollow;  // ms
  bool isPrevAttack = false;
  int m_ReviveCount = 0;
  bool gameOverSent = false;
  FP DelaySendGameOver;  // s
};
