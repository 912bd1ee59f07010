// The views of monsters and bosses, of assists (who fight beside a hero), of fighting traps, and of the parts of
// bosses.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/entity_view.h"

class MonsterView : public EntityView {
 public:
  MonsterView() { AutoDeleteView = true; }
  void BindView(Ref<BaseEntity> entity) override;
};

class EcoMonsterUICtrl;

class EcoMonsterView : public MonsterView {  // an animal of the pastures, with a label above it
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void SetUICtrl(int iOp, bool bShow);  // see EcoMonsterUICtrl::SetUI()

 private:
  void CreateEcoMonsterUICtrl();
  Weak<EcoMonsterUICtrl> UICtrl;
};

class AssistView : public EntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};

class NeutralTrapView : public EntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};

class EntityCompView : public BaseEntityView {};  // a part of a boss

// The shield that the boss 150007, a warden, holds in front of him.
class WardenShieldView : public EntityCompView {
 public:
  void OnHit();  // the shield flashes for 1 s

 private:
  void Awake() override { hitEff->GetNode().SetActive(false); }
  Child<ParticleSystem> hitEff{this, "hitEff"};  // the flash
};
using EntityCompView15000705 = WardenShieldView;  // old name
