// Reads XML documents.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class XmlNode;

class XmlDocument {
 public:
  explicit XmlDocument(std::string_view text);  // throws a Failure that tells where the text is damaged
  ~XmlDocument();
  XmlNode Root() const;

 private:
  struct Tree;
  std::unique_ptr<Tree> tree;
};

// An element of a document. It can be used as long as the document exists.
class XmlNode {
 public:
  std::string_view Name() const;
  std::string_view Text() const;                          // the first text inside, with its line breaks
  std::string_view Attribute(const char* name) const;     // empty: missing, or empty in the document
  std::vector<XmlNode> Children(const char* name) const;  // the direct children with this name

 private:
  friend XmlDocument;
  explicit XmlNode(void* node) : node(node) {}
  void* node;  // pugi::xml_node_struct
};
