// Each field with its key in files, and its name in JSON. record.h explains the keys.
#include "battle/skilldata/map_records.h"

namespace QVSkillEditor {

// A key is the field's number times 8, plus the type of its value: 8 is field 1 with a number, 18
// is field 2 with a length and bytes.
void MapEventCondition::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Type", Type);
  v.Visit(18, "Name", Name);
  v.Visit(26, "Arg1", Arg1);
  v.Visit(34, "Arg2", Arg2);
  // Conditions inside a condition make this recursive. The Reader throws a Failure when they are
  // nested more than 64 deep.
  v.Visit(42, "Composites", Composites);
}

void MapEventAction::VisitFields(FieldVisitor& v) {
  v.Visit(10, "Target", Target);
  v.Visit(16, "ActionType", ActionType);
  // The key 26 is repeated before each element, and each one read is appended.
  v.Visit(26, "Args", Args);
  v.Visit(32, "DelayTime", DelayTime);
}

void MapEvent::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "EventType", EventType);
  v.Visit(26, "Target", Target);
  v.Visit(34, "Conditions", Conditions);
  v.Visit(42, "Actions", Actions);
  // Written even if it is 0, since a missing key would be read as 1.
  v.Visit(48, "ExecuteCount", ExecuteCount);
  v.Visit(56, "Interception", Interception);
  // SELF is 0 and leaves no key in the file. It still survives a round trip, because the Reader
  // sets enumerations to 0 before it reads.
  v.Visit(64, "sendType", sendType, ZeroRule::LeftOut);
}

void MapTrigger::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "type", type);
  v.Visit(24, "shape", shape);
  v.Visit(34, "Data", Data);
  v.Visit(42, "Center", Center);
  // 53 is 6 * 8 + 5: field 6, whose value is four bytes.
  v.Visit(53, "Radius", Radius);
  v.Visit(58, "Size", Size);
  v.Visit(66, "Rotation", Rotation);
  v.Visit(74, "InActions", InActions);
  v.Visit(82, "OutActions", OutActions);
  v.Visit(90, "ObjPath", ObjPath);
  // Field 12. From field 16 on, a key would have its highest bit set, which SkipValue() takes as a
  // sign that more bytes of the key follow.
  v.Visit(96, "AutoShow", AutoShow);
}

void MapActionTrigger::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "EventType", EventType);
  v.Visit(26, "Target", Target);
  v.Visit(34, "Value", Value);
  v.Visit(40, "TriggerEventId", TriggerEventId);
  v.Visit(50, "Actions", Actions);
}

void MapEntityEvent::VisitFields(FieldVisitor& v) {
  v.Visit(8, "TargetId", TargetId);
  v.Visit(16, "TargetType", TargetType);
  v.Visit(26, "Triggers", Triggers);
}

void MapTimer::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(18, "Triggers", Triggers);
}

void MapTimerTrigger::VisitFields(FieldVisitor& v) {
  v.Visit(8, "TriggerTime", TriggerTime);
  v.Visit(18, "Actions", Actions);
}

void MapWall::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "RequiredKey", RequiredKey);
  v.Visit(26, "Center", Center);
  v.Visit(34, "Size", Size);
  v.Visit(42, "Rotation", Rotation);
  v.Visit(48, "Autoshow", Autoshow);
  v.Visit(58, "EffectPath", EffectPath);
}

void MapItem::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "RequiredKey", RequiredKey);
  v.Visit(26, "Center", Center);
  v.Visit(34, "Size", Size);
  v.Visit(42, "Path", Path);
}

// No field here has the key 34. If a file contains it, the Reader skips the value by its length.
void MapArea::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Id", Id);
  v.Visit(16, "type", type);
  v.Visit(24, "shape", shape);
  v.Visit(42, "Center", Center);
  v.Visit(53, "Radius", Radius);
  v.Visit(58, "Size", Size);
  v.Visit(66, "Rotation", Rotation);
  v.Visit(74, "Audio", Audio);
}

void MapAudioSource::VisitFields(FieldVisitor& v) {
  // This Id is a text, hence the key 10 where the records with a numeric Id as field 1 have 8.
  v.Visit(10, "Id", Id);
  v.Visit(18, "Path", Path);
  v.Visit(26, "Pos", Pos);
  v.Visit(32, "Autoshow", Autoshow);
  v.Visit(45, "MinDistance", MinDistance);
  v.Visit(53, "MaxDistance", MaxDistance);
  v.Visit(61, "Volume", Volume);
  // A negative number is widened to 64 bits, so -1 takes ten bytes after the key. ReadNumber()
  // keeps the lower half, which is -1 again.
  v.Visit(64, "Loop", Loop);
  v.Visit(72, "RolloffMode", RolloffMode);
}

void MapTile::VisitFields(FieldVisitor& v) { v.Visit(8, "Type", Type); }

void MapTiles::VisitFields(FieldVisitor& v) {
  v.Visit(8, "Row", Row);
  v.Visit(16, "Column", Column);
  v.Visit(29, "CellSize", CellSize);
  v.Visit(34, "Pos", Pos);
  // The tiles 1 and 2 become the bytes 40 1 40 2. There is no count in front of them.
  v.Visit(40, "Tiles", Tiles);
}

void MapObject::VisitFields(FieldVisitor& v) {
  v.Visit(8, "type", type);
  v.Visit(16, "Id", Id);
  v.Visit(26, "Name", Name);
  v.Visit(32, "status", status);
}

void MapEventData::VisitFields(FieldVisitor& v) {
  v.Visit(10, "Walls", Walls);
  v.Visit(18, "Events", Events);
  v.Visit(26, "Triggers", Triggers);
  // Both lists hold MapTrigger records, so just the key, 26 or 34, tells them apart.
  v.Visit(34, "AudioTriggers", AudioTriggers);
  v.Visit(42, "EntityEvents", EntityEvents);
  v.Visit(50, "Items", Items);
  v.Visit(58, "AudioSources", AudioSources);
  v.Visit(66, "Areas", Areas);
  v.Visit(74, "Timers", Timers);
}

void EffectConfig::VisitFields(FieldVisitor& v) {
  v.Visit(10, "Id", Id);
  v.Visit(18, "EffectName", EffectName);
  v.Visit(24, "posType", posType);
  v.Visit(34, "Position", Position);
  // An empty name is written as the key and a length of 0, but a missing one writes nothing. So
  // the two stay distinct.
  v.Visit(42, "BoneName", BoneName);
  v.Visit(48, "lifeTime", lifeTime);
}

void AllEffectConfig::VisitFields(FieldVisitor& v) { v.Visit(10, "Effects", Effects); }

}  // namespace QVSkillEditor
