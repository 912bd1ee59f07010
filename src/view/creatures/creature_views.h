// The views of monsters and bosses, of those who fight beside the hero, and of what they consist of.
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

class EcoMonsterView : public MonsterView {  // of a creature of the pastures
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void SetUICtrl(int iOp, bool bShow);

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

class EntityCompView : public BaseEntityView {};

// A shield that flashes when it is hit.
class EntityCompView15000705 : public EntityCompView {
 public:
  void OnHit();

 private:
  void Awake() override { hitEff->GetNode().SetActive(false); }
  Child<ParticleSystem> hitEff{this, "hitEff"};
};
