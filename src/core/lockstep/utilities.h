// Small tools for the logic core: lists in a saved battle, files of a folder, a profiler, the device's address and the
// call stack. Nothing here calls them.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/object.h"
#include "platform/text.h"

// Saves lists of records and reads them: first the count, in 32 bits, and then the records.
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
  // Adds a readable form of the list to `text`. Elements with DumpStr() write themselves.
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
  // Calls back with each file of the folder whose name ends like one of the extensions: "*.png|*.jpg"; "": all files.
  // `path` may also be a single file.
  static void Walk(const std::string& path, std::string_view extensions,
                   const std::function<void(const std::string&)>& callback, bool allDirectories = false);
};

// Would pass measurements on to the profiler of an engine's editor. There is none here, so it does nothing.
struct MarlProfile {
  static void Initialize() {}
  static void OnStart() {}
  static void OnEnd() {}
  static void OnDestroy() {}
  static void BeginSample(std::string_view) {}
  static void EndSample() {}
};

struct NetworkHelper {
  static std::string GetLocalIP();  // of this device, or the text of an error
};

// The functions on the call stack, the outermost first: "main()->Play()". Leaves out those whose names the program
// doesn't export.
std::string GetStackTraceModelName();
