// Mind the names: a passive skill that an entity has learnt is a CSpell. It consists of passive spells, which are of
// the class CPassiveSpell.
#include "battle/skill/passive_spell.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/skill_util.h"
#include "battle/world/timer_system.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/goods.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

// Carries a passive spell from the choice of its class to the undoing of its work. CreateSpell()
// picks the class by script name; Load() stores the rows, applies the attributes and calls
// OnLoad(), where a derived class checks its arguments and subscribes to events or frames. The
// helpers for this record each subscription, and UnLoad() works through the records, so a derived
// class only has to undo what it did beyond them. The helpers use hero and mTimerSys, which are
// null before Load().
CPassiveSpell::CPassiveSpell() : Object(&worldDeletionList) {}
CPassiveSpell::~CPassiveSpell() = default;

// --- the class of a script

void SpellClasses::Add(std::string_view script, Maker make) {
  // emplace() keeps the first entry if the name is taken. The key is only a view, so the
  // characters of the name have to outlive the map, as those of a string literal do.
  if (!makers.emplace(script, make).second) throw std::logic_error("two spells are called " + std::string(script));
}

Ref<CPassiveSpell> SpellClasses::Create(std::string_view script) const {
  const auto found = makers.find(script);
  return found != makers.end() ? found->second() : nullptr;
}

Ref<CPassiveSpell> CPassiveSpell::CreateSpell(std::string_view scriptID) {
  // Built once, on the first call. If two classes claim one script, Add() throws here.
  static const SpellClasses classes = [] {
    SpellClasses list;
    RegisterCritSpells(list);
    RegisterElementSpells(list);
    RegisterKillAndTimeSpells(list);
    RegisterShieldSpells(list);
    return list;
  }();
  const auto spell = classes.Create(scriptID);
  return spell ? spell : Make<CPassiveSpell>();
}

// --- a spell

void CPassiveSpell::Load(Entity& entity, Row<TSkill_skill> ofSkill, Row<TSkill_alone> ofSpell) {
  isLoaded = true;
  hero = &entity;
  spellRow = ofSpell;
  skillRow = ofSkill;
  mTimerSys = TimerSystem::Get();
  CSkillUtil::AddAttrsToList(spellRow->sAttributes, attributeChanges);
  hero->DataEntity->ApplyOrRevert(attributeChanges, CEntityData::apply);
  effect = CSkillUtil::CreateStationaryEffect(spellRow->iCreateEffectID, entity);
  // Last, because OnLoad() needs the fields set above. If it finds bad arguments, the attributes
  // and the effect stay until UnLoad().
  OnLoad();
}

void CPassiveSpell::UnLoad() {
  // Makes a second call harmless: reverting twice would subtract the attributes twice.
  if (!isLoaded) return;
  isLoaded = false;
  const Ref<CPassiveSpell> keep(this);  // the calls below may release the last reference
  if (const auto shown = std::exchange(effect, nullptr)) shown->DisposeAll();
  hero->DataEntity->ApplyOrRevert(attributeChanges, CEntityData::revert);
  for (const auto& [event, handle] : std::exchange(heroEvents, {})) hero->RemoveEvent(event, handle);
  CMapMgr* const map = CMapMgr::Get();
  for (const auto& [event, handle] : std::exchange(mapEvents, {})) {
    if (map) map->RemoveEvent(event, handle);
  }
  for (const auto& update : std::exchange(updates, {})) mTimerSys->RemoveFromUpdater(update);
  // By now no event or tick of this spell is registered, so none can start again what OnUnLoad()
  // ends.
  if (!loadFailed) OnUnLoad();
}

// --- arguments

std::optional<FP> CPassiveSpell::ToNumber(std::string_view text) {
  const auto number = ParseFloat(text);
  return number ? std::optional(FP::FromFloat(*number)) : std::nullopt;
}

// Text that ParseInt() rejects is read as a fixed-point number and rounded down, and text that is
// no number gives 0. An index without an argument makes at() throw.
int CPassiveSpell::Integer(std::size_t i) const { return ParseInt(mArgs.at(i)).value_or(Number(i).Floor()); }

bool CPassiveSpell::FailLoad(std::string_view reason) {
  Diagnostic::Error("{0}", reason);
  loadFailed = true;
  return false;
}

// Needs CheckArgs() first, since mArgs is empty until then. FailLoad() returns false, so the whole
// expression is false exactly if the row is missing.
bool CPassiveSpell::CheckBulletArg(std::size_t i) {
  return CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(Integer(i)) ||
         FailLoad(Format("[CPassiveSpell] {0}: there is no bullet {1}", spellRow->iSkillID, mArgs[i]));
}
bool CPassiveSpell::CheckBuffArg(std::size_t i) {
  return CDTMgr::Instance().DT_Buff_Alone.GetItemByID(Integer(i)) ||
         FailLoad(Format("[CPassiveSpell] {0}: there is no buff {1}", spellRow->iSkillID, mArgs[i]));
}

bool CPassiveSpell::CheckArgs(std::size_t minCount, std::string_view errorIfFewer, std::size_t firstNumber) {
  mArgs = CDTMgr::SpliteStrToString(spellRow->sArgs, '|');
  if (mArgs.size() < minCount) return FailLoad(errorIfFewer);
  // Arguments beyond minCount are checked, too. With noNumbers, the start is the largest
  // std::size_t, so the loop never runs.
  for (std::size_t i = firstNumber; i < mArgs.size(); ++i) {
    if (!ToNumber(mArgs[i]))
      return FailLoad(Format("[CPassiveSpell] {0}: {1} is no number", spellRow->iSkillID, mArgs[i]));
  }
  return true;
}

bool CPassiveSpell::ChangeArg(int idx, const std::string& text, std::string_view className) {
  if (loadFailed) return false;
  // The sign is tested first, because a negative index would turn into a huge one in the cast.
  if (idx < 0 || std::size_t(idx) >= mArgs.size()) {
    Diagnostic::Error("[{0}] OnModifyAttr attrIdx out of range, attrIdx = {1}", className, idx);
    return false;
  }
  std::string& arg = mArgs[std::size_t(idx)];
  // The present text decides what is allowed: 1500 can become 1200 but not "fast", while an
  // argument that is no number takes any text. So a number that CheckArgs() accepted stays a
  // number.
  const bool needsNumber = ToNumber(arg).has_value();
  if (needsNumber && !ToNumber(text)) {
    Diagnostic::Error("[{0}] OnModifyAttr {1} is no number", className, text);
    return false;
  }
  arg = text;
  return true;
}

// --- events

void CPassiveSpell::ListenToHero(std::string_view event, EventHandle handle) {
  hero->AddEvent(event, handle);
  heroEvents.emplace_back(event, handle);
}
void CPassiveSpell::ListenToMap(std::string_view event, EventHandle handle) {
  CMapMgr* const map = CMapMgr::Get();
  // Without a map nothing is subscribed or recorded, and the spell simply gets no map events.
  if (!map) return;
  map->AddEvent(event, handle);
  mapEvents.emplace_back(event, handle);
}
void CPassiveSpell::EachFrame(Handler<FP> update) {
  mTimerSys->AddToUpdater(update);
  updates.push_back(update);
}
