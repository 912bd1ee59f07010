// The views of monsters and bosses, of those who fight beside the hero, and of what they consist of.
#pragma once

#include "view/entity_view.h"

class MonsterView : public EntityView {
 public:
  MonsterView() { AutoDeleteView = true; }
  void BindView(Ref<BaseEntity> entity) override;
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
class EntityCompView15000705 : public EntityCompView {};
