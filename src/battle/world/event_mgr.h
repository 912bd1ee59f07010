// An event bus of the battle's logic. The keys of its events are texts, and are listed at the end of this file.
//
// There are several buses, each with its own handlers: one for the game (GameMgr), one for the map (CMapMgr), one in
// each living entity, and one for the windows (App_Panel).
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/world/life_cycle.h"
#include "platform/handler.h"
#include "shell/events/event_arg.h"

// Arguments: the key under which the handler was added, nType, which no handler reads, and the event's arguments.
using EventHandle = Handler<const std::string&, int, const EventArgs&>;

class EventMgr : public IMgr {
 public:
  void AddEvent(std::string_view eventKey, EventHandle handle);  // has no effect if the key has this handler already
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle);
  void RemoveEvent(std::string_view eventKey);  // with the handlers of everybody
  void RemoveAllEvent();

  // Calls the handlers of this key before it returns. If the bus doesn't know the key, it calls those of all keys that
  // contain it: "Divide" then reaches "LastDivide". The bus knows a key from its first handler until
  // RemoveEvent(eventKey).
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {});
  bool HasHandlers(std::string_view eventKey);  // false: DispatchEvent() would call nobody

 private:
  struct Key {
    std::string name;
    std::vector<EventHandle> handlers;
    bool isUsed = true;  // false: the key was removed
  };
  Key* Find(std::string_view eventKey);  // null: unknown
  void DoDispatchEvent(const std::string& eventKey, int nType, const EventArgs& args);

  // A new key takes the place of the one that was removed last. This decides in which order the keys that contain
  // another one are called.
  std::vector<Key> keys;
  std::vector<std::size_t> freeSlots;  // indices of removed keys, the last removed at the end
  std::recursive_mutex mutex;
};

// Nothing here listens to these events, although they are raised: OnPlayerPing, OnCreatePlayer, PLAYER_DESTROYED,
// EnterBossRoom, Entity_OnCustomCollisionExit, Miss, Move, SkillEnd, ShootEnd and LastDivide.

// --- on the game's bus

struct NetEvent {
  static constexpr const char *OnPlayerPing = "OnPlayerPing", *OnServerHello = "OnServerHello",
                              *OnGameCreate = "OnGameCreate", *OnServerFrame = "OnServerFrame",
                              *OnServerRepairFrame = "OnServerRepairFrame";
};
struct BattleEvent {
  static constexpr const char* OnCreatePlayer = "OnCreatePlayer";
};

// --- on the bus of the windows

struct QVMonoEvent {
  static constexpr const char* PLAYER_INPUT_EVENT = "PLAYER_INPUT_EVENT";
};

// --- on the map's bus, CreateRoomOver on the game's

struct QVMapEvent {
  static constexpr const char *PassRoom = "PassRoom", *CreateRoomOver = "CreateRoomOver",
                              *EnterBossRoom = "EnterBossRoom", *EnterNewRoom = "EnterNewRoom";

  // --- nothing here raises these
  static constexpr const char* EnterRoom = "EnterRoom";
};

// --- on the bus of an entity, if nothing else is said

struct NpcEvent {
  // --- nothing here uses this
  static constexpr const char* EnableMove = "EnableMove";
};
struct EntityEvent {
  // On the bus of the entity, and on the game's
  static constexpr const char *Entity_OnCustomCollisionEnter = "Entity_OnCustomCollisionEnter",
                              *Entity_OnCustomCollisionExit = "Entity_OnCustomCollisionExit";

  // On the game's bus
  static constexpr const char *MonsterDead = "MonsterDead", *NeutralTrapDead = "NeutralTrapDead",
                              *PLAYER_DESTROYED = "PLAYER_DESTROYED";

  // On the map's bus
  static constexpr const char *BeKill = "BeKilled", *MonsterBeHit = "MonsterBeHit";

  static constexpr const char *PosBy = "EntityEventPosBy", *Miss = "Missing", *BeDizzy = "BeDizzy", *Crit = "Crit",
                              *Hitted = "Hitted", *Move = "Moving", *LevelUp = "LevelUp", *MaxHpChange = "MaxHpChange",
                              *MaxMPChange = "MaxMPChange", *HPChange = "HPChange", *WillDead = "WillDead",
                              *SkillEnd = "SkillEnd", *AttackPrevEnd = "AttackPrevEnd", *ShootEnd = "ShootEnd",
                              *TrigAttack = "TrigAttack", *Combine = "Combine", *Divide = "Divide",
                              *HitTarget = "HitTarget", *LastDivide = "LastDivide", *RegEffect = "RegEffect",
                              *CumulateFull = "CumulateFull", *SingleAttack = "SingleAttack",
                              *ShieldBreak = "ShieldBreak", *DivideBullet = "DivideBullet",
                              *BulletDestory = "BulletDestory", *FollowTarget = "FollowTarget",
                              *Create150011Bullet = "Create150011Bullet", *SkillOver = "SkillOver",
                              *MoveIsBlocked = "MoveIsBlocked";

  // --- nothing here raises these
  static constexpr const char *BodyHit = "EntityEventBodyHit", *CollisionEnter = "CollisionEnter",
                              *BulletEnd = "BulletEnd", *LightSpecial = "LightSpecial", *FullHP = "FullHP",
                              *PassRoom = "PassRoom", *InBossRoom = "InBossRoom", *MeetFire = "MeetFire",
                              *ShieldCount = "ShieldCount", *MirrorDead = "MirrorDead", *Kill = "Killing",
                              *ShootStart = "ShootStart", *UnfollowTarget = "UnfollowTarget";
};
