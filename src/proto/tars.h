// Base of the records that the client and its servers send each other in the Tars encoding. The fields of each record
// stand in a .records file. Visit() calls a writer, a reader or a printer with each of them.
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
  void ReadFrom(std::string_view bytes);  // throws if they are damaged; the fields before that are read
  std::string Encoded() const;
  std::string GetString() const;  // for the log, with *** in place of passwords
};

// A list that may be absent. An absent list isn't sent. A list is present if it has elements, was assigned (even an
// empty one), or was in the message.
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
  bool IsPresent() const { return present || !this->empty(); }
  void SetPresent(bool value) {
    present = value;
    if (!value) this->clear();
  }

 private:
  bool present = false;
};
// A list of records. In a message from a server, none of them is null. Single fields may be null.
template <class T>
using Records = List<Ref<T>>;
