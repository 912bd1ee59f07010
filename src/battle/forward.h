// The classes that the battle's folders know of each other. A header needs no more than this: Ref, Weak and pointers
// work with a class that is only declared.
#pragma once

#include <cstdint>

#include "config/row.h"
#include "platform/fixed.h"
#include "platform/object.h"

// world
class CustomTSTransform;
class EventMgr;
class FrameSyncMgr;
class GameMgr;
class InputMgr;
class LogicGo;
class RandomMgr;
class StateHasher;
class TimerSystem;
class WorldMgr;
class CustomPhysicsWorldManager;
class CBattleData;
class CGameData;
struct CustomColliderData;
struct CustomTSCollision;
struct JoyData;
struct PlayerInput;
struct ShownEntity;

// entity
class AIEntity;
class AniFSMMachine_entity;
class AnimatorComp;
class AssistEntity;
class AttackControl;
class BaseComponent;
class BaseEntity;
class BuffComp;
class CAttackBase;
class CReviveComp;
class CWalkCtrl;
class Entity;
class EntityComp;
class FoodBuffComp;
class MonsterEntity;
class MoveComp;
class NPCEntity;
class PassiveSkillComp;
class Player;

// combat
class CAttackedBase;
class CAttributeBase;
class CBuffEffect;
class CBuffMgr;
class CEntityData;

// weapon
class CWeaponComp;
class HeroWeapon;
class WeaponData;
class WeaponNormal;
class WpObj_Base;
struct WeaponComPoseFormula;

// bullet
class BulletBaseEntity;
class CBulletAtkData;
class CBulletCreater;
class CBulletDataMgr;
class CBulletMoveMgr;
class CBulletShowMgr;

// skill
class CHeroSkillRandom;
class CPassiveSpell;
class CSkillAgent;
class CSpell;
class EffectEntity;
class PureEffectEntity;
class Skill;
class SkillComp;
class SkillHitAction;
struct EffectShapeData;
struct IntervalCheckData;

// ai
class AIBehavior_base;
class AIBehaviorTree_entity;
class CallManager;
class DivideManager;

// level
class BattleDropObject;
class CGameObjFoodBaseEntity;
class CLobbyDropManager;
class CLobbyObjEntityBase;
class CMapMgr;
class CMonsterDropManager;
class CPlayerOprateEntityBase;
class CRoomInstance;
class CRoomObjGoodEntityBase;
class CRoomObjGoodEntityBreakBase;
class MechanismEntity;
class NeutralTrapEntity;

// views, which the logic hands back to the main core and never looks into
class BaseEntityView;
class BulletBaseView;
class EntityView;
class IAnimatorView;
class MonsterView;
class PlayerView;
