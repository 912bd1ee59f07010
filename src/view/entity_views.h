// The scene side of the battle's entities. The logic knows of what class a view is, and hands it back to the main core.
#pragma once

#include "battle/forward.h"
#include "platform/engine/node.h"
#include "view/model_mask.h"

class IAnimatorView : public Component {
 public:
  void ManualSetAniObj(Weak<ModelMask> body) { model = body; }
  Weak<ModelMask> Model() const { return model; }  // whose clips it plays; none until the logic has the view

 private:
  Weak<ModelMask> model;
};
class MarlAnimatorView : public IAnimatorView {};

class BaseEntityView : public Component {
 public:
  void BindView(Ref<BaseEntity> entity);  // and tells the logic so
  void UnbindView();

 protected:
  virtual void MakeModel() {}
  virtual void OnEntityBindView() {}
  Ref<BaseEntity> EntityBinded;
};

class EntityView : public BaseEntityView {
 public:
  Ref<ModelMask> Mask;

 protected:
  void MakeModel() override;
  void OnEntityBindView() override;
};
class PlayerView : public EntityView {};
class MonsterView : public EntityView {};
class EcoMonsterView : public MonsterView {};
class AssistView : public EntityView {};
class NPCView : public EntityView {};
class NeutralTrapView : public EntityView {};
class BulletBaseView : public BaseEntityView {};
class BulletSubLaserView : public BulletBaseView {};
class CGameObjFoodView4001 : public BaseEntityView {};
class EntityCompView15000705 : public EntityView {};
