// The scene in which a new player sees the intro and picks his first hero: two of them stand there, and the picked one
// runs forward to the middle.
#pragma once

#include "lobby/heroes/role_editing_module.h"
#include "platform/engine/animator.h"
#include "platform/engine/node.h"
#include "platform/engine/video.h"

// Moves one of the heroes between his own place and the middle.
class RoleInitMoveCtrl : public Component {
 public:
  void Init(Node& model, Vector3 origin, Vector3 middle, bool standsInMiddle);
  void MoveForward();
  void MoveBack();
  bool IsMoving() const { return isMoving; }
  static constexpr float moveSpeed = 1.5f;  // each run takes 1 / 1.5 s, however long the way is

 private:
  void Update() override;
  void RunTo(Vector3 target);
  Weak<Node> model;
  Weak<ClipPlayer> aniSrc;
  Vector3 originPos, shownPos;  // his own place, and the middle
  Vector3 targetPos, dir;       // of the current run; dir is the whole way
  Quaternion originEuler;
  bool posInOrigin = true;  // stands at his own place, or runs there
  bool isMoving = false;
};

class SelectInitRoleMgr : public Component {
 public:
  static constexpr int ID_NINI = RoleEditing_Module::firstHeroes[0], ID_KAKA = RoleEditing_Module::firstHeroes[1];
  static void Build();               // creates the scene's nodes
  static SelectInitRoleMgr* Find();  // null in other scenes
  void MoveForward(int hero);        // and the other hero back
  bool IsMoving() const { return Nini().IsMoving() || Kaka().IsMoving(); }

 private:
  void Start() override;
  void PlayVideo();
  void LoadRole(int hero);
  RoleInitMoveCtrl& Nini() const { return GetNode().Child("modelParent_NINI").Require<RoleInitMoveCtrl>(); }
  RoleInitMoveCtrl& Kaka() const { return GetNode().Child("modelParent_KAKA").Require<RoleInitMoveCtrl>(); }
  int LoadedCnt = 0;  // heroes whose models have loaded
};
