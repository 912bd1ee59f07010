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

class TownBehavior : public AIBehavior_move {
 public:
  explicit TownBehavior(::Entity& entity, FP talkInterval = 0)
      : AIBehavior_move(entity), npc(dynamic_cast<NPCEntity&>(entity)), talkInterval(talkInterval) {}

 protected:
  void Initialize() override {
    AIBehavior_move::Initialize();
    nextTalk = Now() + talkInterval;
  }
  // The hero who stands at this person and can talk to him; null: none.
  const Player* Visitor() const { return npc.IsCanOprate() ? npc.HeroInReach() : nullptr; }
  void Face(const Player& player) { TurnControl().RotateHero(MathUtils::getAngle(player.Position() - npc.Position())); }

  // Calls out if it is time for that. If another person speaks, this one tries again 2 s later.
  bool Talk() {
    constexpr int untilNextTry = 2;
    if (talkInterval <= 0 || Now() < nextTalk || !npc.BaseEntView) return false;
    const bool mayTalk = !TalkingNpc();
    nextTalk = Now() + (mayTalk ? talkInterval : untilNextTry);
    if (!mayTalk) return false;
    BeginTalk(npc);
    X2MBridge::Post(LMEvent_NPCShowTalk{.EntityID = npc.ID});
    return true;
  }
  NPCEntity& npc;

 private:
  const FP talkInterval;
  FP nextTalk;
};

class AIBehavior_Stay : public TownBehavior {
 public:
  AIBehavior_Stay(::Entity& entity, FP idleAnimInterval) : TownBehavior(entity), interval(idleAnimInterval) {}

 protected:
  void Initialize() override {
    TownBehavior::Initialize();
    next = Now() + interval;
    AniMachine().ForceState("Idle");
  }
  EAIBehaviorState FrameTick(FP) override {
    if (interval > 0 && Now() >= next) {
      next = Now() + interval;
      PlayState(Now().Floor() % 2 == 0 ? "Skill01" : "Skill02");
    }
    return EAIBehaviorState::RUNNING;
  }

 private:
  const FP interval;
  FP next;
};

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

// Walks along the path to a goal. Stops while a hero stands at him. OnArrived may choose another goal.
class AIBehavior_MoveWorldPath : public TownBehavior {
 public:
  AIBehavior_MoveWorldPath(::Entity& entity, AIBehaviorTree_Npc::Path path, FP talkInterval)
      : TownBehavior(entity, talkInterval), path(std::move(path)) {}

 protected:
  void Initialize() override {
    TownBehavior::Initialize();
    Begin();
    if (!path.empty()) Go();
  }
  virtual void Begin() = 0;
  virtual void OnArrived() = 0;  // at the goal

  EAIBehaviorState FrameTick(FP) override {
    const Player* const visitor = Visitor();
    if (path.empty() || visitor || !npc.IsEnableMove) {
      if (std::exchange(isWalking, false)) Stop();
      if (visitor) Face(*visitor);
      return EAIBehaviorState::RUNNING;
    }
    Talk();
    if (!isWalking) Go();
    constexpr FP near = 0.5_fp;
    if (npc.Position().DistanceTo(path[at]) < near) {
      last = at;
      if (at == goal) {
        OnArrived();
        // OnArrived may have started another behaviour, and ended this one.
        if (State() != EAIBehaviorState::RUNNING) return EAIBehaviorState::RUNNING;
      } else {
        at = at < goal ? at + 1 : at - 1;
      }
    }
    SetHeading((path[at] - npc.Position()).Normalized());
    Walk();
    return EAIBehaviorState::RUNNING;
  }

  void Terminate() override {
    if (std::exchange(isWalking, false)) Stop();
    AIBehavior_move::Terminate();
  }

  AIBehaviorTree_Npc::Path path;
  std::size_t last = 0, at = 0, goal = 0;  // places of the path: the last one he came to, the next one, and the goal

 private:
  void Go() {
    isWalking = true;
    StartWalk();
    AniMachine().ForceState("Run");
  }
  void Stop() {
    StopWalk();
    AniMachine().ForceState("Idle");
  }
  bool isWalking = false;
};

class Patrol : public AIBehavior_MoveWorldPath {
 public:
  using AIBehavior_MoveWorldPath::AIBehavior_MoveWorldPath;

 private:
  void Begin() override {
    if (path.size() < 2) path.clear();  // nowhere to go
    at = goal = 0;
    const auto distance = [this](TSVector place) { return npc.Position().DistanceTo(place); };
    last = std::size_t(std::ranges::min_element(path, {}, distance) - path.begin());
  }
  // Goes to another place by chance. If he draws the place where he is each time, he goes to the next one.
  void OnArrived() override {
    constexpr int mostDraws = 11;
    const int here = int(at), places = int(path.size());
    int next = here;
    for (int i = 0; i < mostDraws && next == here; ++i) next = RandomMgr::Get().Range(0, places);
    if (next == here) next = here + 1 < places ? here + 1 : here - 1;
    goal = std::size_t(next);
    at = next > here ? at + 1 : at - 1;
  }
  void Terminate() override {
    npc.PatrolPosIndex = int(last);
    AIBehavior_MoveWorldPath::Terminate();
  }
};

class WalkPathOnce : public AIBehavior_MoveWorldPath {
 public:
  WalkPathOnce(::Entity& entity, AIBehaviorTree_Npc::Path path, std::function<void()> finish)
      : AIBehavior_MoveWorldPath(entity, std::move(path), 0), onFinished(std::move(finish)) {}

 private:
  void Begin() override {
    if (path.empty()) path = {npc.Position()};
    at = 0;
    goal = path.size() - 1;
  }
  void OnArrived() override {
    if (const auto then = std::exchange(onFinished, {}))
      then();  // once: he may stay at the goal, and arrive in each frame
  }
  std::function<void()> onFinished;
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
  Abort();  // a patrol writes PatrolPosIndex when it ends
  const int places = int(patrolPosList.size());
  const int here = std::clamp(dynamic_cast<NPCEntity&>(*Entity).PatrolPosIndex, 0, std::max(places - 1, 0));
  const int step = here < places / 2 ? -1 : 1;
  Path way;
  for (int i = here; i >= 0 && i < places; i += step) way.push_back(patrolPosList[std::size_t(i)]);
  way.insert(way.end(), outdoorPosList.begin(), outdoorPosList.end());
  Start(Leaf<WalkPathOnce>(std::move(way), std::move(finishCb)));
}
