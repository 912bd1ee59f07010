// The classes that the battle's folders know of each other. A header needs no more than this: Ref, Weak and pointers
// work with a class that is only declared.
#pragma once

#include <cstdint>

#include "config/row.h"
#include "platform/fixed.h"
#include "platform/object.h"

// shell
struct JoyData;
struct PlayerInput;

// world
class BaseComponent;
class BaseEntity;
class CBattleData;
class CGameData;
class CustomPhysicsWorldManager;
class CustomTSTransform;
class EventMgr;
class GameMgr;
class LogicGo;
class RandomMgr;
class TimerSystem;
class WorldMgr;
struct CustomColliderData;
struct CustomTSCollision;
struct EntityViewState;

// entity
class AIEntity;
class AniFSMMachine_entity;
class AnimatorComp;
class AssistEntity;
class AttackControl;
class CReviveComp;
class CWalkCtrl;
class Entity;
class EntityComp;
class MonsterEntity;
class MoveComp;
class Player;

// level
class BattleDropObject;
class CLobbyDropManager;
class CMapMgr;
class CMonsterDropManager;
class CRoomInstance;

// combat
class BuffComp;
class CAttackedBase;
class CAttributeBase;
class CBuffEffect;
class CBuffMgr;
class CEntityData;
class FoodBuffComp;

// skill
class CHeroSkillRandom;
class CPassiveSpell;
class CSkillAgent;
class CSpell;
class EffectEntity;
class PassiveSkillComp;
class PureEffectEntity;
class Skill;
class SkillComp;
class SkillHitAction;
struct EffectShapeData;
struct IntervalCheckData;

// weapon
class CWeaponComp;
class HeroWeapon;
class WeaponData;
class CarriedWeapon;
class MonsterWeapon;
struct WeaponFormula;
struct WeaponShot;

// bullet
class BulletBaseEntity;
class BulletAttack;
class BulletFactory;
class BulletState;
class BulletMover;
class BulletEffects;

// objects
class PickupBase;
class UsableObject;
class BreakableObject;
class TreeOrOre;
class ThemeHazard;
class NeutralTrapEntity;

// ai
class AIBehaviorTree_entity;
class AIBehavior_base;
class CallManager;
class DivideManager;

// town
class TownFixture;
class NPCEntity;

// sync
class FrameSyncMgr;
class InputMgr;
class StateHasher;

// views, which the logic hands back to the main core and never looks into
class BaseEntityView;
class BulletBaseView;
class EntityView;
class IAnimatorView;
class MonsterView;
class PlayerView;
