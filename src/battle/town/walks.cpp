#include "battle/town/walks.h"

#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/town/people.h"
#include "battle/world/math_utils.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/events/town.h"
#include "shell/post.h"

namespace {

class TownBehavior : public MonsterPattern {
 public:
  explicit TownBehavior(::Entity& entity, FP talkInterval = 0)
      : MonsterPattern(entity), npc(dynamic_cast<NPCEntity&>(entity)), talkInterval(talkInterval) {}

 protected:
  void Initialize() override {
    MonsterPattern::Initialize();
    nextTalkTime = Now() + talkInterval;
  }
  // The hero who stands near this person and can talk to him. Null: none.
  const Player* Visitor() const { return npc.IsCanOprate() ? npc.HeroInReach() : nullptr; }
  void Face(const Player& player) { TurnControl().RotateHero(MathUtils::getAngle(player.Position() - npc.Position())); }

  // Calls out if it is time for that, and nobody else speaks. True: has called out.
  bool Talk() {
    constexpr int retryDelay = 2;  // s
    if (talkInterval <= 0 || Now() < nextTalkTime || !npc.BaseEntView) return false;
    const bool isQuiet = !TalkingNpc();
    nextTalkTime = Now() + (isQuiet ? talkInterval : retryDelay);
    if (!isQuiet) return false;
    BeginTalk(npc);
    X2MBridge::Post(LMEvent_NPCShowTalk{.EntityID = npc.ID});
    return true;
  }
  NPCEntity& npc;

 private:
  const FP talkInterval;
  FP nextTalkTime;
};

// Stands, and plays a clip from time to time.
class AIBehavior_Stay : public TownBehavior {
 public:
  AIBehavior_Stay(::Entity& entity, FP idleAnimInterval) : TownBehavior(entity), clipInterval(idleAnimInterval) {}

 protected:
  void Initialize() override {
    TownBehavior::Initialize();
    nextClipTime = Now() + clipInterval;
    AniMachine().ForceState("Idle");
  }
  EAIBehaviorState FrameTick(FP) override {
    if (clipInterval > 0 && Now() >= nextClipTime) {
      nextClipTime = Now() + clipInterval;
      const bool isEvenSecond = Now().Floor() % 2 == 0;
      PlayState(isEvenSecond ? "Skill01" : "Skill02");
    }
    return EAIBehaviorState::RUNNING;
  }

 private:
  const FP clipInterval;
  FP nextClipTime;
};

// Stands and calls out, or faces a visitor.
class AIBehavior_Yell : public TownBehavior {
 public:
  using TownBehavior::TownBehavior;

 protected:
  void Initialize() override {
    TownBehavior::Initialize();
    AniMachine().ForceState("Idle");
  }
  EAIBehaviorState FrameTick(FP) override {
    if (const Player* const visitor = Visitor()) {
      Face(*visitor);
    } else if (Talk()) {
      PlayState("Skill01");
    }
    return EAIBehaviorState::RUNNING;
  }
};

// Walks along a path to a goal, and stops while there is a visitor.
class AIBehavior_MoveWorldPath : public TownBehavior {
 public:
  AIBehavior_MoveWorldPath(::Entity& entity, AIBehaviorTree_Npc::Path path, FP talkInterval)
      : TownBehavior(entity, talkInterval), path(std::move(path)) {}

 protected:
  void Initialize() override {
    TownBehavior::Initialize();
    ChooseStart();
    if (!path.empty()) StartRun();
  }
  virtual void ChooseStart() = 0;  // sets last, next and goal
  virtual void OnArrived() = 0;    // at the goal. May choose another one

  EAIBehaviorState FrameTick(FP) override {
    const Player* const visitor = Visitor();
    if (path.empty() || visitor || !npc.IsEnableMove) {
      StopRun();
      if (visitor) Face(*visitor);
      return EAIBehaviorState::RUNNING;
    }
    Talk();
    if (!isRunning) StartRun();
    constexpr FP nearDistance = 0.5_fp;
    if (npc.Position().DistanceTo(path[next]) < nearDistance) {
      last = next;
      if (next == goal) {
        OnArrived();
        const bool hasEnded = State() != EAIBehaviorState::RUNNING;  // OnArrived() has started another behaviour
        if (hasEnded) return EAIBehaviorState::RUNNING;
      } else {
        next = next < goal ? next + 1 : next - 1;
      }
    }
    SetHeading((path[next] - npc.Position()).Normalized());
    Walk();
    return EAIBehaviorState::RUNNING;
  }

  void Terminate() override {
    StopRun();
    MonsterPattern::Terminate();
  }

  AIBehaviorTree_Npc::Path path;
  std::size_t last = 0, next = 0, goal = 0;  // indexes in the path: the place that was reached last, the next, the goal

 private:
  void StartRun() {
    isRunning = true;
    StartWalk();
    AniMachine().ForceState("Run");
  }
  void StopRun() {
    if (!isRunning) return;
    isRunning = false;
    StopWalk();
    AniMachine().ForceState("Idle");
  }
  bool isRunning = false;
};

// Walks to random places of the path.
class Patrol : public AIBehavior_MoveWorldPath {
 public:
  using AIBehavior_MoveWorldPath::AIBehavior_MoveWorldPath;

 private:
  void ChooseStart() override {
    if (path.size() < 2) path.clear();  // nowhere to go
    next = goal = 0;
    const auto distance = [this](TSVector place) { return npc.Position().DistanceTo(place); };
    last = std::size_t(std::ranges::min_element(path, {}, distance) - path.begin());
  }
  void OnArrived() override {  // the next goal is random
    constexpr int maxDraws = 11;
    const int here = int(next), placeCount = int(path.size());
    int newGoal = here;
    for (int i = 0; i < maxDraws && newGoal == here; ++i) newGoal = RandomMgr::Get().Range(0, placeCount);
    if (newGoal == here) newGoal = here + 1 < placeCount ? here + 1 : here - 1;  // bad luck with all draws
    goal = std::size_t(newGoal);
    next = newGoal > here ? next + 1 : next - 1;
  }
  void Terminate() override {
    npc.PatrolPosIndex = int(last);
    AIBehavior_MoveWorldPath::Terminate();
  }
};

// Walks to the end of the path, and calls onFinished there.
class WalkPathOnce : public AIBehavior_MoveWorldPath {
 public:
  WalkPathOnce(::Entity& entity, AIBehaviorTree_Npc::Path path, std::function<void()> finish)
      : AIBehavior_MoveWorldPath(entity, std::move(path), 0), onFinished(std::move(finish)) {}

 private:
  void ChooseStart() override {
    if (path.empty()) path = {npc.Position()};
    next = 0;
    goal = path.size() - 1;
  }
  void OnArrived() override {  // in each frame, if the person stays at the goal
    if (const auto callback = std::exchange(onFinished, {})) callback();
  }
  std::function<void()> onFinished;  // empty after its call
};

}  // namespace

void AIBehaviorTree_Npc::Start(BehaviorNode leaf) {
  Abort();
  _root = Sequence({std::move(leaf)});
}

void AIBehaviorTree_Npc::StartStay(FP idleAnimInterval) { Start(Leaf<AIBehavior_Stay>(idleAnimInterval)); }
void AIBehaviorTree_Npc::StartYell(FP talkInterval) { Start(Leaf<AIBehavior_Yell>(talkInterval)); }
void AIBehaviorTree_Npc::StartPatrol(const Path& posList, FP talkInterval) {
  Start(Leaf<Patrol>(posList, talkInterval));
}
void AIBehaviorTree_Npc::StartOutDoor(const Path& patrolPosList, const Path& outdoorPosList,
                                      std::function<void()> finishCb) {
  Abort();  // at its end, a patrol sets PatrolPosIndex
  const int placeCount = int(patrolPosList.size());
  const int here = std::clamp(dynamic_cast<NPCEntity&>(*Entity).PatrolPosIndex, 0, std::max(placeCount - 1, 0));
  const int step = here < placeCount / 2 ? -1 : 1;  // to the nearer end
  Path path;
  for (int i = here; i >= 0 && i < placeCount; i += step) path.push_back(patrolPosList[std::size_t(i)]);
  path.insert(path.end(), outdoorPosList.begin(), outdoorPosList.end());
  Start(Leaf<WalkPathOnce>(std::move(path), std::move(finishCb)));
}
