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
    case 0: mInterval = number; break;
    case 1: mNum = whole; break;
    case 2: mSpeed = number; break;
    case 3: mBombRadius = number; break;
    case 4: mElemType = GameBattleElementEnum(whole); break;
    case 5: mBuffID = whole; break;
    case 6: mBulletID = whole; break;
    case 7: mAttackRatio = number; break;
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

// Critical hits of the hero's bullets do more damage, also those of an element. Argument: added to the damage factor.
class ElemEtraCrit : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(1, "[CPassiveSpellElemEtraCrit] OnLoad argCnt < 1")) return;
    CEntityData& own = *_EntSrc->DataEntity;
    own.ExtraRate += ExtraRate = Integer(0);
    own.EnableElemCrit = true;
  }
  void OnUnLoad() override {
    _EntSrc->DataEntity->ExtraRate -= ExtraRate;
    _EntSrc->DataEntity->EnableElemCrit = false;  // also when another spell of this kind stays
  }

 private:
  FP ExtraRate;
};

// The hero throws bombs at the nearest enemy again and again. With several such spells, only the first one throws. But
// its bombs give the buffs of all of them. If he loses the first one, the others don't begin to throw.
class ElemBomb : public CPassiveSpell {
 protected:
  void OnLoad() override {
    if (!CheckArgs(7, "[CPassiveSpellElemBomb] OnLoad argCnt < 7") || !CheckBulletArg(6)) return;
    if (Integer(5) != 0 && !CheckBuffArg(5)) return;  // 0: none
    for (std::size_t i = 0; i < mArgs.size(); ++i) mBombData.InitArg(int(i), mArgs[i]);
    CEntityData& own = *_EntSrc->DataEntity;
    own.mElemTrigBuffs.push_back(mBombData.mBuffID);
    if (own.mElemSkillCnt++ <= 0) EachFrame({this, &ElemBomb::OnTick});
  }
  void OnUnLoad() override {
    --_EntSrc->DataEntity->mElemSkillCnt;
    auto& buffs = _EntSrc->DataEntity->mElemTrigBuffs;
    if (const auto own = FindOwnBuff(); own != buffs.end()) buffs.erase(own);
  }
  void OnModifyAttr(int idx, const std::string& text) override {
    if (!ChangeArg(idx, text, "CPassiveSpellElemBomb")) return;
    const auto own = FindOwnBuff();
    mBombData.InitArg(idx, text);
    if (own != _EntSrc->DataEntity->mElemTrigBuffs.end()) *own = mBombData.mBuffID;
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
    constexpr int most = 64;
    if (_EntSrc->IsDead()) return;  // the spell stays: a friend may revive him
    const Entity* const target = WorldMgr::Get()->FindTargetInRange(*_EntSrc, 10);
    if (!target || !target->CanBeHatred) return;
    const TSVector place = target->Position();
    const auto data = std::make_shared<ElemBombData>(mBombData);  // a change while the bombs fly is for the next ones
    CreateBomb(place, data);
    for (int i = 1; i < std::min(data->mNum, most); ++i) {  // the others come together, a moment later
      mTimerSys->AddDelayToTrrgger(
          [self = Ref(this), place, data](FP) {
            if (self->_HasInited && !IsDeadOrRemoved(self->_EntSrc)) self->CreateBomb(place, data);
          },
          0.2_fp);
    }
  }

  void CreateBomb(TSVector targetPos, const std::shared_ptr<ElemBombData>& data) {
    const TSVector way = (targetPos - _EntSrc->Position()).Normalized();
    const auto bomb = WorldMgr::Get()->BulletCreater().GenerateBullet({.EntSelf = _EntSrc,
                                                                       .BulletID = data->mBulletID,
                                                                       .pos = _EntSrc->Position() + way * 1.5_fp,
                                                                       .rota = MathUtils::getAngle(way),
                                                                       .elemType = data->mElemType});
    if (!bomb) return;
    bomb->DataMgr().BombData = data;
  }

  ElemBombData mBombData;
  FP mTickPast;
};

// The hero leaves a trail behind him that gives buffs to enemies. When he has won the next fight, the trail disappears,
// and the spell does nothing any more.
//
// The trail consists of pieces. The first one (`good`) follows the hero, and each new piece stays where `good` has
// been.
class ElemPath : public CPassiveSpell {
 protected:
  void OnLoad() override {
    const auto parts = Split(_SkDat->sArgs, '|');  // of the skill's row, not of the spell's
    createdis = ParseFP(parts[0]);
    if (createdis <= 0 || parts.size() < 2) {
      FailLoad("[CPassiveSpellElemPath] OnLoad needs the distance between two pieces, and how long they lie there");
      return;
    }
    ListenToHero(EntityEvent::PosBy, {this, &ElemPath::OnPositionBy});
    ListenToMap(QVMapEvent::PassRoom, {this, &ElemPath::OnPassRoom});
  }
  void OnUnLoad() override { RemoveGoods(); }

 private:
  void OnPositionBy(const std::string&, int, const EventArgs& args) {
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
    } else if (auto piece = CreatePiece(good->Position(), good->transform->GetRotation(), false)) {
      mList.push_back(std::move(piece));
    }
    std::erase_if(mList, [](const auto& piece) { return piece->IsDisposed(); });
    if (good) good->SetPosition(_EntSrc->Position());
  }

  Ref<BaseEntity> CreatePiece(TSVector place, Rotation rotation, bool showEffect) {
    auto made = WorldMgr::Get()->CreateEntityByTypeID(_Dat->iSkillID, ETypeEntity::SkillGoods, place, rotation,
                                                      {.owner = _EntSrc, .showEff = showEffect});
    if (auto* const piece = dynamic_cast<SkillGoodBase*>(made.Get())) piece->Init(*_EntSrc, *this);
    return made;
  }

  void OnPassRoom(const std::string&, int, const EventArgs& args) {
    const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(_EntSrc);
    if (args.empty() || !room || args[0].As<int>() != room->CurLayer) return;
    RemoveGoods();
    StopListeningToHero();
  }

  void RemoveGoods() {
    auto pieces = std::exchange(mList, {});
    if (good) pieces.insert(pieces.begin(), std::exchange(good, nullptr));
    for (std::size_t i = pieces.size(); i-- > 0;) pieces[i]->DisposeAll();
  }

  FP createdis;   // between two pieces
  FP currentdis;  // since the last one
  std::vector<Ref<BaseEntity>> mList;
  Ref<BaseEntity> good;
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
