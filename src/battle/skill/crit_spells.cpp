// Spells that react to the hero's critical hits with one kind of weapon. The class has the name of the spell's script.
#include <algorithm>

#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/interval_hurts.h"
#include "battle/entity/entity.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/thunder_link.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables/skills.h"

namespace {

constexpr int maxCount = 64;  // of bullets, leaps, or targets of a leap. Larger numbers in the table are mistakes

class CritSpell : public CPassiveSpell {
 protected:
  static constexpr std::size_t weaponKind = 0;  // the first argument: the WeaponType whose hits set off the spell

  // The arguments at these indexes have to be 1 or more. So has the kind of weapon: with WeaponType::None, the spell's
  // own bullets would set off the spell again.
  bool CheckCountArgs(std::initializer_list<std::size_t> indexes) {
    const auto isPositive = [this](std::size_t i) { return Integer(i) >= 1; };
    return (isPositive(weaponKind) && std::ranges::all_of(indexes, isPositive)) ||
           FailLoad("[CPassiveSpell] a count or the kind of weapon makes no sense: " + std::string(spellRow->sArgs));
  }
  void ListenToCrits() { ListenToHero(EntityEvent::Crit, {this, &CritSpell::OnHitCrit}); }
  virtual void OnCrit(Entity& target) = 0;

 private:
  struct Activation {  // sets a flag, and resets it at the end of the block, also after an exception
    bool& flag;
    explicit Activation(bool& flag) : flag(flag) { flag = true; }
    ~Activation() { flag = false; }
  };

  void OnHitCrit(const std::string&, int, const EventArgs& args) {  // the damage, the target, the WeaponType
    const Ref<Entity> target(args[1].Entity<Entity>());
    const int usedWeapon = args[2].As<int>();
    if (!target || usedWeapon != Integer(weaponKind)) return;
    // The hits of a spell may be critical, too. If they set off spells again, this would never end.
    bool& isSpellActive = hero->SkillAgent->isCritSpellActive;
    if (isSpellActive) return;
    const Activation activation(isSpellActive);
    OnCrit(*target);
  }
};

// Bullets fly from the target to all sides.
class CritBulletPath : public CritSpell {
  enum ArgIndex : std::size_t { directionCount = 1, bulletCount, bulletID, range, speed };  // nothing reads the speed

 protected:
  void OnLoad() override {
    if (CheckArgs(6, "[CPassiveSpellCritBulletPath] OnLoad argCnt < 6") &&
        CheckCountArgs({directionCount, bulletCount}) && CheckBulletArg(bulletID)) {
      ListenToCrits();
    }
  }
  void OnCrit(Entity& target) override {
    const int directions = Integer(directionCount), bullets = std::min(Integer(bulletCount), maxCount);
    const int degreesApart = 360 / directions;
    const TSVector center = target.Position();
    const int first = RandomMgr::Get().Range(0, directions);
    for (int i = 0; i < bullets; ++i) {
      const int direction = (first + i * directions / bullets) % directions;
      Shoot(center, direction * degreesApart);
    }
  }

 private:
  void Shoot(TSVector center, int angle) {
    const TSVector place = center + TSVector{Sin(angle), 0, Cos(angle)};
    const auto bullet = WorldMgr::Get()->BulletCreater().GenerateBullet(
        {.EntSelf = hero, .BulletID = Integer(bulletID), .pos = place, .rota = angle});
    bullet->SetPosition(place);
    if (auto* const path = dynamic_cast<HurtingPathBullet*>(bullet.Get())) {
      path->SetDir(place - center);
      path->SetMaxRange(Integer(range));
    }
  }
};

// Lightning leaps from the target to the monsters around it, and then on from the nearest of them. It hurts each
// monster once.
class ThunderSeparate : public CritSpell {
  enum ArgIndex : std::size_t { targetsPerLeap = 1, range, leapCount };  // the range is in mm

 protected:
  void OnLoad() override {
    if (CheckArgs(4, "[CPassiveSpellThunderSeparate] OnLoad argCnt < 4") &&
        CheckCountArgs({targetsPerLeap, leapCount})) {
      ListenToCrits();
    }
  }
  void OnCrit(Entity& target) override {
    std::vector<Ref<Entity>> reached{Ref(&target)};
    std::vector<BulletLinkData> links;
    FindTargets(reached, links);

    // --- the bolts replace those of the last hit
    for (const auto& bolt : std::exchange(bolts, {})) hero->DisposeEffect(bolt.Get());
    for (const BulletLinkData& link : links) {
      constexpr int duration = 200;  // ms
      if (auto bolt = CreateThunderLink(*hero, link, duration)) bolts.push_back(std::move(bolt));
    }

    // --- damage
    for (std::size_t i = 1; i < reached.size(); ++i) {  // the first one has taken the critical hit
      if (!IsDeadOrRemoved(reached[i].Get())) WorldMgr::Get()->TrigBulletHurt(*hero, *reached[i], {});
    }
  }

 private:
  // Begins at the first entity of `reached`, and adds all to which the lightning leaps.
  void FindTargets(std::vector<Ref<Entity>>& reached, std::vector<BulletLinkData>& links) const {
    const auto maxTargets = std::size_t(std::min(Integer(targetsPerLeap), maxCount));
    const int leaps = std::min(Integer(leapCount), maxCount);
    Ref<Entity> center = reached[0];
    for (int leap = 0; leap < leaps; ++leap) {
      const auto monsters =
          WorldMgr::Get()->GetRoundMonstersByPos(center->Position(), Number(range) / 1000, center.Get());
      if (monsters.empty()) return;
      for (std::size_t i = 0; i < std::min(monsters.size(), maxTargets); ++i) {
        if (std::ranges::find(reached, monsters[i]) != reached.end()) continue;
        links.push_back({center->Position(), monsters[i]->Position()});
        reached.push_back(monsters[i]);
      }
      center = monsters[0];  // the nearest, even if the lightning has already reached it
    }
  }

  std::vector<Ref<EffectEntity>> bolts;
};

}  // namespace

void RegisterCritSpells(SpellClasses& classes) {
  classes.Add<CritBulletPath>("CritBulletPath");
  classes.Add<ThunderSeparate>("ThunderSeparate");
}
