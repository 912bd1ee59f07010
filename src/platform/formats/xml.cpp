#include "platform/formats/xml.h"

#include <pugixml.hpp>

#include "platform/failure.h"

struct XmlDocument::Tree {
  pugi::xml_document document;
};

static pugi::xml_node NodeOf(void* node) { return pugi::xml_node(static_cast<pugi::xml_node_struct*>(node)); }

XmlDocument::XmlDocument(std::string_view text) : tree(new Tree) {
  // A layer of a map may have only empty rows. By default, the library would drop a text that is only white space.
  const auto options = pugi::parse_default | pugi::parse_ws_pcdata_single;
  const auto result = tree->document.load_buffer(text.data(), text.size(), options);
  if (!result)
    throw Failure(std::string("damaged XML at byte ") + std::to_string(result.offset) + ": " + result.description());
}
XmlDocument::~XmlDocument() = default;
XmlNode XmlDocument::Root() const { return XmlNode(tree->document.document_element().internal_object()); }

std::string_view XmlNode::Name() const { return NodeOf(node).name(); }
std::string_view XmlNode::Text() const { return NodeOf(node).child_value(); }
std::string_view XmlNode::Attribute(const char* name) const { return NodeOf(node).attribute(name).value(); }
std::vector<XmlNode> XmlNode::Children(const char* name) const {
  std::vector<XmlNode> children;
  for (const pugi::xml_node child : NodeOf(node).children(name)) children.push_back(XmlNode(child.internal_object()));
  return children;
}
