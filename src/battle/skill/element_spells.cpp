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

// Gives the hero an element.
template <GameBattleElementEnum element>
class ElementAttr : public CPassiveSpell {
 protected:
  void OnLoad() override { _EntSrc->DataEntity->AddElement(element); }
  void OnUnLoad() override { _EntSrc->DataEntity->RemoveElement(element); }
};

// Critical hits of the hero do more damage. Also those that give a debuff: without this spell, they do no more than
// other hits.
class ElemEtraCrit : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellElemEtraCrit] OnLoad argCnt < 1")) return;
    ExtraRate = Integer(0);
    _EntSrc->DataEntity->ExtraRate += ExtraRate;
    _EntSrc->DataEntity->EnableElemCrit = true;
  }
  void OnUnLoad() override {
    _EntSrc->DataEntity->ExtraRate -= ExtraRate;
    _EntSrc->DataEntity->EnableElemCrit = false;  // also when another spell of this kind stays
  }

 private:
  FP ExtraRate;  // the only argument: added to the damage factor of critical hits
};

// The hero throws bombs at the nearest enemy again and again. ElemBombData has the arguments. With several such spells,
// only the first one throws. But its bombs give the buffs of all of them. If he loses the first one, the others don't
// begin to throw.
class ElemBomb : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(7, "[CPassiveSpellElemBomb] OnLoad argCnt < 7") || !CheckBulletArg(ElemBombData::bullet)) return;
    const bool hasBuff = Integer(ElemBombData::buff) != 0;
    if (hasBuff && !CheckBuffArg(ElemBombData::buff)) return;
    for (std::size_t i = 0; i < mArgs.size(); ++i) mBombData.InitArg(int(i), mArgs[i]);
    CEntityData& heroData = *_EntSrc->DataEntity;
    heroData.mElemTrigBuffs.push_back(mBombData.mBuffID);
    const bool isFirstSpell = heroData.mElemSkillCnt <= 0;
    ++heroData.mElemSkillCnt;
    if (isFirstSpell) EachFrame({this, &ElemBomb::OnTick});
  }
  void OnUnLoad() override {
    --_EntSrc->DataEntity->mElemSkillCnt;
    auto& buffs = _EntSrc->DataEntity->mElemTrigBuffs;
    if (const auto own = FindOwnBuff(); own != buffs.end()) buffs.erase(own);
  }
  void OnModifyAttr(int idx, const std::string& text) override {
    if (!ChangeArg(idx, text, "CPassiveSpellElemBomb")) return;
    const auto ownBuff = FindOwnBuff();  // before InitArg(), which may change mBuffID
    mBombData.InitArg(idx, text);
    if (ownBuff != _EntSrc->DataEntity->mElemTrigBuffs.end()) *ownBuff = mBombData.mBuffID;
  }

 private:
  std::vector<int>::iterator FindOwnBuff() const {
    return std::ranges::find(_EntSrc->DataEntity->mElemTrigBuffs, mBombData.mBuffID);
  }

  void OnTick(FP delta) {
    mTickPast += delta;
    if (mTickPast < mBombData.mInterval) return;
    mTickPast = 0;
    OnAttack();
  }

  void OnAttack() {
    if (_EntSrc->IsDead()) return;  // the spell stays: a friend may revive him
    constexpr int range = 10;
    const Entity* const target = WorldMgr::Get()->FindTargetInRange(*_EntSrc, range);
    if (!target || !target->CanBeHatred) return;
    const TSVector targetPos = target->Position();
    const auto data = std::make_shared<ElemBombData>(mBombData);  // a copy: a change only counts for later bombs
    CreateBomb(targetPos, data);
    constexpr int maxBombs = 64;  // more in the table are a mistake
    constexpr FP delay = 0.2_fp;  // s. All other bombs come together
    for (int i = 1; i < std::min(data->mNum, maxBombs); ++i) {
      mTimerSys->AddDelayToTrrgger(
          [self = Ref(this), targetPos, data](FP) {
            if (self->_HasInited && !IsDeadOrRemoved(self->_EntSrc)) self->CreateBomb(targetPos, data);
          },
          delay);
    }
  }

  void CreateBomb(TSVector targetPos, const std::shared_ptr<ElemBombData>& data) {
    const TSVector direction = (targetPos - _EntSrc->Position()).Normalized();
    constexpr FP distanceToHero = 1.5_fp;
    const auto bomb =
        WorldMgr::Get()->BulletCreater().GenerateBullet({.EntSelf = _EntSrc,
                                                         .BulletID = data->mBulletID,
                                                         .pos = _EntSrc->Position() + direction * distanceToHero,
                                                         .rota = MathUtils::getAngle(direction)});
    bomb->DataMgr().BombData = data;
  }

  ElemBombData mBombData;
  FP mTickPast;  // s since the last throw
};

// The hero leaves a trail behind him that gives buffs to enemies. When he has won the next fight, the trail disappears,
// and the spell does nothing any more.
//
// The trail consists of pieces. Whenever the hero has gone far enough, the head of the trail (`good`) jumps to him, and
// a new piece stays where the head was.
class ElemPath : public CPassiveSpell {
 protected:
  void OnLoad() override {
    // The arguments are in the skill's row, not in the spell's: "2|10" for a piece each 2 units, which lasts 10 s.
    const auto args = Split(_SkDat->sArgs, '|');
    createdis = ParseFP(args[0]);
    if (createdis <= 0 || args.size() < 2) {
      FailLoad("[CPassiveSpellElemPath] OnLoad needs the distance between two pieces, and how long they lie there");
      return;
    }
    ListenToHero(EntityEvent::PosBy, {this, &ElemPath::OnPositionBy});
    ListenToMap(QVMapEvent::PassRoom, {this, &ElemPath::OnPassRoom});
  }
  void OnUnLoad() override { RemoveGoods(); }

 private:
  void OnPositionBy(const std::string&, int, const EventArgs& args) {  // the hero's step
    if (args.empty()) return;
    currentdis += args[0].As<TSVector>().Length();
    if (currentdis < createdis) return;
    currentdis -= createdis;
    CreateOne();
  }

  void CreateOne() {
    if (good && good->IsDisposed()) good = nullptr;  // the last map has ended, and all its objects
    if (!good) {
      good = CreatePiece(_EntSrc->Position(), _EntSrc->transform->GetRotation(), true);
    } else {
      mList.push_back(CreatePiece(good->Position(), good->transform->GetRotation(), false));
    }
    std::erase_if(mList, [](const auto& piece) { return piece->IsDisposed(); });
    good->SetPosition(_EntSrc->Position());
  }

  // showEffect: the player sees the piece, and it stays until RemoveGoods().
  Ref<BaseEntity> CreatePiece(TSVector place, Rotation rotation, bool showEffect) {
    auto piece = WorldMgr::Get()->CreateEntityByTypeID(_Dat->iSkillID, ETypeEntity::SkillGoods, place, rotation,
                                                       {.owner = _EntSrc, .showEff = showEffect});
    dynamic_cast<SkillGoodBase&>(*piece).Init(*_EntSrc, *this);
    return piece;
  }

  void OnPassRoom(const std::string&, int, const EventArgs& args) {  // the layer of the room
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(_EntSrc);
    const bool isOwnRoom = !args.empty() && room && args[0].As<int>() == room->CurLayer;
    if (!isOwnRoom) return;
    RemoveGoods();
    StopListeningToHero();
  }

  void RemoveGoods() {
    auto pieces = std::exchange(mList, {});
    if (good) pieces.insert(pieces.begin(), std::exchange(good, nullptr));
    for (std::size_t i = pieces.size(); i-- > 0;) pieces[i]->DisposeAll();
  }

  FP createdis;                        // from one piece to the next
  FP currentdis;                       // that the hero has gone since the last piece
  Ref<BaseEntity> good;                // the head. Null: there is no trail
  std::vector<Ref<BaseEntity>> mList;  // the other pieces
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
