/*
 * Lists files by extension, finds the device's IPv4 address and names the functions on the call
 * stack. The three tools share no state. Walk() gathers and sorts a folder's files before its
 * first callback, and GetStackTraceModelName() first collects addresses through AddCaller() and
 * then turns them into names.
 */
#include "core/lockstep/utilities.h"

#include <arpa/inet.h>
#include <cxxabi.h>
#include <dlfcn.h>
#include <netdb.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "platform/text.h"

template <class Iterator>
static std::vector<std::string> FilesOf(const std::string& folder) {
  std::vector<std::string> files;
  for (const auto& entry : Iterator(folder)) {
    if (entry.is_regular_file()) files.push_back(entry.path());
  }
  // A directory iterator promises no order; sorting makes the order of the callbacks repeatable.
  std::ranges::sort(files);
  return files;
}

void PathUtil::Walk(const std::string& path, std::string_view extensions,
                    const std::function<void(const std::string&)>& callback, bool allDirectories) {
  if (!callback) return;
  const bool isAnyWanted = extensions.empty() || extensions == "*" || extensions == "*.*";
  std::string withoutStars(extensions);
  // "*.png|*.jpg" becomes the endings ".png" and ".jpg". A star in the middle is dropped as well,
  // not matched.
  std::erase(withoutStars, '*');
  const auto endings = Split(withoutStars, '|');
  const auto countMatches = [&](const std::string& file) {
    return std::ranges::count_if(endings, [&](auto end) { return EndsWithIgnoreCase(file, end); });
  };
  if (std::filesystem::is_directory(path)) {
    const auto files = allDirectories ? FilesOf<std::filesystem::recursive_directory_iterator>(path)
                                      : FilesOf<std::filesystem::directory_iterator>(path);
    for (const std::string& file : files) {
      if (isAnyWanted || countMatches(file) > 0) callback(file);
    }
    return;
  }
  // A single file, which doesn't have to exist. The callback gets it once for each extension that matches.
  for (auto times = isAnyWanted ? 1 : countMatches(path); times > 0; --times) callback(path);
}

std::string NetworkHelper::GetLocalIP() {
  char name[256] = {};
  // One byte less, so the zeroed array keeps its final 0 even if a long name is cut.
  gethostname(name, sizeof name - 1);
  // Asks for one socket type, or each address could be listed once per type.
  const addrinfo hints{.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
  addrinfo* addresses = nullptr;
  if (const int error = getaddrinfo(name, nullptr, &hints, &addresses)) return gai_strerror(error);
  char text[INET_ADDRSTRLEN] = {};
  if (addresses) {
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(addresses->ai_addr)->sin_addr, text, sizeof text);
  }
  freeaddrinfo(addresses);
  return text;
}

static _Unwind_Reason_Code AddCaller(_Unwind_Context* context, void* list) {
  constexpr std::size_t maxCallers = 100;
  auto& callers = *static_cast<std::vector<void*>*>(list);
  callers.push_back(reinterpret_cast<void*>(_Unwind_GetIP(context)));
  // The walk starts at the innermost function, so a stack deeper than 100 loses its outermost
  // callers.
  return callers.size() < maxCallers ? _URC_NO_REASON : _URC_END_OF_STACK;  // goes on, or ends the walk
}

std::string GetStackTraceModelName() {
  std::vector<void*> callers;              // the first one is this function
  _Unwind_Backtrace(AddCaller, &callers);  // before version 13, Android has no backtrace()
  std::string names;
  for (std::size_t i = callers.size(); i > 1; --i) {
    Dl_info function;
    if (!dladdr(callers[i - 1], &function) || !function.dli_sname) continue;
    // Null for names that aren't mangled, such as main, which are then used as they are. The
    // buffer comes from malloc, hence std::free().
    char* const readable = abi::__cxa_demangle(function.dli_sname, nullptr, nullptr, nullptr);
    const std::string name = readable ? readable : function.dli_sname;
    std::free(readable);
    // Cuts off the parameters: "Battle::Step(int)" becomes "Battle::Step()".
    names += (names.empty() ? "" : "->") + name.substr(0, name.find('(')) + "()";
  }
  return names;
}
