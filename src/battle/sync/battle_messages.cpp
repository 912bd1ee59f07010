/*
 * Turns player inputs and frames into bytes and back, and leaves out what the receiver can work
 * out. A packed frame holds the number of its inputs, the commands of each, and the server's own
 * bytes; a run of frames adds only its first tick. Nothing in the bytes names a field, so each
 * reading method must keep the order of its writing partner.
 */
#include "battle/sync/battle_messages.h"

#include "platform/failure.h"
#include "platform/text.h"

// --- inputs

std::string InputCmd::ToString() const {
  const auto bytes = content.value_or(std::vector<uint8_t>());
  // The 0 makes the first byte an int, so it's shown as a number. Absent and empty contents both
  // give "t:0 content:0".
  return Format("t:{0} content:{1}", bytes.empty() ? 0 : bytes[0], bytes.size());
}

void Msg_PlayerInput::WriteCommands(Serializer& writer) const {
  // The count travels as one byte: 256 would be written as 0, and the reader would take the
  // commands for whatever comes next.
  if (Commands.size() > 255) throw Failure("too many commands for one frame");
  writer.Write(uint8_t(Commands.size()));
  for (const InputCmd& command : Commands) writer.WriteBytes_255(command.content);
}
void Msg_PlayerInput::ReadCommands(Deserializer& reader) {
  Commands.clear();
  for (int count = reader.ReadByte(); count > 0; --count) Commands.push_back({reader.ReadBytes_255()});
}

// An input on its own carries all its fields. A frame calls only WriteCommands, so a change there
// alters both formats.
void Msg_PlayerInput::Serialize(Serializer& writer) const {
  writer.Write(timeSinceStartUp);
  writer.Write(IsMiss);
  writer.Write(ActorId);
  writer.Write(Tick);
  WriteCommands(writer);
}
void Msg_PlayerInput::Deserialize(Deserializer& reader) {
  timeSinceStartUp = reader.ReadSingle();
  IsMiss = reader.ReadBoolean();
  ActorId = reader.ReadByte();
  Tick = reader.ReadInt32();
  ReadCommands(reader);
}

// --- frames

std::string ServerFrame::ToString() const {
  const std::size_t byteCount = Pack().size();  // an old text: it says inputNum, and shows the number of bytes
  return Format("t:{0} inputNum:{1}", tick, byteCount);
}

std::string ServerFrame::ToFullString() const {
  std::string lines = "\nServerFrame ToFullString Start => \n";
  for (std::size_t i = 0; i < Inputs.size(); ++i) {
    const Msg_PlayerInput& input = *Inputs[i];
    lines += Format("inputs{0} Start >= \ntick => {1}, ActorId => {2}, IsMiss => {3}\ninputs{0} End <= \n", i,
                    input.Tick, input.ActorId, input.IsMiss);
  }
  return lines + "ServerFrame ToFullString End <= \n";
}

// For two inputs, the first with one command and the second with none, this writes 2, then 1 and
// the command, then 0, then serverInputs. Comparing frames uses these bytes, so a different IsMiss
// doesn't count.
std::vector<uint8_t> ServerFrame::Pack() const {
  if (Inputs.size() > 255) throw Failure("too many inputs for one frame");
  Serializer writer;
  writer.Write(uint8_t(Inputs.size()));
  for (const auto& input : Inputs) input->WriteCommands(writer);
  writer.WriteBytes_255(serverInputs);
  const std::string bytes = writer.CopyData();
  return {bytes.begin(), bytes.end()};
}

// The tick must be set before this call, because each input copies it. The old inputs are dropped
// first, even if the call then fails.
void ServerFrame::Unpack(const ByteArray& inputDatas) {
  Inputs.clear();
  serverInputs.reset();
  if (!inputDatas) throw Failure("a frame without its inputs");
  Deserializer reader({reinterpret_cast<const char*>(inputDatas->data()), inputDatas->size()});
  const int count = reader.ReadByte();
  for (int i = 0; i < count; ++i) {
    const auto input = Make<Msg_PlayerInput>();
    input->Tick = tick;
    // The third input gets ActorId 2. So a player without commands still needs an entry, or the
    // players after it move down by one.
    input->ActorId = uint8_t(i);
    input->ReadCommands(reader);
    Inputs.push_back(input);
  }
  serverInputs = reader.ReadBytes_255();
}

void ServerFrame::Serialize(Serializer& writer) const {
  writer.Write(tick);
  writer.Write(Pack());
}
void ServerFrame::Deserialize(Deserializer& reader) {
  tick = reader.ReadInt32();
  Unpack(reader.ReadBytes());
}

void MutilFrames::Serialize(Serializer& writer) const {
  if (frames.size() > 65535) throw Failure("too many frames for one message");
  writer.Write(startTick);
  writer.Write(uint16_t(frames.size()));
  // The tick of each frame is left out, so the frames must be in order and without gaps: with
  // startTick 100, the third is read as 102.
  for (const auto& frame : frames) writer.Write(frame->Pack());
}
void MutilFrames::Deserialize(Deserializer& reader) {
  startTick = reader.ReadInt32();
  frames.clear();
  const int count = reader.ReadUInt16();
  for (int i = 0; i < count; ++i) {
    const auto frame = Make<ServerFrame>();
    frame->tick = int(uint32_t(startTick) + uint32_t(i));  // unsigned: a damaged startTick may be near the largest int
    frame->Unpack(reader.ReadBytes());
    frames.push_back(frame);
  }
}
