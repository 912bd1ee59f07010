// The string-keyed bus of the battle: one for the game, one for each living entity, one for the map and one for the
// windows. A dispatch runs every handler before it returns.
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/life_cycle.h"
#include "platform/handler.h"
#include "shell/events/event_arg.h"

// eventString is the key under which the handler stands, which may be longer than the dispatched one.
using EventHandle = Handler<const std::string&, int, const EventArgs&>;

class EventMgr : public IMgr {
 public:
  void AddEvent(std::string_view eventKey, EventHandle handle);  // once: an equal one is not added again
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle);
  void RemoveEvent(std::string_view eventKey);  // with everybody's handlers
  void RemoveAllEvent();

  // Delivers to the key, or when nobody ever registered it, to each key that contains it.
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {});
  bool IsHeard(std::string_view eventKey);

 private:
  struct Key {
    std::string name;
    std::vector<EventHandle> handles;
    bool used = true;
  };
  Key* Find(std::string_view eventKey);
  void DoDispatchEvent(const std::string& eventKey, int nType, const EventArgs& args);

  std::vector<Key> eventDic;  // a removed key's place goes to the next new one
  std::vector<std::size_t> freePlaces;
  std::recursive_mutex syncObj;
};

struct NetEvent {
  static constexpr const char *OnPlayerPing = "OnPlayerPing", *OnServerHello = "OnServerHello",
                              *OnGameCreate = "OnGameCreate", *OnServerFrame = "OnServerFrame",
                              *OnServerRepairFrame = "OnServerRepairFrame";
};
struct NpcEvent {
  static constexpr const char* EnableMove = "EnableMove";
};
struct BattleEvent {
  static constexpr const char* OnCreatePlayer = "OnCreatePlayer";
};
struct QVMonoEvent {
  static constexpr const char* PLAYER_INPUT_EVENT = "PLAYER_INPUT_EVENT";
};
struct QVMapEvent {
  static constexpr const char *PassRoom = "PassRoom", *EnterRoom = "EnterRoom", *CreateRoomOver = "CreateRoomOver",
                              *EnterBossRoom = "EnterBossRoom", *EnterNewRoom = "EnterNewRoom";
};
struct EntityEvent {
  static constexpr const char *Entity_OnCustomCollisionEnter = "Entity_OnCustomCollisionEnter",
                              *Entity_OnCustomCollisionExit = "Entity_OnCustomCollisionExit",
                              *PosBy = "EntityEventPosBy", *BodyHit = "EntityEventBodyHit",
                              *CollisionEnter = "CollisionEnter", *BulletEnd = "BulletEnd",
                              *LightSpecial = "LightSpecial", *Miss = "Missing", *BeDizzy = "BeDizzy",
                              *FullHP = "FullHP", *Crit = "Crit", *Hitted = "Hitted", *PassRoom = "PassRoom",
                              *InBossRoom = "InBossRoom", *MeetFire = "MeetFire", *Move = "Moving",
                              *ShieldCount = "ShieldCount", *LevelUp = "LevelUp", *MaxHpChange = "MaxHpChange",
                              *MaxMPChange = "MaxMPChange", *HPChange = "HPChange", *MirrorDead = "MirrorDead",
                              *MonsterDead = "MonsterDead", *WillDead = "WillDead", *Kill = "Killing",
                              *SkillEnd = "SkillEnd", *AttackPrevEnd = "AttackPrevEnd", *ShootStart = "ShootStart",
                              *ShootEnd = "ShootEnd", *BeKill = "BeKilled", *TrigAttack = "TrigAttack",
                              *Combine = "Combine", *Divide = "Divide", *HitTarget = "HitTarget",
                              *LastDivide = "LastDivide", *RegEffect = "RegEffect", *CumulateFull = "CumulateFull",
                              *SingleAttack = "SingleAttack", *ShieldBreak = "ShieldBreak",
                              *MonsterBeHit = "MonsterBeHit", *DivideBullet = "DivideBullet",
                              *BulletDestory = "BulletDestory", *FollowTarget = "FollowTarget",
                              *UnfollowTarget = "UnfollowTarget", *Create150011Bullet = "Create150011Bullet",
                              *SkillOver = "SkillOver", *MoveIsBlocked = "MoveIsBlocked",
                              *NeutralTrapDead = "NeutralTrapDead", *PLAYER_DESTROYED = "PLAYER_DESTROYED";
};
