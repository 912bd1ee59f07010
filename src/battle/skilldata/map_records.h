// The records of the map editor: what is on a map, the events that react to it, and effects. The game neither has files
// of them nor uses them.
#pragma once

#include "battle/skilldata/skill_records.h"

namespace QVSkillEditor {

// A tree: a condition can hold further conditions in Composites, next to its own two arguments.
struct MapEventCondition : RecordOf<MapEventCondition> {
  // clang-format off
  enum class Condition : int32_t {
    // Files store these numbers, so a name inserted in the middle would change the meaning of
    // existing files. As the last two names share the number 9, a switch can't have a case for
    // both.
    UNKNOWN, EQUAL, EQUAL_NOT, BIGGER, LITTLE, BIGGER_EQUAL, LITTLE_EQUAL, CONTAIN, NOT_CONTAIN, COMPOSITE_OR,
    COMPOSITE_AND = COMPOSITE_OR             // both are 9 in the files
  };
  // clang-format on
  Condition Type{};
  Text Name;
  // Null if the data has no such key, and a null argument is left out again on writing.
  Ref<ContentValue> Arg1, Arg2;
  std::vector<Ref<MapEventCondition>> Composites;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapEventAction : RecordOf<MapEventAction> {
  // clang-format off
  enum class Type : int32_t {
    // The numbers count up from 0, but 37 and 44 have no name: PLAY_SKILL is 36 and REGULAR_FLY
    // 38, OPEN_MUSIC is 43 and STOP_MUSIC 45. A file with such a number can still be read, and the
    // field keeps it.
    UNKNOWN, CLEARWALL, DROP_ITEM, SHOW_PICKUP, HIDE_PICKUP, SHOW_USEITEM, HIDE_USEITEM, DESTROY_TRIGGER, RESET_TRIGGER,
    SHOW_WALL, OPEN_NPC_GROUP, PLAY_SEQUENCE, SHOW_UI, HIDE_UI, SHOW_WAYPOINT, START_AUTOFIGHT, STOP_AUTOFIGHT, ADD_BUFF,
    CHANGE_FRACTION, PLAY_ACTION, MOVE_TO, SHOW_TALK_WORD, FREEZE_AI, SET_ASBOSS, DEL_BUFF, ACCEPT_TASK, SUBMIT_TASK,
    GET_NPCFUNCS, FLY_TO, PLAY_EFFECT, TRANSFER_TO, SHOW_TRANSFER, HIDE_TRANSFER, EXECUTE_EVENT, SHOW_PROP_UI,
    CAMERA_SETTING, PLAY_SKILL, REGULAR_FLY = 38, ACTIVE_GAMEOBJECT, BRAKE_GAMEOBJECT, STOP_MOVE, CHANGE_AUDIO,
    OPEN_MUSIC, STOP_MUSIC = 45, RESET_TASK, BEGIN_GUIDE, CLEAN_MAP, SUBMIT_DUNGENON, TRIGGER_TIMER, STOP_TIMER,
    REMOVE_LIFE
  };
  // clang-format on
  Text Target;
  Type ActionType{};
  std::vector<Ref<ContentValue>> Args;
  int32_t DelayTime = 0;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapEvent : RecordOf<MapEvent> {
  enum class SendType : int32_t { SELF, TEAM, SCENE };
  // EventType is a plain number. When data without its key is read into an existing event, it
  // keeps the old value, while sendType goes back to SELF.
  int32_t Id = 0, EventType = 0;
  Text Target;
  std::vector<Ref<MapEventCondition>> Conditions;
  std::vector<Ref<MapEventAction>> Actions;
  int32_t ExecuteCount = 0;  // 1 if a file doesn't contain it
  bool Interception = false;
  SendType sendType{};
  void VisitFields(FieldVisitor& visitor) override;
  // Runs before the fields are read, so a value in the file wins. An event that is made in code
  // and not read has an ExecuteCount of 0 instead.
  void SetDefaults() override { ExecuteCount = 1, Interception = false; }
};

struct MapTrigger : RecordOf<MapTrigger> {
  enum class Type : int32_t { UNKNOWN_TYPE, EVENT, AREA };
  enum class Shape : int32_t { UNKNOWN_SHAPE, CIRCLE, BOX };
  int32_t Id = 0;
  Type type{};
  Shape shape{};
  Text Data;
  Ref<Vector3f> Center;
  // Radius is written whatever the shape is, even as 0. Size is left out when it is null.
  float Radius = 0;
  Ref<Vector3f> Size, Rotation;
  std::vector<Ref<MapEventAction>> InActions, OutActions;
  Text ObjPath;
  bool AutoShow = false;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapActionTrigger : RecordOf<MapActionTrigger> {
  // clang-format off
  enum class Type : int32_t {
    UNKNOWN, ENTER_TRIGGER, OUT_TRIGGER, BORN, DEAD, PICKUP, USE_ITEM, ATTACK, BEHIT, ENTER_SCENE, LEAVE_SCENE,
    DICE_RESULT, STORY_OVER, DICE_WINNER, DROP_HP_TO, TASK_STATUS_UPDATE, INIT_SCENE, DESTROY_SCENE, TIMEOUT, TALK_OVER,
    // Far from TALK_OVER, which is 19. It takes two bytes in a file, 232 and 7, because 7 * 128 +
    // 104 is 1000.
    CALL = 1000
  };
  // clang-format on
  int32_t Id = 0;
  Type EventType{};
  Text Target;
  Ref<ContentValue> Value;
  int32_t TriggerEventId = 0;
  std::vector<Ref<MapEventAction>> Actions;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapEntityEvent : RecordOf<MapEntityEvent> {
  enum class Type : int32_t { UNKNOWN_TYPE, PLAYER, NPC, ITEM, WALL, TRIGGER, TRANSFER, TIMER, TEAM, NPCGROUP };
  int32_t TargetId = 0;
  Type TargetType{};
  // The path from an entity to its reactions: each trigger here has an EventType and its own list
  // of actions.
  std::vector<Ref<MapActionTrigger>> Triggers;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapTimerTrigger : RecordOf<MapTimerTrigger> {
  int32_t TriggerTime = 0;
  std::vector<Ref<MapEventAction>> Actions;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapTimer : RecordOf<MapTimer> {
  int32_t Id = 0;
  std::vector<Ref<MapTimerTrigger>> Triggers;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapWall : RecordOf<MapWall> {
  int32_t Id = 0, RequiredKey = 0;
  Ref<Vector3f> Center, Size, Rotation;
  bool Autoshow = false;
  Text EffectPath;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapItem : RecordOf<MapItem> {
  int32_t Id = 0, RequiredKey = 0;
  Ref<Vector3f> Center, Size;
  Text Path;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapArea : RecordOf<MapArea> {
  // MapTile uses this enumeration too, so a changed number affects the tiles as well as the areas.
  enum class Type : int32_t { EARTH, WOOD, ROCK, GRASS, WATER, METAL };
  // Has the same names and numbers as MapTrigger::Shape, but is a separate type. Assigning one to
  // the other needs a cast.
  enum class Shape : int32_t { UNKNOWN_SHAPE, CIRCLE, BOX };
  int32_t Id = 0;
  Type type{};
  Shape shape{};
  Ref<Vector3f> Center;
  float Radius = 0;
  Ref<Vector3f> Size, Rotation;
  Text Audio;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapAudioSource : RecordOf<MapAudioSource> {
  Text Id, Path;
  Ref<Vector3f> Pos;
  bool Autoshow = false;
  float MinDistance = 0, MaxDistance = 0, Volume = 0;
  int32_t Loop = 0, RolloffMode = 0;
  void VisitFields(FieldVisitor& visitor) override;
  // These differ from the initializers above, which hold for a source that was made but not read.
  // Setting RolloffMode to 0 matters when a record is read again: it would otherwise keep its
  // earlier value.
  void SetDefaults() override { MinDistance = 1, MaxDistance = 15, Volume = 1, Loop = -1, RolloffMode = 0; }
};

struct MapTile : RecordOf<MapTile> {
  MapArea::Type Type{};
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapTiles : RecordOf<MapTiles> {
  int32_t Row = 0, Column = 0;
  float CellSize = 0;
  Ref<Vector3f> Pos;
  // Reading into an existing instance appends: four tiles read twice make eight, while Row and
  // Column are just overwritten.
  std::vector<int32_t> Tiles;
  void VisitFields(FieldVisitor& visitor) override;
};

struct MapObject : RecordOf<MapObject> {
  enum class Type : int32_t { UNKNOWN, WALL, TRIGGER, TRANSFER, NAVPATH, GAMEOBJECT };
  enum class Status : int32_t { DISABLE, ENABLE };
  Type type{};
  int32_t Id = 0;
  Text Name;
  // DISABLE is 0, so an object whose data lacks this key is disabled, even if it was enabled
  // before the read.
  Status status{};
  void VisitFields(FieldVisitor& visitor) override;
};

// The outermost record of a map's events; no other record here contains it. A second read into the
// same instance adds to all its lists, so a reload needs a new one.
struct MapEventData : RecordOf<MapEventData> {
  std::vector<Ref<MapWall>> Walls;
  std::vector<Ref<MapEvent>> Events;
  std::vector<Ref<MapTrigger>> Triggers, AudioTriggers;
  std::vector<Ref<MapEntityEvent>> EntityEvents;
  std::vector<Ref<MapItem>> Items;
  std::vector<Ref<MapAudioSource>> AudioSources;
  std::vector<Ref<MapArea>> Areas;
  std::vector<Ref<MapTimer>> Timers;
  void VisitFields(FieldVisitor& visitor) override;
};

struct EffectConfig : RecordOf<EffectConfig> {
  enum class PosType : int32_t { FEET, BODY, HEAD, BONE, RELATIVE, WORLD };
  enum class LifeTime : int32_t { AUTO, GLOBAL };
  Text Id, EffectName;
  // FEET if the data has no such key. Position and BoneName are stored independently of this
  // choice.
  PosType posType{};
  Ref<Vector3f> Position;
  Text BoneName;
  LifeTime lifeTime{};
  void VisitFields(FieldVisitor& visitor) override;
};

struct AllEffectConfig : RecordOf<AllEffectConfig> {
  std::vector<Ref<EffectConfig>> Effects;
  void VisitFields(FieldVisitor& visitor) override;
};

}  // namespace QVSkillEditor
