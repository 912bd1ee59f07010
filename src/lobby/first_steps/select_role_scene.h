// The scene in which a new player sees the intro and picks his first hero. Two heroes, Nini and Kaka, stand there, and
// the picked one runs to the middle.
#pragma once

#include "lobby/heroes/role_editing_module.h"
#include "platform/engine/animator.h"
#include "platform/engine/node.h"
#include "platform/engine/video.h"

// Moves one of the heroes between his own place and the middle.
class FirstHeroRunner : public Component {
 public:
  void Init(Node& model, Vector3 originPos, Vector3 shownPos, bool startsInMiddle);
  void MoveForward();  // to the middle, unless he is there
  void MoveBack();     // to his own place, unless he is there
  bool IsMoving() const { return isMoving; }
  static constexpr float moveSpeed = 1.5f;  // runs per second: each run takes 1 / 1.5 s, whatever its length is

 private:
  void Update() override;
  void RunTo(Vector3 target);
  Weak<Node> model;
  Weak<ClipPlayer> aniSrc;
  Vector3 originPos, shownPos;  // his own place, and the middle
  Vector3 targetPos, dir;       // of the last run: its end, and the way from its start to its end
  Quaternion originEuler;       // the rotation of the standing model
  bool posInOrigin = true;      // he stands at his own place, or runs there
  bool isMoving = false;
};
using RoleInitMoveCtrl = FirstHeroRunner;  // old name

class FirstHeroScene : public Component {
 public:
  static constexpr int ID_NINI = RoleEditing_Module::firstHeroes[0], ID_KAKA = RoleEditing_Module::firstHeroes[1];
  static void Build();            // creates the scene's nodes
  static FirstHeroScene* Find();  // null in other scenes
  void MoveForward(int hero);     // this hero runs to the middle, and the other one back
  bool IsMoving() const { return Nini().IsMoving() || Kaka().IsMoving(); }

 private:
  void Start() override;
  void PlayVideo();
  void LoadRole(int hero);
  FirstHeroRunner& Nini() const { return GetNode().Child("modelParent_NINI").Require<FirstHeroRunner>(); }
  FirstHeroRunner& Kaka() const { return GetNode().Child("modelParent_KAKA").Require<FirstHeroRunner>(); }
  int LoadedCnt = 0;  // heroes whose models have loaded
};
using SelectInitRoleMgr = FirstHeroScene;  // old name
