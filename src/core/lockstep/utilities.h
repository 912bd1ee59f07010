// The small rest of the lock-step toolbox. Nothing here calls it: it is for who adds a record to the saved battle or
// measures a frame.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/object.h"
#include "platform/text.h"

// Lists of the battle's records, with a count of 32 bits.
struct BackUpUtil {
  template <class T, class Serializer>
  static void Write(Serializer& writer, const std::vector<Ref<T>>& list) {
    writer.Write(int32_t(list.size()));
    for (const Ref<T>& element : list) writer.Write(element);
  }
  template <class T, class Deserializer>
  static std::vector<Ref<T>> ReadList(Deserializer& reader) {
    std::vector<Ref<T>> list;
    for (int32_t count = reader.ReadInt32(); count > 0; --count) list.push_back(reader.template ReadRef<T>());
    return list;
  }
  // Adds a readable form, in which each element stands as it tells about itself, or as plain text.
  template <class T>
  static void DumpList(std::string_view name, const std::vector<T>& list, std::string& text,
                       const std::string& prefix) {
    text += Format("{0}{1} Count:{2}\n[", prefix, name, list.size());
    for (std::size_t i = 0; i < list.size(); ++i) {
      if constexpr (requires { list[i]->DumpStr(text, prefix); })
        list[i]->DumpStr(text, "\t" + prefix);
      else
        text += Format("{0}:{1}", i, list[i]);
    }
    text += "]";
  }
};

struct PathUtil {
  // Calls back for each file of a folder, or for the one file, whose name ends like one of "*.png|*.jpg". None: for
  // all.
  static void Walk(const std::string& path, std::string_view extensions,
                   const std::function<void(const std::string&)>& callback, bool allDirectories = false);
};

// From the logic core to the profiler of the engine's editor: there is none here.
struct MarlProfile {
  static void Initialize() {}
  static void OnStart() {}
  static void OnEnd() {}
  static void OnDestroy() {}
  static void BeginSample(std::string_view) {}
  static void EndSample() {}
};

struct NetworkHelper {
  static std::string GetLocalIP();  // of this device, or why there is none
};

// Who has called, outermost first: "main()->Play()". Functions whose names the program doesn't export are left out.
std::string GetStackTraceModelName();
