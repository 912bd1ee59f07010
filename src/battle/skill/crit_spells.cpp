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

constexpr int most = 64;  // bullets, leaps, or targets of a leap. Larger numbers in the table are mistakes

class CritSpell : public CPassiveSpell {
 protected:
  // Argument 0 is the kind of weapon. Without it, the spell's own bullets would set off the spell again.
  bool CheckCountArgs(std::initializer_list<std::size_t> counts) {
    const auto sensible = [this](std::size_t i) { return Integer(i) >= 1; };
    return (Integer(0) >= 1 && std::ranges::all_of(counts, sensible)) ||
           FailLoad("[CPassiveSpell] a count or the kind of weapon makes no sense: " + std::string(_Dat->sArgs));
  }
  void ListenToCrits() { ListenToHero(EntityEvent::Crit, {this, &CritSpell::OnHitCrit}); }
  virtual void OnCrit(Entity& target) = 0;

 private:
  // A spell's hits may be critical themselves. They must not set off a spell, or this would never end.
  void OnHitCrit(const std::string&, int, const EventArgs& args) {
    const Ref<Entity> target(args.size() < 3 ? nullptr : args[1].Entity<Entity>());
    bool& striking = _EntSrc->SkillAgent->isCritSpellActive;
    if (!target || args[2].As<int>() != Integer(0) || striking) return;
    const struct Strike {
      bool& on;
      explicit Strike(bool& on) : on(on) { on = true; }
      ~Strike() { on = false; }
    } strike(striking);
    OnCrit(*target);
  }
};

// Bullets fly from the target to all sides. Arguments: the kind of weapon, the number of directions, of bullets, the
// bullet, its range, and a speed that nothing reads. If there are more bullets than directions, all fly the same way.
class CritBulletPath : public CritSpell {
 protected:
  void OnLoad() override {
    if (CheckArgs(6, "[CPassiveSpellCritBulletPath] OnLoad argCnt < 6") && CheckCountArgs({1, 2}) && CheckBulletArg(3))
      ListenToCrits();
  }
  void OnCrit(Entity& target) override {
    const int slots = Integer(1), count = std::min(Integer(2), most), step = 360 / slots;
    const TSVector center = target.Position();
    int slot = RandomMgr::Get().Range(0, slots);
    for (int i = 0; i < count; ++i) {
      Shoot(center, slot * step);
      slot = (slot + slots / count) % slots;
    }
  }

 private:
  void Shoot(TSVector center, int angle) {
    const TSVector place = center + TSVector{Sin(angle), 0, Cos(angle)};
    const auto bullet = WorldMgr::Get()->BulletCreater().GenerateBullet(
        {.EntSelf = _EntSrc, .BulletID = Integer(3), .pos = place, .rota = angle});
    if (!bullet) return;
    bullet->SetPosition(place);
    if (auto* const path = dynamic_cast<BulletHurtPath*>(bullet.Get())) {
      path->SetDir(place - center);
      path->SetMaxRange(Integer(4));
    }
  }
};

// Lightning leaps from the target to the monsters around it, and then on from the nearest of them. It hurts each
// monster once. Arguments: the kind of weapon, the targets of a leap, the distance in thousandths, the number of leaps.
class ThunderSeparate : public CritSpell {
 protected:
  void OnLoad() override {
    if (CheckArgs(4, "[CPassiveSpellThunderSeparate] OnLoad argCnt < 4") && CheckCountArgs({1, 3})) ListenToCrits();
  }
  void OnCrit(Entity& target) override {
    WorldMgr& world = *WorldMgr::Get();
    const int each = std::min(Integer(1), most), jumps = std::min(Integer(3), most);
    std::vector<Ref<Entity>> reached{Ref(&target)};
    std::vector<BulletLinkData> links;
    Ref<Entity> center(&target);
    for (int jump = 0; jump < jumps; ++jump) {
      const auto around = world.GetRoundMonstersByPos(center->Position(), Number(2) / 1000, center.Get());
      if (around.empty()) break;
      for (std::size_t i = 0; i < std::min(around.size(), std::size_t(each)); ++i) {
        if (std::ranges::find(reached, around[i]) != reached.end()) continue;
        links.push_back({center->Position(), around[i]->Position()});
        reached.push_back(around[i]);
      }
      center = around[0];  // the nearest, even if it was hurt already
    }
    for (const auto& line : std::exchange(lines, {})) _EntSrc->DisposeEffect(line.Get());
    for (const BulletLinkData& link : links) {
      if (auto line = CreateThunderLink(*_EntSrc, link, 200)) lines.push_back(std::move(line));
    }
    for (std::size_t i = 1; i < reached.size(); ++i) {
      if (!IsDeadOrRemoved(reached[i].Get())) world.TrigBulletHurt(*_EntSrc, *reached[i], {});
    }
  }

 private:
  std::vector<Ref<EffectEntity>> lines;
};

}  // namespace

void RegisterCritSpells(SpellClasses& classes) {
  classes.Add<CritBulletPath>("CritBulletPath");
  classes.Add<ThunderSeparate>("ThunderSeparate");
}
