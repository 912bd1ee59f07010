// Reading of XML documents.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class XmlNode;

class XmlDocument {
 public:
  explicit XmlDocument(std::string_view text);  // a Failure says where it is damaged
  ~XmlDocument();
  XmlNode Root() const;

 private:
  struct Tree;
  std::unique_ptr<Tree> tree;
};

// Valid as long as its document.
class XmlNode {
 public:
  std::string_view Name() const;
  std::string_view Text() const;                          // with its line feeds
  std::string_view Attribute(const char* name) const;     // empty when missing
  std::vector<XmlNode> Children(const char* name) const;  // direct ones, in their order

 private:
  friend XmlDocument;
  explicit XmlNode(void* node) : node(node) {}
  void* node;
};
