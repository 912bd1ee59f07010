// Spells of the elements fire, ice, poison and thunder. The list at the end has the names of their scripts.
#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/level/room_instance.h"
#include "battle/skill/elem_bomb_data.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_util.h"
#include "battle/skill/spell_objects.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

void ElemBombData::InitArg(int idx, std::string_view argStr) {
  const FP number = ParseFP(argStr);
  const int whole = ParseInt(argStr).value_or(number.Floor());  // ids may be too large for FP
  switch (idx) {
    case interval: mInterval = number; break;
    case count: mNum = whole; break;
    case speed: mSpeed = number; break;
    case radius: mBombRadius = number; break;
    case element: mElemType = GameBattleElementEnum(whole); break;
    case buff: mBuffID = whole; break;
    case bullet: mBulletID = whole; break;
    case damage: mAttackRatio = number; break;
    default: break;
  }
}

namespace {

// Is to give the hero's bullets an element, but has no effect: nothing reads what it sets.
template <GameBattleElementEnum element>
class ElementAttr : public CPassiveSpell {
 protected:
  void OnLoad() override { hero->DataEntity->AddElement(element); }
  void OnUnLoad() override { hero->DataEntity->RemoveElement(element); }
};

// Critical hits of the hero do more damage. Also those of weapons whose hits all give a debuff: without this spell, the
// critical factor of such a weapon doesn't count.
class ElemEtraCrit : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellElemEtraCrit] OnLoad argCnt < 1")) return;
    extraFactor = Integer(0);
    hero->DataEntity->ExtraRate += extraFactor;
    ++hero->DataEntity->EnableElemCrit;
  }
  void OnUnLoad() override {
    hero->DataEntity->ExtraRate -= extraFactor;
    --hero->DataEntity->EnableElemCrit;
  }

 private:
  FP extraFactor;  // the only argument: added to the damage factor of critical hits
};

// The hero throws bombs at the nearest enemy again and again. ElemBombData has the arguments.
//
// With several such spells, only the oldest one throws, and its bombs give the buffs of all of them.
class ElemBomb : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(7, "[CPassiveSpellElemBomb] OnLoad argCnt < 7") || !CheckBulletArg(ElemBombData::bullet)) return;
    const bool hasBuff = Integer(ElemBombData::buff) != 0;
    if (hasBuff && !CheckBuffArg(ElemBombData::buff)) return;
    for (std::size_t i = 0; i < mArgs.size(); ++i) mBombData.InitArg(int(i), mArgs[i]);
    hero->DataEntity->bombSpells.push_back(this);
    hero->DataEntity->mElemTrigBuffs.push_back(mBombData.mBuffID);
    EachFrame({this, &ElemBomb::OnTick});
  }
  void OnUnLoad() override {
    std::erase(hero->DataEntity->bombSpells, this);
    auto& buffs = hero->DataEntity->mElemTrigBuffs;
    if (const auto own = FindOwnBuff(); own != buffs.end()) buffs.erase(own);
  }
  void OnModifyAttr(int idx, const std::string& text) override {
    if (!ChangeArg(idx, text, "CPassiveSpellElemBomb")) return;
    const auto ownBuff = FindOwnBuff();  // before InitArg(), which may change mBuffID
    mBombData.InitArg(idx, text);
    if (ownBuff != hero->DataEntity->mElemTrigBuffs.end()) *ownBuff = mBombData.mBuffID;
  }

 private:
  std::vector<int>::iterator FindOwnBuff() const {
    return std::ranges::find(hero->DataEntity->mElemTrigBuffs, mBombData.mBuffID);
  }

  void OnTick(FP delta) {
    if (!isLoaded) return;  // the hero has lost the spell earlier in this frame
    const bool isOldest = hero->DataEntity->bombSpells.front() == this;
    if (!isOldest) return;
    sinceLastThrow += delta;
    if (sinceLastThrow < mBombData.mInterval) return;
    sinceLastThrow = 0;
    Throw();
  }

  void Throw() {
    if (hero->IsDead()) return;  // the spell stays: a friend may revive him
    constexpr int range = 10;
    const Entity* const target = WorldMgr::Get()->FindTargetInRange(*hero, range);
    if (!target || !target->CanBeHatred) return;
    const TSVector targetPos = target->Position();
    const auto data = std::make_shared<ElemBombData>(mBombData);  // a copy: a change only counts for later bombs
    CreateBomb(targetPos, data);
    constexpr int maxBombs = 64;  // more in the table are a mistake
    constexpr FP delay = 0.2_fp;  // s. All other bombs come together
    for (int i = 1; i < std::min(data->mNum, maxBombs); ++i) {
      mTimerSys->AddDelayToTrrgger(
          [self = Ref(this), targetPos, data](FP) {
            if (self->isLoaded && !IsDeadOrRemoved(self->hero)) self->CreateBomb(targetPos, data);
          },
          delay);
    }
  }

  void CreateBomb(TSVector targetPos, const std::shared_ptr<ElemBombData>& data) {
    const TSVector direction = (targetPos - hero->Position()).Normalized();
    constexpr FP distanceToHero = 1.5_fp;
    const auto bomb =
        WorldMgr::Get()->BulletCreater().GenerateBullet({.EntSelf = hero,
                                                         .BulletID = data->mBulletID,
                                                         .pos = hero->Position() + direction * distanceToHero,
                                                         .rota = MathUtils::getAngle(direction)});
    bomb->DataMgr().BombData = data;
  }

  ElemBombData mBombData;
  FP sinceLastThrow;  // s
};

// The hero leaves a trail behind him that gives buffs to enemies. When he has won a fight, the trail disappears, and
// his next steps leave a new one.
//
// The trail consists of pieces. Whenever the hero has gone far enough, the head of the trail jumps to him, and a new
// piece stays where the head was. Only the head is seen.
class ElemPath : public CPassiveSpell {
 protected:
  void OnLoad() override {
    // The arguments are in the skill's row, not in the spell's: "2|10" for a piece each 2 m, which lasts 10 s.
    const auto args = Split(skillRow->sArgs, '|');  // never empty: "" has one part
    distanceApart = ParseFP(args[0]);
    if (distanceApart <= 0 || args.size() < 2) {
      FailLoad("[CPassiveSpellElemPath] OnLoad needs the distance between two pieces, and how long they lie there");
      return;
    }
    ListenToHero(EntityEvent::PosBy, {this, &ElemPath::OnPositionBy});
    ListenToMap(QVMapEvent::PassRoom, {this, &ElemPath::OnPassRoom});
  }
  void OnUnLoad() override { RemoveTrail(); }

 private:
  void OnPositionBy(const std::string&, int, const EventArgs& args) {
    const TSVector step = args[0].As<TSVector>();
    distanceGone += step.Length();
    if (distanceGone < distanceApart) return;
    distanceGone -= distanceApart;
    ExtendTrail();
  }

  void ExtendTrail() {
    if (head && head->IsDisposed()) head = nullptr;  // the last map has ended, and all its objects
    if (!head) {
      head = CreatePiece(*hero, Part::Head);
    } else {
      pieces.push_back(CreatePiece(*head, Part::Tail));
    }
    std::erase_if(pieces, [](const auto& piece) { return piece->IsDisposed(); });
    head->SetPosition(hero->Position());
  }

  enum class Part { Head, Tail };
  Ref<BaseEntity> CreatePiece(const BaseEntity& place, Part part) {
    auto piece = WorldMgr::Get()->CreateEntityByTypeID(spellRow->iSkillID, ETypeEntity::SkillGoods, place.Position(),
                                                       place.transform->GetRotation(),
                                                       {.owner = hero, .showEff = part == Part::Head});
    dynamic_cast<TrailPiece&>(*piece).Init(*hero, *this);
    return piece;
  }

  void OnPassRoom(const std::string&, int, const EventArgs& args) {  // the layer of the room
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(hero);
    const bool isOwnRoom = !args.empty() && room && args[0].As<int>() == room->CurLayer;
    if (isOwnRoom) RemoveTrail();
  }

  void RemoveTrail() {
    const auto oldPieces = std::exchange(pieces, {});
    for (std::size_t i = oldPieces.size(); i-- > 0;) oldPieces[i]->DisposeAll();
    if (const auto oldHead = std::exchange(head, nullptr)) oldHead->DisposeAll();
  }

  FP distanceApart;                     // from one piece to the next
  FP distanceGone;                      // since the last piece
  Ref<BaseEntity> head;                 // null: there is no trail
  std::vector<Ref<BaseEntity>> pieces;  // without the head
};

}  // namespace

void RegisterElementSpells(SpellClasses& classes) {
  classes.Add<ElementAttr<GameBattleElementEnum::eFire>>("HotAttr");
  classes.Add<ElementAttr<GameBattleElementEnum::eIce>>("IceAttr");
  classes.Add<ElementAttr<GameBattleElementEnum::ePoison>>("PoisonAttr");
  classes.Add<ElementAttr<GameBattleElementEnum::eThunder>>("ThunderAttr");
  classes.Add<ElemEtraCrit>("ElemEtraCrit");
  classes.Add<ElemBomb>("ElemBomb");
  classes.Add<ElemPath>("ElemPath");
}
