// Records that travel between the client and its servers, in the Tars encoding. Each record names its fields once, in a
// list file below records/; reader, writer and printer visit them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/object.h"

class TarsWriter;
class TarsReader;
class TarsPrinter;

class TarsStruct : public Object {
 public:
  virtual const char* ClassName() const = 0;
  virtual void Visit(TarsWriter& writer) const = 0;
  virtual void Visit(TarsReader& reader) = 0;
  virtual void Visit(TarsPrinter& printer) const = 0;

  void WriteTo(std::string& bytes) const;
  void ReadFrom(std::string_view bytes);  // throws a Failure; what was read until then stays
  std::string Encoded() const;
  std::string GetString() const;  // for the log. Passwords and the like are not in it
};

// A list that knows whether it came at all: an absent one is not sent, an empty one is, once somebody has assigned it.
template <class T>
class List : public std::vector<T> {
 public:
  using std::vector<T>::vector;
  List() = default;
  List(const List&) = default;
  List(List&&) = default;
  List& operator=(List values) { return *this = static_cast<std::vector<T>&&>(values); }
  List& operator=(std::vector<T> values) {
    std::vector<T>::operator=(std::move(values));
    present = true;
    return *this;
  }
  List& operator=(std::initializer_list<T> values) { return *this = std::vector<T>(values); }
  template <class Iterator>
  void assign(Iterator first, Iterator last) {
    *this = std::vector<T>(first, last);
  }
  bool Present() const { return present || !this->empty(); }
  void SetPresent(bool value) {
    present = value;
    if (!value) this->clear();
  }

 private:
  bool present = false;
};
template <class T>
using Records = List<Ref<T>>;
