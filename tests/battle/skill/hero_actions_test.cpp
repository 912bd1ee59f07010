// What a skill does to its hero, and that he is himself again afterwards, however it ended.
#include "battle/skill/hero_actions.h"

#include "battle/combat/arena.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_comp.h"
#include "battle/skilldata/record_json.h"
#include "battle/world/frame_time.h"
#include "platform/engine/assets.h"
#include "platform/formats/json.h"
#include "shell/events/views.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

template <class Record>
Ref<Record> ParseRecord(const char* json) {
  const auto record = Make<Record>();
  QVSkillEditor::ReadJson(Json::Parse(json), *record);
  return record;
}

struct HeroActionsTest : ArenaTest {
  HeroActionsTest() : ArenaTest("") {}
  static Ref<SkillAction> CreateAction(const char* json) {
    return SkillAction::CreateSkillAction(*ParseRecord<QVSkillEditor::SkillAction>(json));
  }
  void StartSkill(const char* json) {
    const auto skill = Make<Skill>();
    skill->InitByCfg(
        Hero(), std::make_shared<SkillCfgOne>(
                    SkillCfgOne{.SkillCD = 1, .SkillTime = 1, .SkillConfig = ParseRecord<QVSkillEditor::Skill>(json)}));
    Hero().SkillComp->SkillList = {skill};
    skill->TriggerSkill();
  }
  int HeldWeapon() { return Hero().WeaponComp->GetCurWeaponData()->ID; }
  std::string_view State() { return Hero().AnimComp->AniFSMMachine->CurStateName(); }
};

// actionType is an ActionType of skill_records.h. These lend a weapon, let the hero grow, show an effect, play a clip,
// do nothing (7 and 9), and jump invisibly.
constexpr const char* everything = R"({"Actions": [
  {"actionType": 21, "Duration": 700, "Args": [{"IntValue": 90001}]},
  {"actionType": 22, "Duration": 700, "Args": [{"IntValue": 300}, {"IntValue": 2000}]},
  {"actionType": 2, "Duration": 700, "Args": [{"StrValue": "4000203"}, {}, {}, {"IntValue": 1}]},
  {"actionType": 1, "Duration": 700, "Args": [{"StrValue": "Skill01"}, {}]},
  {"actionType": 7, "Args": [{}]}, {"actionType": 9, "Args": [{}, {}]},
  {"actionType": 11, "Duration": 700, "Args": [{}, {}, {"FloatValue": 0.2}, {}, {"IntValue": 1}]}]})";

TEST_F(HeroActionsTest, RestoresTheHeroHoweverTheSkillEnds) {
  const int own = HeldWeapon();
  const std::function<void()> ends[] = {
      [&] { run.Step(20); },
      [&] { Hero().SkillComp->ChangeActiveSkill(10021); },
      [&] {
        Hero().SkillComp->SkillList[0]->ResetSkill();  // starts it again
        run.Step(1);
        EXPECT_EQ(HeldWeapon(), 90001);
        run.Step(20);
      },
      [&] {
        run.Map().GotoNextMap(false);
        EXPECT_TRUE(run.StepUntil([&] { return run.Map().CurMapIndex == 2; }));
        run.Step(60);
      },
      [&] {
        LevelRun::Kill(Hero());
        EXPECT_EQ(HeldWeapon(), own);
        const TSVector place = Hero().Position();
        run.Step(20);
        EXPECT_EQ(Hero().Position(), place);
        EXPECT_EQ(State(), "Dead");
      },
  };
  for (const auto& end : ends) {
    run.Take<LMEvent_ViewSetScale>();
    StartSkill(everything);
    run.Step(5);
    EXPECT_EQ(HeldWeapon(), 90001);
    EXPECT_FALSE(Hero().IsActive);
    EXPECT_EQ(run.World().GetEntities<EffectEntity>().size(), 1u);
    end();
    run.Step(2);
    EXPECT_EQ(HeldWeapon(), own);
    EXPECT_TRUE(Hero().IsActive);
    EXPECT_TRUE(Hero().AllowMove());
    EXPECT_TRUE(run.World().GetEntities<EffectEntity>().empty());
    EXPECT_EQ(run.Take<LMEvent_ViewSetScale>().back().Scale, 1);
  }
}

TEST_F(HeroActionsTest, GivesTheOwnWeaponToANewHeroAndNotTheOneOfTheSkill) {
  const int own = HeldWeapon();
  run.ChangeContext([](BattleContext& run) { run.iRoleID = 1101; });
  StartSkill(everything);
  run.Step(5);
  ASSERT_EQ(HeldWeapon(), 90001);
  run.World().OnChangeHero();
  EXPECT_EQ(HeldWeapon(), own);
}

TEST_F(HeroActionsTest, DoesNotCrashWhenTheBattleEndsDuringASkill) {
  StartSkill(everything);
  run.Step(5);
}

TEST_F(HeroActionsTest, LogsOneErrorForAWrongArgumentAndDoesNothing) {
  const int own = HeldWeapon();
  for (const char* const action :
       {R"({"actionType": 21, "Args": [{"IntValue": 12}]})", R"({"actionType": 22, "Args": [{}, {}]})",
        R"({"actionType": 2, "Args": [{"StrValue": "12"}, {}, {}, {}]})", R"({"actionType": 1})",
        R"({"actionType": 11, "Args": [{}, {}, {}, {}]})", R"({"actionType": 6, "Args": [{"StrValue": "12"}]})",
        R"({"actionType": 23, "Args": [{"IntValue": 3}, {"IntValue": 12}, {}, {}, {}, {}]})",
        R"({"actionType": 24, "Args": [{"IntValue": 160001}, {"IntValue": 2000000000}, {}, {}, {}]})",
        R"({"actionType": 24, "Args": [{"IntValue": 119999}, {"IntValue": 1}, {}, {}, {}]})"}) {
    ErrorLog log;
    const auto made = CreateAction(action);
    for (int frame = 0; frame < 3; ++frame) made->Simulate(Hero(), nullptr, frame);
    EXPECT_THAT(log.Take(), ElementsAre("QVSkillEditor.SkillAction skill data error")) << action;
    EXPECT_EQ(HeldWeapon(), own);
  }
}

TEST_F(HeroActionsTest, PlaysAClipAgainAfterARevival) {
  for (const bool falls : {true, false}) {
    StartSkill(everything);
    run.Step(5);
    EXPECT_EQ(State(), "Skill01");
    if (!falls) continue;
    LevelRun::Kill(Hero());
    run.Step(20);
    Hero().OnRevive();
    Heal(Hero());
    run.Step(5);
  }
}

// The first step is an eighth of the distance, the second one two eighths, and so on.
TEST_F(HeroActionsTest, JumpsFasterAndFasterAndInvisiblyUpToTheWall) {
  const auto jump = CreateAction(
      R"({"actionType": 11, "Duration": 528, "Args": [{}, {}, {"FloatValue": 0.5}, {}, {"IntValue": 1}]})");
  const TSVector start = Hero().Position();
  jump->Simulate(Hero(), nullptr, 0);
  EXPECT_FALSE(Hero().IsActive);
  EXPECT_FALSE(Hero().AllowMove());
  for (int frame = 1; frame <= 4; ++frame) jump->Simulate(Hero(), nullptr, LogicFrameDeltaFP * frame);
  EXPECT_NEAR((Hero().Position() - start).z.ToFloat(), 0.5 / 8 * 10, 0.001);
  for (int frame = 5; !jump->IsOver(); ++frame) jump->Simulate(Hero(), nullptr, LogicFrameDeltaFP * frame);
  EXPECT_TRUE(Hero().IsActive);
  EXPECT_TRUE(Hero().AllowMove());
  const auto far = CreateAction(R"({"actionType": 11, "Duration": 528, "Args": [{}, {}, {"FloatValue": 60}, {}, {}]})");
  for (int frame = 0; !far->IsOver(); ++frame) far->Simulate(Hero(), nullptr, LogicFrameDeltaFP * frame);
  EXPECT_TRUE(run.Map().GetCurRoomInstance()->IsPosInRoom(Hero().Position()));
}

TEST_F(HeroActionsTest, LetsTheHeroWalkAgainIfHeDiesDuringAJump) {
  const auto jump = CreateAction(R"({"actionType": 11, "Duration": 528, "Args": [{}, {}, {}, {}, {}]})");
  Hero().AnimComp->ForceState("Skill");
  Hero().BlockMove(BlockReason::MeleeStrike);
  jump->Simulate(Hero(), nullptr, 0);
  LevelRun::Kill(Hero());
  run.Step();
  jump->Simulate(Hero(), nullptr, LogicFrameDeltaFP);
  EXPECT_TRUE(jump->IsOver());
  EXPECT_TRUE(Hero().AllowMove());
}

TEST_F(HeroActionsTest, LetsTheHeroGrowSlowlyAndShrinkAtOnce) {
  const auto grow =
      CreateAction(R"({"actionType": 22, "Duration": 500, "Args": [{"IntValue": 250}, {"IntValue": 2000}]})");
  std::vector<float> sizes;
  for (int frame = 0; frame < 10; ++frame) {
    run.Take<LMEvent_ViewSetScale>();
    grow->Simulate(Hero(), nullptr, LogicFrameDeltaFP * frame);
    run.Step();
    for (const auto& event : run.Take<LMEvent_ViewSetScale>()) sizes.push_back(event.Scale.ToFloat());
  }
  const auto near = [](float size) { return testing::FloatNear(size, 0.001f); };
  EXPECT_THAT(sizes, ElementsAre(near(1.264f), near(1.528f), near(1.792f), near(2), near(1)));
}

// A monster is hurt in the first frame in which it is linked, and again after each interval.
TEST_F(HeroActionsTest, LinksTheNearestMonstersAndHurtsThemAtIntervals) {
  const auto first = AddTarget({0, 0, 2}), second = AddTarget({2.5_fp, 0, 0}), third = AddTarget({0, 0, -3}),
             far = AddTarget({0, 0, 4});
  ChangeAttribute(Hero(), "HitRate%", 10000);
  const auto link = CreateAction(R"({"actionType": 19, "Duration": -1, "Args": [{"IntValue": 4000}, {"IntValue": 2},
                               {"IntValue": 500}, {"IntValue": 70}, {}, {}]})");
  const auto lines = [&] {
    int count = 0;
    for (const auto* line : run.World().GetEntities<PureEffectEntity>())
      count += !IsDeadOrRemoved(line) && line->size.z >= 2;
    return count;
  };
  const auto hurts = [&](Entity& target, int frames) {
    std::vector<int> when;
    for (int frame = 0; frame < frames; ++frame) {
      Heal(target);
      link->Simulate(Hero(), nullptr, 0);
      if (LostHP(target) > 0) when.push_back(frame);
      EXPECT_LE(lines(), 2);
      run.Step();
    }
    return when;
  };
  EXPECT_THAT(hurts(*first, 18), ElementsAre(1, 9, 17));
  EXPECT_EQ(lines(), 2);
  EXPECT_GT(LostHP(*second), 0);
  EXPECT_EQ(LostHP(*third), 0);
  first->SetPosition(middle + TSVector{0, 0, 4});  // at exactly this distance, it isn't reached
  EXPECT_THAT(hurts(*third, 2), ElementsAre(0));
  EXPECT_EQ(LostHP(*far), 0);
  LevelRun::Kill(Hero());
  link->Simulate(Hero(), nullptr, 0);
  EXPECT_TRUE(link->IsOver());
  EXPECT_EQ(lines(), 0);
}

// An action that plays a clip must not stop his attacks for good, whatever he did before: shoot, draw a bow, or strike.
TEST_F(HeroActionsTest, LetsTheHeroAttackAgainAfterAClip) {
  const auto target = AddTarget({0, 0, 1.5_fp});
  ChangeAttribute(Hero(), "HitRate%", 10000);
  int now = 0;
  const auto step = [&] {
    const bool press = ++now % 20 < 15;  // a bow shoots when fire is released
    GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
        {.isInputFire = press, .touchState = press ? int(InputUIEventType::PressDown) : 0});
    run.Step();
    Heal(Hero());
    Hero().SetPosition(middle);
    target->SetPosition(middle + TSVector{0, 0, 1.5_fp});
  };
  for (const int weapon : {80001, 80004, 80005, 90001}) {
    Hero().WeaponComp->TmpReplaceWeapon(weapon);
    for (int wait = 0; wait < 20; wait += 3) {
      for (int frame = 0; frame < wait; ++frame) step();
      const auto play = CreateAction(R"({"actionType": 1, "Duration": 500, "Args": [{"StrValue": "Skill01"}, {}]})");
      for (int frame = 0; !play->IsOver(); ++frame) {
        play->Simulate(Hero(), nullptr, LogicFrameDeltaFP * frame);
        step();
      }
      run.Step(10);  // until his last bullets have landed
      Heal(*target);
      for (int frame = 0; frame < 80 && LostHP(*target) == 0; ++frame) step();
      EXPECT_GT(LostHP(*target), 0) << weapon << " after " << wait << " frames: " << State();
    }
    Hero().WeaponComp->TmpResumeWeapon();
  }
}

// --- helpers

struct SummonTest : HeroActionsTest {
  const Ref<SkillAction> summon = CreateAction(R"({"actionType": 24, "Duration": 500, "Args": [{"IntValue": 160001},
                                           {"IntValue": 3}, {}, {"IntValue": 2500}, {}]})");
  std::vector<TSVector> HelperPositions() {
    std::vector<TSVector> places;
    for (const auto* helper : run.World().GetEntities<AssistCalledEntity>()) {
      if (!IsDeadOrRemoved(helper)) places.push_back(helper->Position());
    }
    return places;
  }
};

TEST_F(SummonTest, CallsHelpersToTheNearestMonstersUntilTheSkillEnds) {
  CRoomInstance& room = *run.Map().GetCurRoomInstance();
  for (const auto& monster : room.GetCurRoomMonsters()) monster->DisposeAll();
  const auto near = AddTarget({3, 0, 0}), far = AddTarget({-4, 0, 0});
  near->RoomIndex = far->RoomIndex = room.index;
  const std::size_t effects = run.World().GetEntities<PureEffectEntity>().size();
  summon->Simulate(Hero(), nullptr, 0);
  run.Step();
  const auto places = HelperPositions();
  ASSERT_EQ(places.size(), 3u);
  EXPECT_LE(places[0].DistanceTo(near->Position()), 3);
  EXPECT_LE(places[0].DistanceTo(middle),
            1);  // of the free cells around the monster, it's the one nearest to the room's middle
  EXPECT_LE(places[1].DistanceTo(far->Position()), 3);
  const TSVector off = places[2] - middle;
  EXPECT_EQ(Max(Abs(off.x), Abs(off.z)), 2);
  summon->StopAction(Hero(), nullptr, 1);
  run.Step(5);
  EXPECT_EQ(HelperPositions().size(), 3u);
  summon->StartAction(Hero(), nullptr, 1);  // new helpers stay when the old ones leave
  run.Step(10);
  EXPECT_EQ(HelperPositions().size(), 3u);
  summon->StopAction(Hero(), nullptr, 1);
  run.Step(60);
  EXPECT_THAT(HelperPositions(), IsEmpty());
  EXPECT_EQ(run.World().GetEntities<PureEffectEntity>().size(), effects);
}

TEST_F(SummonTest, CallsHelpersAroundAHeroWhoIsOutsideOfTheRoom) {
  const auto& rooms = run.Map().GetRoomInsts();
  const auto other =
      std::ranges::find_if(rooms, [&](const auto& room) { return room.Get() != run.Map().GetCurRoomInstance(); });
  ASSERT_NE(other, rooms.end());
  const TSVector place = (*other)->GetRoomCenterWorldPos();
  Hero().SetPosition(place);
  summon->Simulate(Hero(), nullptr, 0);
  const auto places = HelperPositions();
  ASSERT_EQ(places.size(), 3u);
  for (const TSVector helper : places) EXPECT_NEAR(helper.DistanceTo(place).ToFloat(), 1, 0.001);
  EXPECT_NEAR((places[0] - place).x.ToFloat(), 0.866, 0.001);  // 60 degrees to the right
  EXPECT_NEAR((places[1] - place).z.ToFloat(), -1, 0.001);
  summon->StopAction(Hero(), nullptr, 1);
  run.Step(20);
  EXPECT_THAT(HelperPositions(), IsEmpty());
  for (const auto* shown : run.World().GetEntities<PureEffectEntity>()) EXPECT_NE(shown->FxID, 7000008);
  // With a wall to his right, the first helper comes to his left.
  Hero().SelfMoveBy({20, 0, 0}, {.throughEntity = true, .slipping = false});
  summon->StartAction(Hero(), nullptr, 1);
  const auto left = HelperPositions();
  ASSERT_EQ(left.size(), 3u);
  EXPECT_NEAR((left[0] - Hero().Position()).x.ToFloat(), -0.866, 0.001);
}

}  // namespace
